import type {
  DeleteSourceFileRequest,
  DeleteSourceFileResult,
} from '../../../contracts/assets/fileActionRecords'
import type { IpcHandlerDependencies } from '../IpcHandlerDependencies'
import { resolveSourceFile } from './resolveSourceFile'

/** Moves a file to the system's trash. It leaves the index at once; its versions stay, in case it comes back. */
export async function deleteSourceFile(
  dependencies: IpcHandlerDependencies,
  request: DeleteSourceFileRequest,
): Promise<DeleteSourceFileResult> {
  const { shell, projectRepository, assetVersionRepository, scanJobService, scanReceiver } = dependencies
  await shell.moveToTrash(await resolveSourceFile(dependencies, request))
  assetVersionRepository.forgetSourceFile(request.projectId, request.sourceRelativePath)
  scanJobService.requestReconcile(projectRepository.requireById(request.projectId), scanReceiver)
  return { deleted: true, sourceRelativePath: request.sourceRelativePath }
}
