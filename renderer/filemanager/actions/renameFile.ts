import { pathName } from '../../../contracts/assets/pathParts'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getCanvasAssetName } from '../../canvascore/organize/organizeEntry'
import { beginWork } from '../../shell/beginWork'
import { SIGHT_MILLISECONDS } from '../../shell/kit/lateStrikes'
import { readErrorText } from '../../shell/language/readErrorText'
import { t } from '../../shell/language/t'
import type { FileManagerViewProps } from '../FileManagerViewProps'
import { fileManagerStore } from '../fileManagerStore'
import { readItemId } from '../selection/pointerTarget'

export function requestRename(element: CanvasImageElement): void {
  askForName(element, getFileManagerSourceName(element))
}

function askForName(renameTarget: CanvasImageElement, renameText: string): void {
  fileManagerStore.setState({ openMenu: null, contextMenu: null, renameTarget, renameText })
}

export function closeRename(): void {
  fileManagerStore.setState({ renameTarget: null })
}

/** The file's name on disk, which a package's file does not show. */
function getFileManagerSourceName(element: CanvasImageElement): string {
  return pathName(element.asset.sourceRelativePath ?? '') || getCanvasAssetName(element)
}

let runningCount = 0
let lastRename: Promise<void> = Promise.resolve()

/**
 * Gives the file its new name, after those before it. The question closes at once: the next keys may be meant for the
 * next file already, and would get lost in it. It comes back, with what was typed, when the name is refused.
 */
export function submitRename(host: FileManagerViewProps, text: string): void {
  const { renameTarget } = fileManagerStore.getState()
  if (!renameTarget) return
  const name = text.trim()
  if (!name) {
    host.onStatus(t('文件名不能为空'), 'error', 'rename')
    return
  }
  closeRename()
  // While it is being renamed, a file can get its old name back.
  if (name === getFileManagerSourceName(renameTarget) && runningCount === 0) return
  runningCount += 1
  const endWork = beginWork()
  lastRename = lastRename
    .then(() => rename(host, renameTarget, name))
    .finally(() => {
      runningCount -= 1
      endWork()
    })
}

async function rename(host: FileManagerViewProps, target: CanvasImageElement, name: string): Promise<void> {
  try {
    const newName = await host.actions.renameSourceFile(target, name)
    host.onStatus(t('已重命名为 {0}', newName), 'info', 'rename')
  } catch (error) {
    const reason = readErrorText(error, t('重命名失败，请重试'))
    // Sooner, the next keys of somebody who names files in a row would still go into this question.
    await new Promise((resolve) => setTimeout(resolve, SIGHT_MILLISECONDS))
    if (isStillAt(target, host.project.id)) {
      askForName(target, name)
      host.onStatus(reason, 'error', 'rename')
    } else {
      // Not a next attempt at another file takes this away, but only who has read it.
      host.onStatus(`${getFileManagerSourceName(target)}: ${reason}`, 'error')
    }
  }
}

/** Whoever has gone on types for another file by now. */
function isStillAt({ id }: CanvasImageElement, projectId: string): boolean {
  const state = fileManagerStore.getState()
  const focused = document.activeElement
  const isFocused = !focused || focused === document.body || readItemId(focused) === id
  return state.projectId === projectId && !state.renameTarget && isFocused
}
