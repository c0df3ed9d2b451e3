import { flushActiveCanvasSave } from '../../canvascore/actions/canvasSaveSlot'
import { createCanvasProjectPayload, downloadCanvasProject } from '../../canvascore/model/canvasExport'
import { t } from '../../shell/language/t'
import { canvasCamera } from '../camera/viewportMotion'
import { canvasDocument } from '../document/canvasDocument'

// What a menu of the board can do with the open space.

type ShowStatus = (text: string) => void

export async function saveCurrentProject(showStatus: ShowStatus): Promise<void> {
  showStatus((await flushActiveCanvasSave()) ? t('已保存') : t('保存失败'))
}

/** Offers the board as a file. */
export function exportCurrentProject(): void {
  const { elements, edges } = canvasDocument.getState()
  downloadCanvasProject(
    createCanvasProjectPayload({ elements, edges, viewport: canvasCamera.getState().live }),
  )
}

export function renameCurrentProject(showStatus: ShowStatus): void {
  showStatus(t('项目重命名将在首页提供'))
}

export function deleteCurrentProject(showStatus: ShowStatus): void {
  showStatus(t('请在项目管理中删除'))
}
