import { useEffect, useMemo } from 'react'
import type { ElementActions } from '../../canvascore/actions/elementActions'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getCanvasAssetName } from '../../canvascore/organize/organizeEntry'
import { desktopApi } from '../../shell/desktopApi'
import { ConfirmDialog } from '../../shell/kit/ConfirmDialog'
import { GlassButton } from '../../shell/kit/GlassButton'
import { MessageToasts } from '../../shell/kit/MessageToasts'
import { useAppLanguage } from '../../shell/language/appLanguage'
import { localizeSystemText, t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import { ImagePreviewOverlay } from '../ImagePreviewOverlay'
import './PreviewWindowApp.css'
import {
  closeMessage,
  confirmDelete,
  createWindowActions,
  hideWindow,
  requestClose,
  showMessage,
  startPreviewWindow,
} from './previewWindowActions'
import { previewWindowStore } from './previewWindowStore'
import { getElements, reportShownElement } from './spaceFiles'

export interface PreviewWindowAppProps {
  readonly projectId: string
  readonly initialElementId: string
}

/** A window that shows one file of a space at a time. */
export function PreviewWindowApp({ projectId, initialElementId }: PreviewWindowAppProps) {
  useAppLanguage()
  useEffect(() => startPreviewWindow(projectId, initialElementId), [projectId, initialElementId])
  const state = useStore(previewWindowStore, (state) => state)
  const actions = useMemo(() => createWindowActions(projectId), [projectId])
  const elements = getElements(state)
  const element = useMemo(
    () => elements.find(({ id }) => id === state.elementId),
    [elements, state.elementId],
  )
  const name = element && getCanvasAssetName(element)
  useEffect(() => {
    if (name) document.title = name
  }, [name])
  useEffect(() => {
    if (element) reportShownElement(element)
  }, [element])

  return (
    <>
      {element || state.isClosing ? (
        <ImagePreviewOverlay
          element={state.isClosing ? null : (element ?? null)}
          siblings={elements}
          sourceDirectory={state.sourceDirectory}
          imageApps={state.imageApps}
          keyboardDisabled={state.deleteTarget !== null}
          fullScreen={state.isFullScreen}
          actions={actions}
          onNavigate={(elementId) => previewWindowStore.setState({ elementId })}
          onClose={requestClose}
          onChromeHidden={hideWindow}
          onDelete={(deleteTarget) => previewWindowStore.setState({ deleteTarget })}
          onToggleFullScreen={() => desktopApi.setFullScreen(!state.isFullScreen)}
          onStatus={showMessage}
        />
      ) : (
        <MissingFile isLoading={state.isLoading} error={state.error} />
      )}
      <DeleteFileDialog target={state.deleteTarget} isDeleting={state.isDeleting} actions={actions} />
      <MessageToasts messages={state.messages} onClose={closeMessage} />
    </>
  )
}

function MissingFile({ isLoading, error }: { readonly isLoading: boolean; readonly error: string }) {
  return (
    <main className="preview-window-empty">
      {isLoading ? (
        <div className="preview-window-spinner" role="status" aria-label={t('图片加载中')} />
      ) : (
        <>
          <p role="alert">{error ? localizeSystemText(error) : t('图片已不存在')}</p>
          <GlassButton size="md" onClick={requestClose}>
            {t('关闭窗口')}
          </GlassButton>
        </>
      )}
    </main>
  )
}

interface DeleteFileDialogProps {
  readonly target: CanvasImageElement | null
  readonly isDeleting: boolean
  readonly actions: ElementActions
}

function DeleteFileDialog({ target, isDeleting, actions }: DeleteFileDialogProps) {
  return (
    <ConfirmDialog
      open={target !== null}
      title={t('移至回收站')}
      description={
        <>
          {t('确定将')}
          <em>「{target ? getCanvasAssetName(target) : t('当前文件')}」</em>
          {t('移至系统回收站吗？之后可以从回收站恢复。')}
        </>
      }
      confirmLabel={t('移至回收站')}
      confirmLoading={isDeleting}
      onConfirm={() => void confirmDelete(actions)}
      onClose={() => {
        if (!isDeleting) previewWindowStore.setState({ deleteTarget: null })
      }}
    />
  )
}
