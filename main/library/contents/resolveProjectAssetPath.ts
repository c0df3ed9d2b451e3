import { realpath } from 'node:fs/promises'
import { isAbsolute, join, relative, sep } from 'node:path'
import { PROJECT_ASSET_MIME_TYPES, pathExtension } from '../../../contracts/assets/fileExtensions'

/** The path below the space's folder that an asset address names; fails unless it names a supported file. */
export function decodeProjectAssetRelativePath(encodedPath: string): string {
  return checkRelativePath(decodeURIComponent(encodedPath.replace(/^\/+/, '')))
}

/** The real file of a space, links followed; fails for one that lies outside the space's folder. */
export async function resolveProjectAssetPath(
  sourceDirectory: string,
  relativePath: string,
): Promise<string> {
  const [root, file] = await Promise.all([
    realpath(sourceDirectory),
    realpath(join(sourceDirectory, checkRelativePath(relativePath))),
  ])
  if (!isInsideDirectory(root, file)) throw new Error('Asset path escaped project directory')
  return file
}

/** Whether a path is the folder itself or lies below it. Both must be real paths where links matter. */
export function isInsideDirectory(root: string, candidate: string): boolean {
  const path = relative(root, candidate)
  return path !== '..' && !path.startsWith(`..${sep}`) && !isAbsolute(path)
}

function checkRelativePath(path: string): string {
  if (path === '' || path.includes('\0') || isAbsolute(path) || path.split(/[/\\]/).includes('..')) {
    throw new Error('Invalid asset path')
  }
  if (!Object.hasOwn(PROJECT_ASSET_MIME_TYPES, pathExtension(path))) throw new Error('Unsupported asset type')
  return path
}
