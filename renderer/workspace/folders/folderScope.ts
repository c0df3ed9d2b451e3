import type { CanvasElement } from '../../canvascore/model/canvasElement'
import {
  getCanvasFolderPath,
  normalizeFolderPath,
  UNGROUPED_FOLDER_PATH,
} from '../../canvascore/organize/organizeEntry'
import { desktopCanvasLayoutPreference } from '../../canvascore/organize/sortPreference'
import { workspaceStore } from '../workspaceStore'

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

/** Limits the board to a folder, which has an arrangement of its own, and leaves everything in its place. */
export function showFolderScope(projectId: string, path: string | null): void {
  const arrangement = desktopCanvasLayoutPreference(projectId, path)
  workspaceStore.setState({ activeFolderPath: path, arrangement })
}
