import { getOrganizedViewport, readCanvasArea } from '../../canvas/camera/organizedLayout'
import { canvasCamera, setViewportImmediate } from '../../canvas/camera/viewportMotion'
import { canvasDocument, placeElements, selectElements } from '../../canvas/document/canvasDocument'
import { arrangeImages } from '../../canvas/project/layOutImages'
import type { CanvasElement } from '../../canvascore/model/canvasElement'
import {
  getCanvasFolderPath,
  normalizeFolderPath,
  UNGROUPED_FOLDER_PATH,
} from '../../canvascore/organize/organizeEntry'
import { prepareSortedEntries } from '../../canvascore/organize/sortedEntries'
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

/** Limits the board to a folder, or shows the whole space again, and lays out what is shown then. */
export async function navigateFolderScope(path: string | null): Promise<void> {
  const { projectId } = workspaceStore.getState()
  if (projectId === null) return
  showFolderScope(projectId, path)
  selectElements([])
  const { arrangement } = workspaceStore.getState()
  const { elements, files } = canvasDocument.getState()
  const images = elements
    .filter((element) => isElementInFolderScope(element, path))
    .flatMap(({ id }) => files.get(id) ?? [])
  await prepareSortedEntries(images, arrangement.key)
  // Another folder or space has been opened meanwhile.
  if (workspaceStore.getState().arrangement !== arrangement) return
  const area = readCanvasArea()
  const { scale } = canvasCamera.getState().live
  const places = arrangeImages(images, { ...arrangement, scopePath: path, area, scale })
  placeElements(places, { recordHistory: false })
  setViewportImmediate(getOrganizedViewport([...places.values()], area, images.length > 0 ? scale : 1))
}
