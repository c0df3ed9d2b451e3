import type {
  DeleteSourceFileRequest,
  DeleteSourceFileResult,
} from '../../../contracts/assets/fileActionRecords'
import { hasErrorCode } from '../../library/hasErrorCode'
import type { IpcHandlerDependencies } from '../IpcHandlerDependencies'
import { checkProjectDirectory } from '../spaces/checkProjectDirectory'
import { resolveFileInside } from './resolveSourceFile'

/** Moves a file to the system's trash. It leaves the index at once; its versions stay, in case it comes back. */
export async function deleteSourceFile(
  dependencies: IpcHandlerDependencies,
  { projectId, sourceRelativePath }: DeleteSourceFileRequest,
): Promise<DeleteSourceFileResult> {
  const { shell, projectRepository, assetVersionRepository, projectDirectoryWatchService } = dependencies
  const found = await findSourceFile(dependencies, { projectId, sourceRelativePath })
  if (found) await shell.moveToTrash(found.path)
  assetVersionRepository.forgetSourceFile(projectId, found?.relativePath ?? sourceRelativePath)
  // Many files may go one after the other: one scan is enough for them.
  projectDirectoryWatchService.scheduleReconcile(projectRepository.requireById(projectId))
  return { deleted: true, sourceRelativePath }
}

/** Also where another program has renamed it to a moment ago; null when it is gone. */
async function findSourceFile(
  dependencies: IpcHandlerDependencies,
  { projectId, sourceRelativePath }: DeleteSourceFileRequest,
): Promise<{ readonly relativePath: string; readonly path: string } | null> {
  const { projectRepository, projectFileRepository, scanJobService, scanReceiver } = dependencies
  const root = await checkProjectDirectory(dependencies, projectId)
  const find = async (relativePath: string) => ({
    relativePath,
    path: await resolveFileInside(root, relativePath),
  })
  try {
    return await find(sourceRelativePath)
  } catch (error) {
    if (!hasErrorCode(error, 'ENOENT')) throw error
  }
  const known = projectFileRepository.getByRelativePath(projectId, sourceRelativePath)
  if (!known) return null
  await scanJobService.catchUp(projectRepository.requireById(projectId), scanReceiver)
  const file = projectFileRepository.getById(projectId, known.id)
  return file && find(file.relativePath)
}
