import type {
  DeleteSourceFileRequest,
  DeleteSourceFileResult,
} from '../../../contracts/assets/fileActionRecords'
import type { IpcHandlerDependencies } from '../IpcHandlerDependencies'
import { checkProjectDirectory } from '../spaces/checkProjectDirectory'
import { resolveFileInside } from './resolveSourceFile'

/** Moves a file to the system's trash. It leaves the index at once; its versions stay, in case it comes back. */
export async function deleteSourceFile(
  dependencies: IpcHandlerDependencies,
  request: DeleteSourceFileRequest,
): Promise<DeleteSourceFileResult> {
  const { shell, projectRepository, assetVersionRepository, projectDirectoryWatchService } = dependencies
  const root = await checkProjectDirectory(dependencies, request.projectId)
  const path = await resolveFileInside(root, request.sourceRelativePath).catch((error) => {
    // Somebody else was faster.
    if (error.code !== 'ENOENT') throw error
  })
  if (path) await shell.moveToTrash(path)
  assetVersionRepository.forgetSourceFile(request.projectId, request.sourceRelativePath)
  // Many files may go one after the other: one scan is enough for them.
  projectDirectoryWatchService.scheduleReconcile(projectRepository.requireById(request.projectId))
  return { deleted: true, sourceRelativePath: request.sourceRelativePath }
}
