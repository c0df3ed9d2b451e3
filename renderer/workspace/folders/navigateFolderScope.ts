import { selectElements } from '../../canvas/document/canvasDocument'
import { recallView } from '../../canvas/project/layOutImages'
import { showView } from '../arranging/showView'
import { workspaceStore } from '../workspaceStore'

/** Limits the board to a folder, or shows the whole space again, as it was arranged last. */
export async function navigateFolderScope(path: string | null): Promise<void> {
  const { projectId } = workspaceStore.getState()
  if (projectId === null) return
  selectElements([])
  await showView(recallView(projectId, path), { recordHistory: false })
}
