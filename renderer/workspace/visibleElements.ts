import { type CanvasDocument, canvasDocument } from '../canvas/document/canvasDocument'
import type { CanvasElement, CanvasImageElement } from '../canvascore/model/canvasElement'
import { useStore } from '../shell/store/createStore'
import { isElementInFolderScope } from './folders/folderScope'
import { type WorkspaceState, workspaceStore } from './workspaceStore'

type Inputs = Pick<CanvasDocument, 'elements'> & Pick<WorkspaceState, 'activeFolderPath' | 'hiddenElementIds'>

let known: Inputs & { readonly images: readonly CanvasImageElement[] } = {
  elements: [],
  activeFolderPath: null,
  hiddenElementIds: new Set(),
  images: [],
}

/**
 * What the board shows, navigates and fits: the images of the open folder that nobody has put away. The same list, until
 * one of them changes.
 */
export function readVisibleElements(): readonly CanvasImageElement[] {
  const { elements } = canvasDocument.getState()
  const { activeFolderPath, hiddenElementIds } = workspaceStore.getState()
  const isKnown =
    elements === known.elements &&
    activeFolderPath === known.activeFolderPath &&
    hiddenElementIds === known.hiddenElementIds
  if (!isKnown) {
    const isVisible = (element: CanvasElement): element is CanvasImageElement =>
      element.kind === 'image' &&
      isElementInFolderScope(element, activeFolderPath) &&
      !hiddenElementIds.has(element.id)
    known = { elements, activeFolderPath, hiddenElementIds, images: elements.filter(isVisible) }
  }
  return known.images
}

export function useVisibleElements(): readonly CanvasImageElement[] {
  useStore(workspaceStore, readVisibleElements)
  return useStore(canvasDocument, readVisibleElements)
}
