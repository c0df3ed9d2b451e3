import { open } from 'node:fs/promises'
import { hasErrorCode } from './hasErrorCode'

/** Has the disk keep what has been written to a file: until then, a power cut may undo it. */
export async function keepFile(path: string): Promise<void> {
  // Only Windows asks for the right to write.
  const file = await open(path, process.platform === 'win32' ? 'r+' : 'r')
  try {
    await file.sync()
  } finally {
    await file.close()
  }
}

/** Has the disk keep which names files have taken or left in a folder. Windows and some drives have no such call. */
export async function keepNames(folder: string): Promise<void> {
  if (process.platform === 'win32') return
  try {
    await keepFile(folder)
  } catch (error) {
    if (!hasErrorCode(error, 'EINVAL', 'ENOTSUP', 'ENOSYS', 'EBADF', 'EACCES', 'EPERM')) throw error
  }
}
