import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { readErrorText } from '../../shell/language/readErrorText'
import { t } from '../../shell/language/t'
import type { FileManagerViewProps } from '../FileManagerViewProps'
import { fileManagerStore } from '../fileManagerStore'

/** Saves copies of several files in a folder that the user picks. */
export async function saveSelectedAssets(
  elements: readonly CanvasImageElement[],
  host: FileManagerViewProps,
): Promise<void> {
  if (elements.length === 0 || fileManagerStore.getState().isSavingSeveral) return
  fileManagerStore.setState({ openMenu: null, contextMenu: null, isSavingSeveral: true })
  try {
    await host.actions.saveAssetsAs(elements)
  } catch (error) {
    host.onStatus(readErrorText(error, t('批量另存为失败，请重试')), 'error')
  } finally {
    fileManagerStore.setState({ isSavingSeveral: false })
  }
}
