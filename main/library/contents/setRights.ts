import { chmod } from 'node:fs/promises'

/** A wish: some drives know no rights, and refuse them. */
export async function setRights(path: string, rights: number): Promise<void> {
  await chmod(path, rights).catch(() => {})
}
