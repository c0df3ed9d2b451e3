import type { CanvasElement } from '../../canvascore/model/canvasElement'
import {
  getCanvasFolderPath,
  normalizeFolderPath,
  UNGROUPED_FOLDER_PATH,
} from '../../canvascore/organize/organizeEntry'

/** The folder of the space in which an element lies; nothing at the top level, where skeleton packages count too. */
export function getElementFolderPath(element: CanvasElement): string | undefined {
  if (element.kind === 'group') return normalizeFolderPath(element.group.sourcePath ?? '')
  const path = getCanvasFolderPath(element)
  return path === UNGROUPED_FOLDER_PATH ? undefined : path
}

/** Whether an element shows while the board is limited to a folder: what lies in folders below that does not. */
export function isElementInFolderScope(element: CanvasElement, scopePath: string | null): boolean {
  return scopePath === null || getElementFolderPath(element) === scopePath
}
