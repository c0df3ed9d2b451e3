import { useMemo } from 'react'
import { canvasDocument } from '../canvas/document/canvasDocument'
import type { CanvasImageElement } from '../canvascore/model/canvasElement'
import { useStore } from '../shell/store/createStore'
import { isElementInFolderScope } from './folders/folderScope'
import { workspaceStore } from './workspaceStore'

/** What the board shows, navigates and fits: the images of the open folder that nobody has put away. */
export function useVisibleElements(): readonly CanvasImageElement[] {
  const elements = useStore(canvasDocument, (state) => state.elements)
  const activeFolderPath = useStore(workspaceStore, (state) => state.activeFolderPath)
  const hiddenElementIds = useStore(workspaceStore, (state) => state.hiddenElementIds)
  return useMemo(
    () =>
      elements.filter(
        (element): element is CanvasImageElement =>
          element.kind === 'image' &&
          isElementInFolderScope(element, activeFolderPath) &&
          !hiddenElementIds.has(element.id),
      ),
    [elements, activeFolderPath, hiddenElementIds],
  )
}
