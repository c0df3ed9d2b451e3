import { lstat } from 'node:fs/promises'

/** Fails for a path where nothing exists. */
export async function moveToTrash(path: string): Promise<void> {
  await lstat(path)
  // Loading it takes time that every start would pay for.
  const { default: trash } = await import('trash')
  await trash(path, { glob: false })
}
