import { realpath, stat } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import { UserError } from '../../../contracts/language/UserError'
import { isInsideDirectory } from '../../library/contents/resolveProjectAssetPath'
import type { IpcHandlerDependencies } from '../IpcHandlerDependencies'
import { checkProjectDirectory } from '../spaces/checkProjectDirectory'

export interface SourceFileRequest {
  readonly projectId: string
  readonly sourceRelativePath: string
}

/** The real path of a space's file. */
export async function resolveSourceFile(
  dependencies: IpcHandlerDependencies,
  { projectId, sourceRelativePath }: SourceFileRequest,
): Promise<string> {
  return resolveFileInside(await checkProjectDirectory(dependencies, projectId), sourceRelativePath)
}

/** Fails for a link that leads out of the folder. */
export async function resolveFileInside(root: string, relativePath: string): Promise<string> {
  const file = await realpath(join(root, relativePath))
  if (!isInsideDirectory(root, file) || !(await stat(file)).isFile()) throw new UserError('素材路径无效')
  return file
}

/** As the index writes paths. Only where "\" parts folders does it become "/": elsewhere it belongs to a name. */
export function toLogicalPath(path: string): string {
  return path.replaceAll(sep, '/')
}

export function toRelativePath(root: string, file: string): string {
  return toLogicalPath(relative(root, file))
}
