import type { Stats } from 'node:fs'
import { lstat, open, rename } from 'node:fs/promises'
import { readChunks } from './readChunks'

/**
 * Whether a file belongs to another user. The superuser, who may write everywhere, doesn't count. Network drives may give
 * all files to one user: there, pass the owner of a new file as `ownId`.
 */
export function isOfOthers({ uid }: Stats, ownId = process.getuid?.()): boolean {
  return uid !== 0 && uid !== ownId
}

/**
 * Writes a temporary file's content into another user's file, which keeps its owner and permissions. A rename would make
 * it ours, and its owner might no longer save or even open it. Returns the stats of the written file.
 */
export async function overwriteFile(temporaryPath: string, path: string): Promise<Stats> {
  const file = await open(path, 'r+')
  try {
    await file.truncate()
    for await (const chunk of readChunks(temporaryPath)) await file.writeFile(chunk)
    await file.sync()
    return await file.stat()
  } catch {
    // The disk may be full: a whole file that is ours is better than half of theirs.
    await rename(temporaryPath, path)
    return lstat(path)
  } finally {
    await file.close()
  }
}
