import type {
  DeleteSourceFileRequest,
  DeleteSourceFileResult,
} from '../../../contracts/assets/fileActionRecords'
import type { DesktopPage } from '../../desktop/DesktopShell'
import type { IpcHandlerDependencies } from '../IpcHandlerDependencies'
import { requireProject } from '../spaces/checkProjectDirectory'
import { resolveSourceFile } from './resolveSourceFile'

/** Moves a file to the system's trash; the scan that follows takes it out of the index. */
export async function deleteSourceFile(
  dependencies: IpcHandlerDependencies,
  request: DeleteSourceFileRequest,
  sender: DesktopPage,
): Promise<DeleteSourceFileResult> {
  await dependencies.shell.moveToTrash(await resolveSourceFile(dependencies, request))
  const project = requireProject(dependencies, request.projectId)
  dependencies.scanJobService.requestReconcile(project, sender)
  return { deleted: true, sourceRelativePath: request.sourceRelativePath }
}
