import type {
  DeleteSourceFileRequest,
  DeleteSourceFileResult,
} from '../../../contracts/assets/fileActionRecords'
import type { DesktopPage } from '../../desktop/DesktopShell'
import type { IpcHandlerDependencies } from '../IpcHandlerDependencies'
import { resolveSourceFile } from './resolveSourceFile'

/** Moves a file to the system's trash; the scan that follows takes it out of the index. */
export async function deleteSourceFile(
  dependencies: IpcHandlerDependencies,
  request: DeleteSourceFileRequest,
  sender: DesktopPage,
): Promise<DeleteSourceFileResult> {
  const { shell, projectRepository, scanJobService } = dependencies
  await shell.moveToTrash(await resolveSourceFile(dependencies, request))
  scanJobService.requestReconcile(projectRepository.requireById(request.projectId), sender)
  return { deleted: true, sourceRelativePath: request.sourceRelativePath }
}
