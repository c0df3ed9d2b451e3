import { realpath } from 'node:fs/promises'
import { basename, dirname, join, posix, relative } from 'node:path'
import type { DesktopShell } from '../../desktop/DesktopShell'
import { isInsideDirectory } from '../../library/contents/resolveProjectAssetPath'
import { mainT } from '../application/applicationLanguage'
import { copyContent } from './copyContent'
import type { Companion } from './findCompanions'
import { writeChosenFile } from './writeChosenFile'

/** How many replaced files the question names. */
const MOST_NAMES = 20

export interface CompanionCopy {
  readonly source: string
  readonly path: string
  readonly isReplacing: boolean
}

/**
 * Says where companions go when their file replaces an earlier copy: beside it, at the same relative paths as in the
 * space. Returns null if they would be scattered around a file that has no such companions yet.
 */
export async function placeBeside(
  chosenPath: string,
  relativePath: string,
  companions: readonly Companion[],
): Promise<CompanionCopy[] | null> {
  const folder = dirname(chosenPath)
  const copies: CompanionCopy[] = []
  for (const companion of companions) {
    const path = join(folder, posix.relative(posix.dirname(relativePath), companion.relativePath))
    const replacedFile = await realpath(path).catch(() => null)
    // The earlier copy may lie in the space and share its companions.
    if (replacedFile !== companion.source) {
      copies.push({ source: companion.source, path, isReplacing: replacedFile !== null })
    }
  }
  const isTidy = copies.every(({ path }) => isInsideDirectory(folder, path))
  return isTidy || copies.some(({ isReplacing }) => isReplacing) ? copies : null
}

/** The dialog has only asked whether to replace the model or figure itself. */
export async function mayReplace(
  shell: DesktopShell,
  chosenPath: string,
  copies: readonly CompanionCopy[],
): Promise<boolean> {
  const replaced = copies.filter(({ isReplacing }) => isReplacing)
  const names = replaced.map(({ path }) => relative(dirname(chosenPath), path))
  if (names.length === 0) return true
  const list = names.slice(0, MOST_NAMES).join(', ') + (names.length > MOST_NAMES ? ' …' : '')
  return shell.dialogs.confirm({
    title: mainT('另存为'),
    message: mainT('{0} 所用的这些文件也会被替换：{1}', basename(chosenPath), list),
    agree: mainT('替换'),
    decline: mainT('取消'),
  })
}

/** Copies all companions before it replaces the first one, so that a full disk leaves the earlier copy whole. */
export async function writeCompanions(
  userDataPath: string,
  [copy, ...others]: readonly CompanionCopy[],
): Promise<void> {
  if (!copy) return
  await writeChosenFile(userDataPath, copy.path, async (temporaryPath) => {
    await copyContent(copy.source, copy.source, temporaryPath)
    await writeCompanions(userDataPath, others)
  })
}
