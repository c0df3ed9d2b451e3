import { useEffect } from 'react'
import { historyAssetUrl } from '../../contracts/assets/assetAddress'
import { loadableAddress } from '../../contracts/wire/loadableAddress'
import { desktopApi } from '../shell/desktopApi'
import { GlassButton } from '../shell/kit/GlassButton'
import { Crop, Settings, X } from '../shell/kit/icons'
import { joinClasses } from '../shell/kit/joinClasses'
import { ToolButton } from '../shell/kit/ToolButton'
import { Tooltip } from '../shell/kit/Tooltip'
import { useAppLanguage } from '../shell/language/appLanguage'
import { localizeSystemText, t } from '../shell/language/t'
import { MessageToasts } from '../shell/messages/MessageToasts'
import { useUserPreferences } from '../shell/preferences/useUserPreferences'
import { SettingsModal } from '../shell/settings/SettingsModal'
import { useStore } from '../shell/store/createStore'
import { ImageCropEditor } from './crop/ImageCropEditor'
import { useEditorKeys } from './editorKeys'
import { editorStore, getCanvas, hasFailed, isDirty } from './editorStore'
import { displayName, formatDimensions } from './editorTexts'
import './ImageEditorWindowApp.css'
import { BottomDock } from './layouts/BottomDock'
import { RightPanel } from './layouts/RightPanel'
import { loadEditorSource } from './loadEditorSource'
import { requestClose } from './saving/closeEditor'
import { EditorPrompts } from './saving/EditorPrompts'

export interface ImageEditorWindowAppProps {
  readonly projectId: string
  readonly assetId: string
}

/** The window in which one picture is edited. */
export function ImageEditorWindowApp({ projectId, assetId }: ImageEditorWindowAppProps) {
  const language = useAppLanguage()
  const state = useStore(editorStore, (state) => state)
  const dirty = isDirty(state)
  const name = state.result && displayName(state.result)
  useEffect(() => loadEditorSource(projectId, assetId), [projectId, assetId])
  useEffect(() => desktopApi.onImageEditorCloseRequest(requestClose), [])
  useEffect(() => void desktopApi.setImageEditorDirty(dirty), [dirty])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the title follows the language.
  useEffect(() => {
    document.title = name ? t('编辑 · {0}', name) : t('编辑图片')
  }, [name, language])
  useEditorKeys()

  if (state.isLoading) {
    return <main className="editor-waiting" role="status" aria-label={t('图片读取中')} />
  }
  return (
    <>
      {hasFailed(state) ? <FailedEditor error={state.error} /> : <Editor />}
      <MessageToasts />
    </>
  )
}

function Editor() {
  const state = useStore(editorStore, (state) => state)
  const [{ imageEditorLayout }] = useUserPreferences()
  const { result, isClosing, heldRuler } = state
  if (!result) return null
  const { projectId, contentHash } = result.source
  const name = displayName(result)
  const size = formatDimensions(state.edit.crop)
  return (
    <main
      inert={isClosing}
      className={joinClasses(
        'editor-panel',
        `editor-panel-${imageEditorLayout}`,
        isClosing && 'editor-panel-closing',
        heldRuler && 'editor-panel-focused',
      )}
    >
      <header className="editor-header">
        <div>
          <Tooltip content={t('关闭编辑 (Esc)')} openOnFocus={false}>
            <ToolButton icon={X} aria-label={t('关闭编辑')} onClick={requestClose} />
          </Tooltip>
          <Tooltip content={t('偏好设置 (⌘,)')} openOnFocus={false}>
            <ToolButton
              icon={Settings}
              aria-label={t('偏好设置')}
              onClick={() => editorStore.setState({ isSettingsOpen: true })}
            />
          </Tooltip>
        </div>
        <h1 className="cut-text" title={name}>
          {name}
        </h1>
      </header>
      <section className="editor-canvas" aria-label={t('图片裁剪区域')}>
        <ImageCropEditor
          key={contentHash}
          imageUrl={loadableAddress(historyAssetUrl(projectId, contentHash, 'editor'))}
        />
        <span
          className="editor-size"
          title={t('画布尺寸：{0}，裁剪尺寸：{1}', formatDimensions(getCanvas(state)), size)}
        >
          {size}
        </span>
      </section>
      {imageEditorLayout === 'right' ? <RightPanel /> : <BottomDock />}
      <EditorPrompts />
      <SettingsModal
        open={state.isSettingsOpen}
        initialTab="image-editor"
        onClose={() => editorStore.setState({ isSettingsOpen: false })}
      />
    </main>
  )
}

function FailedEditor({ error }: { readonly error: string }) {
  return (
    <main className="editor-failed">
      <Crop size={28} aria-hidden="true" />
      <p role="alert">{error ? localizeSystemText(error) : t('图片读取失败')}</p>
      <GlassButton size="md" onClick={requestClose}>
        {t('关闭')}
      </GlassButton>
    </main>
  )
}
