import { type RefObject, useEffect, useMemo, useState } from 'react'
import type { ImageAppInfo } from '../../../contracts/assets/fileActionRecords'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import type { OrganizeEntry } from '../../canvascore/organize/organizeEntry'
import { ImagePreviewOverlay } from '../../preview/ImagePreviewOverlay'
import { useStore } from '../../shell/store/createStore'
import { requestDelete } from '../actions/deleteFiles'
import type { FileManagerViewProps } from '../FileManagerViewProps'
import { fileManagerStore } from '../fileManagerStore'
import {
  followPreviewCloseRequests,
  listImageApps,
  setFullScreen,
  showWindowButtons,
  tellPreviewOpen,
} from '../fileManagerWindow'
import { focusFile } from '../selection/keyboardFocus'
import { findItem } from '../selection/pointerTarget'
import { getFileManagerPreviewOrigin } from './previewOrigin'

/** Shows a file as large as the window. Its picture grows out of its thumbnail. */
export function openPreview(elementId: string, viewport: HTMLElement | null): void {
  const item = viewport && findItem(viewport, elementId)
  fileManagerStore.setState({
    openMenu: null,
    contextMenu: null,
    hoverRests: true,
    previewElementId: elementId,
    previewOrigin: item && getFileManagerPreviewOrigin(item, elementId),
  })
}

/** The picture goes back to its thumbnail, wherever that is now. A file out of view comes back into view. */
function closePreview(viewport: HTMLElement | null): void {
  const { previewElementId } = fileManagerStore.getState()
  if (!viewport || !previewElementId) return
  const item = findItem(viewport, previewElementId)
  item?.scrollIntoView({ block: 'nearest' })
  fileManagerStore.setState({
    previewElementId: null,
    previewOrigin: item && getFileManagerPreviewOrigin(item, previewElementId),
  })
  if (!item) focusFile(previewElementId)
}

export interface EmbeddedPreviewProps {
  readonly host: FileManagerViewProps
  readonly currentEntries: readonly OrganizeEntry[]
  readonly viewport: RefObject<HTMLElement | null>
}

/** The preview over an open space, with the files in view as its neighbours. */
export function EmbeddedPreview({ host, currentEntries, viewport }: EmbeddedPreviewProps) {
  const elementId = useStore(fileManagerStore, (state) => state.previewElementId)
  const origin = useStore(fileManagerStore, (state) => state.previewOrigin)
  const isFullScreen = useStore(fileManagerStore, (state) => state.isFullScreen)
  const isDeleting = useStore(fileManagerStore, (state) => state.isDeleting || state.deleteTargets.length > 0)
  const [imageApps, setImageApps] = useState<readonly ImageAppInfo[]>([])
  const isOpen = elementId !== null
  const siblings = useMemo(
    () => (isOpen ? currentEntries.map(({ item }) => item) : []),
    [isOpen, currentEntries],
  )
  const element = usePreviewElement(elementId, siblings, host.elements)

  useEffect(() => followPreviewCloseRequests(() => closePreview(viewport.current)), [viewport])
  useEffect(() => void listImageApps().then(setImageApps), [])
  useEffect(() => {
    // The page may have been loaded anew under an open preview.
    tellPreviewOpen(false)
    return showWindowButtons
  }, [])
  useEffect(() => {
    if (!isOpen) return
    tellPreviewOpen(true)
    return () => tellPreviewOpen(false)
  }, [isOpen])
  useHoverRest(isOpen)
  return (
    <ImagePreviewOverlay
      element={element}
      siblings={siblings}
      openOrigin={origin}
      sourceDirectory={host.project.sourceDirectory}
      imageApps={imageApps}
      fullScreen={isFullScreen}
      actions={host.actions}
      onNavigate={(elementId) => fileManagerStore.setState({ previewElementId: elementId })}
      onClose={() => closePreview(viewport.current)}
      onChromeHidden={showWindowButtons}
      onOpenPreviewWindow={host.actions.openPreviewWindow}
      onDelete={(target) => requestDelete([target], { host, currentEntries })}
      keyboardDisabled={isDeleting}
      onToggleFullScreen={() => setFullScreen(!isFullScreen)}
      onStatus={host.onStatus}
    />
  )
}

/** A file that a filter puts away, or that another program deletes, stays in the preview as it was. */
function usePreviewElement(
  elementId: string | null,
  siblings: readonly CanvasImageElement[],
  elements: readonly CanvasImageElement[],
): CanvasImageElement | null {
  const found = useMemo(() => {
    const isShown = ({ id }: CanvasImageElement) => id === elementId
    return elementId === null ? undefined : (siblings.find(isShown) ?? elements.find(isShown))
  }, [elementId, siblings, elements])
  const [last, setLast] = useState(found)
  if (found && found !== last) setLast(found)
  if (elementId === null) return null
  return found ?? (last?.id === elementId ? last : null)
}

/** When a preview has closed, the file under a pointer that has not moved stays as plain as the others. */
function useHoverRest(isPreviewOpen: boolean): void {
  const hoverRests = useStore(fileManagerStore, (state) => state.hoverRests)
  useEffect(() => {
    if (!hoverRests || isPreviewOpen) return
    const wake = ({ pointerType, movementX, movementY }: PointerEvent) => {
      // The browser tells of a pointer as well when only the page beneath it has changed.
      if (pointerType === 'touch' || (movementX === 0 && movementY === 0)) return
      fileManagerStore.setState({ hoverRests: false })
    }
    window.addEventListener('pointermove', wake, { passive: true })
    return () => window.removeEventListener('pointermove', wake)
  }, [hoverRests, isPreviewOpen])
}
