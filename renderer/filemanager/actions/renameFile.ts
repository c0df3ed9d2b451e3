import { pathName } from '../../../contracts/assets/pathParts'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getCanvasAssetName } from '../../canvascore/organize/organizeEntry'
import { readErrorText } from '../../shell/language/readErrorText'
import { t } from '../../shell/language/t'
import type { FileManagerViewProps } from '../FileManagerViewProps'
import { fileManagerStore } from '../fileManagerStore'

export function requestRename(element: CanvasImageElement): void {
  fileManagerStore.setState({ openMenu: null, contextMenu: null, renameTarget: element })
}

export function closeRename(): void {
  if (!fileManagerStore.getState().isRenaming) fileManagerStore.setState({ renameTarget: null })
}

/** The file's name on disk, which a package's file does not show. */
export function getFileManagerSourceName(element: CanvasImageElement): string {
  return pathName(element.asset.sourceRelativePath ?? '') || getCanvasAssetName(element)
}

/** Gives the file its new name. The question stays open, with what was typed, when that fails. */
export async function submitRename(host: FileManagerViewProps, text: string): Promise<void> {
  const { renameTarget, isRenaming } = fileManagerStore.getState()
  if (!renameTarget || isRenaming) return
  const name = text.trim()
  if (!name) {
    host.onStatus(t('文件名不能为空'), 'error', 'rename')
    return
  }
  if (name === getFileManagerSourceName(renameTarget)) {
    closeRename()
    return
  }
  fileManagerStore.setState({ isRenaming: true })
  let isRenamed = false
  try {
    const newName = await host.actions.renameSourceFile(renameTarget, name)
    isRenamed = true
    host.onStatus(t('已重命名为 {0}', newName), 'info', 'rename')
  } catch (error) {
    host.onStatus(readErrorText(error, t('重命名失败，请重试')), 'error', 'rename')
  }
  if (fileManagerStore.getState().renameTarget !== renameTarget) return
  fileManagerStore.setState({ isRenaming: false, ...(isRenamed && { renameTarget: null }) })
}
