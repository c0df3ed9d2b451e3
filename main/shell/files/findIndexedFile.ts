import { isUnchanged } from '../../library/files/ScannedFile'
import { folderProcesses } from '../../library/folders/FolderProcesses'
import { hasErrorCode } from '../../library/hasErrorCode'
import type { IpcHandlerDependencies } from '../IpcHandlerDependencies'
import type { SourceFileRequest } from './resolveSourceFile'

/**
 * The file that people see at a path: another program may have renamed it a moment ago, and put another one in its place.
 * Null when it is gone.
 */
export async function findIndexedFile(
  { projectRepository, projectFileRepository, scanJobService, scanReceiver }: IpcHandlerDependencies,
  root: string,
  { projectId, sourceRelativePath }: SourceFileRequest,
): Promise<{ readonly relativePath: string; readonly path: string } | null> {
  const known = projectFileRepository.getByRelativePath(projectId, sourceRelativePath)
  const found = await findFile(root, sourceRelativePath)
  if (!known || (found && isUnchanged(found, known))) return found
  await scanJobService.catchUp(projectRepository.requireById(projectId), scanReceiver)
  const file = projectFileRepository.getById(projectId, known.id)
  return file && findFile(root, file.relativePath)
}

async function findFile(root: string, relativePath: string) {
  try {
    return { relativePath, ...(await folderProcesses.ask('findFile', root, relativePath)) }
  } catch (error) {
    if (hasErrorCode(error, 'ENOENT')) return null
    throw error
  }
}
