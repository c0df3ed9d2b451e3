import { copyFile, realpath, rename, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type {
  SaveAssetAsResult,
  SaveAssetsAsRequest,
  SaveAssetsAsResult,
} from '../../../contracts/assets/fileActionRecords'
import { UserError } from '../../../contracts/language/UserError'
import { installTemporaryFile, numberedPath } from '../../library/contents/installTemporaryFile'
import { noteCopiesInto } from '../../library/contents/outsideCopies'
import { withTemporaryFile } from '../../library/contents/withTemporaryFile'
import { mainT } from '../application/applicationLanguage'
import type { IpcHandlerDependencies } from '../IpcHandlerDependencies'
import { checkProjectDirectory } from '../spaces/checkProjectDirectory'
import { resolveFileInside, resolveSourceFile, type SourceFileRequest } from './resolveSourceFile'

/** The dialog asks by itself before a file is replaced. */
export async function saveAssetAs(
  dependencies: IpcHandlerDependencies,
  request: SourceFileRequest,
): Promise<SaveAssetAsResult> {
  const source = await resolveSourceFile(dependencies, request)
  const chosenPath = await dependencies.shell.dialogs.chooseSavePath({ fileName: basename(source) })
  if (!chosenPath) return { saved: false }
  const replacedFile = await realpath(chosenPath).catch(() => null)
  if (replacedFile !== source) {
    await noteCopiesInto(dependencies.userDataPath, dirname(chosenPath), () =>
      replaceByCopy(source, chosenPath),
    )
  }
  return { saved: true, fileName: basename(chosenPath) }
}

/** Writes the copy aside first: a disk that fills up must not cost the file that was to be replaced. */
async function replaceByCopy(source: string, target: string): Promise<void> {
  await withTemporaryFile(join(dirname(target), '.briskloom-copy-'), async (temporaryPath) => {
    await copyFile(source, temporaryPath)
    await rename(temporaryPath, target)
  })
}

/** Copies files into one folder, each under a free name. */
export async function saveAssetsAs(
  dependencies: IpcHandlerDependencies,
  { projectId, sourceRelativePaths }: SaveAssetsAsRequest,
): Promise<SaveAssetsAsResult> {
  const root = await checkProjectDirectory(dependencies, projectId)
  const chosenPath = await dependencies.shell.dialogs.chooseFolder({
    title: mainT('选择导出文件夹'),
    canCreateFolder: true,
  })
  if (!chosenPath) return { canceled: true, saved: 0, skipped: 0 }
  const folder = await realpath(chosenPath)
  if (!(await stat(folder)).isDirectory()) throw new UserError('导出位置不是文件夹')

  const usedNames = new Set<string>()
  let saved = 0
  await noteCopiesInto(dependencies.userDataPath, folder, async () => {
    for (const relativePath of sourceRelativePaths) {
      const source = await resolveFileInside(root, relativePath)
      if (await copyUnderFreeName(source, folder, usedNames)) saved += 1
    }
  })
  return { canceled: false, saved, skipped: sourceRelativePaths.length - saved }
}

/** Answers whether the copy succeeded. `usedNames` are in lower case: the folder may not tell letter cases apart. */
async function copyUnderFreeName(source: string, folder: string, usedNames: Set<string>): Promise<boolean> {
  try {
    return await withTemporaryFile(join(folder, '.briskloom-copy-'), async (temporaryPath) => {
      await copyFile(source, temporaryPath)
      for (let number = 1; ; number++) {
        const name = numberedPath(basename(source), number)
        if (usedNames.has(name.toLowerCase())) continue
        if (!(await installTemporaryFile(temporaryPath, join(folder, name)))) continue
        usedNames.add(name.toLowerCase())
        return true
      }
    })
  } catch {
    return false
  }
}
