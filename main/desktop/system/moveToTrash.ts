import { lstat } from 'node:fs/promises'
import trash from 'trash'

/** Fails for a path where nothing exists. */
export async function moveToTrash(path: string): Promise<void> {
  await lstat(path)
  await trash(path, { glob: false })
}
