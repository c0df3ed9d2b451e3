import { stat } from 'node:fs/promises'
import { setRights } from '../../library/contents/setRights'
import { folderProcesses } from '../../library/folders/FolderProcesses'

/** Stored contents may be read by nobody else; their copies get the rights of the file. The copy must not exist yet. */
export async function copyContent(source: string, content: string, copyPath: string): Promise<void> {
  await folderProcesses.read('copyToDisk', content, copyPath)
  await setRights(copyPath, (await stat(source)).mode & 0o777)
}
