import { showHead } from '../../canvas/camera/boardHead'
import { canvasCamera } from '../../canvas/camera/viewportMotion'
import { placeElements, selectElements } from '../../canvas/document/canvasDocument'
import { layOutScope, readBoardArea } from '../arranging/layOutScope'
import { workspaceStore } from '../workspaceStore'
import { showFolderScope } from './folderScope'

/** Limits the board to a folder, or shows the whole space again, and lays out what is shown then. */
export async function navigateFolderScope(path: string | null): Promise<void> {
  const { projectId } = workspaceStore.getState()
  if (projectId === null) return
  showFolderScope(projectId, path)
  selectElements([])
  const places = await layOutScope()
  if (!places) return
  placeElements(places, { recordHistory: false })
  const scale = places.size > 0 ? canvasCamera.getState().live.scale : 1
  showHead([...places.values()], readBoardArea(), scale)
}
