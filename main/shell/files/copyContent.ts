import { chmod, copyFile, stat } from 'node:fs/promises'

/** Stored contents may be read by nobody else; their copies get the rights of the file. */
export async function copyContent(source: string, content: string, copyPath: string): Promise<void> {
  await copyFile(content, copyPath)
  if (content !== source) await chmod(copyPath, (await stat(source)).mode & 0o777)
}
