import { useEffect, useMemo, useState } from 'react'
import type { ImageAppInfo } from '../../../contracts/assets/fileActionRecords'
import { canvasDocument, selectSingle } from '../../canvas/document/canvasDocument'
import { closeContextMenu } from '../../canvas/interaction/canvasInteraction'
import { findPreviewOrigin } from '../../canvas/interaction/elementPointer'
import { isDesktopSystemPreviewFile } from '../../canvascore/importing/supportedFiles'
import type { CanvasElement, CanvasImageElement } from '../../canvascore/model/canvasElement'
import {
  followPreviewCloseRequests,
  listImageApps,
  setFullScreen,
  showWindowButtons,
  tellPreviewOpen,
} from '../../filemanager/fileManagerWindow'
import { ImagePreviewOverlay } from '../../preview/ImagePreviewOverlay'
import type { PreviewOpenOrigin } from '../../preview/PreviewOpenOrigin'
import { followWindowState } from '../../shell/followWindowState'
import { once, useKeyLayer } from '../../shell/kit/keyLayers'
import { readErrorText } from '../../shell/language/readErrorText'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import type { AssetCanvasRuntime } from '../AssetCanvasRuntime'
import { requestDeleteSource } from '../actions/deleteAssets'
import { useVisibleElements } from '../visibleElements'
import { workspaceStore } from '../workspaceStore'

type Host = Pick<AssetCanvasRuntime, 'actions' | 'onStatus'>

/** Shows an image as large as the window; it grows out of its place on the board. Texts open in the system's application. */
export function openImagePreview(
  element: CanvasImageElement,
  host: Host,
  origin: PreviewOpenOrigin | null = findPreviewOrigin(element.id),
): void {
  closeContextMenu()
  if (isDesktopSystemPreviewFile(element.asset.sourceRelativePath || element.label)) {
    void openWithSystem(element, host)
    return
  }
  workspaceStore.setState({ previewElementId: element.id, previewOrigin: origin, openMenu: null })
}

export async function openWithSystem(
  element: CanvasImageElement,
  { actions, onStatus }: Host,
): Promise<void> {
  try {
    await actions.openSystemPreview(element)
  } catch (error) {
    onStatus(readErrorText(error, t('无法打开文件')), 'error')
  }
}

/** The picture shown last goes back to where it stands by now. */
export function closeImagePreview(): void {
  const { previewElementId } = workspaceStore.getState()
  if (!previewElementId) return
  workspaceStore.setState({ previewElementId: null, previewOrigin: findPreviewOrigin(previewElementId) })
}

/** The preview over the board, with the pictures in view as its neighbours. */
export function BoardPreview({ host }: { readonly host: AssetCanvasRuntime }) {
  const elementId = useStore(workspaceStore, (state) => state.previewElementId)
  const origin = useStore(workspaceStore, (state) => state.previewOrigin)
  const isFullScreen = useStore(workspaceStore, (state) => state.isFullScreen)
  const elements = useStore(canvasDocument, (document) => document.elements)
  const edges = useStore(canvasDocument, (document) => document.edges)
  const isAsking = useStore(workspaceStore, (state) => state.pendingDeleteSource !== null)
  const visibleElements = useVisibleElements()
  const [imageApps, setImageApps] = useState<readonly ImageAppInfo[]>([])
  const isOpen = elementId !== null
  const element = useMemo(
    () => (elementId === null ? null : findImage(elements, elementId)),
    [elements, elementId],
  )

  useEffect(() => followPreviewCloseRequests(closeImagePreview), [])
  useEffect(() => followWindowState((isFullScreen) => workspaceStore.setState({ isFullScreen })), [])
  useEffect(() => {
    const list = () => void listImageApps().then(setImageApps)
    list()
    window.addEventListener('focus', list)
    return () => window.removeEventListener('focus', list)
  }, [])
  // A page that was loaded anew may have had one open.
  useEffect(() => tellPreviewOpen(false), [])
  useEffect(() => {
    if (!isOpen) return
    tellPreviewOpen(true)
    return () => tellPreviewOpen(false)
  }, [isOpen])
  useEffect(() => {
    // Its file is gone: without this, the board's keys and the window's close button would stay the preview's.
    if (isOpen && !element) workspaceStore.setState({ previewElementId: null, previewOrigin: null })
  }, [isOpen, element])
  useSpaceKey(host)

  return (
    <ImagePreviewOverlay
      element={element}
      siblings={visibleElements}
      openOrigin={origin}
      sourceDirectory={host.project.sourceDirectory}
      relations={edges}
      relationElements={elements}
      imageApps={imageApps}
      fullScreen={isFullScreen}
      actions={host.actions}
      onNavigate={(elementId) => workspaceStore.setState({ previewElementId: elementId })}
      onSelectRelated={(elementId) => {
        selectSingle(elementId)
        workspaceStore.setState({ previewElementId: elementId })
      }}
      onClose={closeImagePreview}
      onDelete={requestDeleteSource}
      keyboardDisabled={isAsking}
      onChromeHidden={showWindowButtons}
      onOpenPreviewWindow={host.actions.openPreviewWindow}
      onToggleFullScreen={() => setFullScreen(!isFullScreen)}
      onStatus={host.onStatus}
    />
  )
}

/** Space opens the chosen image and closes it again. A button that has the focus keeps it. */
function useSpaceKey(host: Host): void {
  const togglePreview = () => {
    const { previewElementId } = workspaceStore.getState()
    const { elements, selectedIds } = canvasDocument.getState()
    const selected = selectedIds[0] === undefined ? null : findImage(elements, selectedIds[0])
    if (previewElementId) closeImagePreview()
    else if (selected) openImagePreview(selected, host)
  }
  useKeyLayer(true, { ignores: hasOwnAnswer, last: { space: once(togglePreview) } })
}

function hasOwnAnswer(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLElement &&
    (target.isContentEditable || target.closest('button, a, input, textarea, select, [role=slider]') !== null)
  )
}

function findImage(elements: readonly CanvasElement[], id: string): CanvasImageElement | null {
  const element = elements.find((candidate) => candidate.id === id)
  return element?.kind === 'image' ? element : null
}
