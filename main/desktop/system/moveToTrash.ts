import { access, constants, lstat, mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'

/** Fails for a path where nothing exists. */
export async function moveToTrash(path: string): Promise<void> {
  await lstat(path)
  // Of a disk that can't be written to, making its trash would fail as if the file were gone.
  await access(dirname(path), constants.W_OK)
  // Loading it takes time that every start would pay for.
  const { default: trash } = await import('trash')
  await trash(path, { glob: false }).catch(async (error) => {
    // Where no room is left for the trash's folders, the runtime says that their path is missing.
    if (error.syscall === 'mkdir') await mkdir(error.path)
    throw error
  })
}
