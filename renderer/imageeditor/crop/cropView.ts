import type { PictureSize } from '../../../contracts/imageedit/editGeometry'
import type { CropRect } from '../../../contracts/imageedit/imageEditorRecords'
import { type EditorState, editorStore } from '../editorStore'

/** How long box and picture ease into new places; a little longer than the transition. */
const SETTLE_TIME = 320

let settleTimer: ReturnType<typeof setTimeout> | undefined

/** What fills the box on the stage. */
export function getView({ edit, closeUp }: EditorState): CropRect {
  return closeUp ?? edit.crop
}

/** What the box shows at 100 %. In the crop tab a closer look crops, and leads back to where it began. */
export function getWholeView({ activeTab, wholeSize, edit }: EditorState): PictureSize {
  return activeTab === 'crop' ? wholeSize : edit.crop
}

export function getZoom(state: EditorState): number {
  return getWholeView(state).width / getView(state).width
}

export function getZoomPercent(state: EditorState): number {
  return Math.max(100, Math.round(getZoom(state) * 100))
}

/** Shows the whole crop after it has changed by other means than the stage. */
export function showCrop(): void {
  editorStore.setState(({ edit }) => ({ closeUp: null, wholeSize: edit.crop }))
  settle()
}

export function settle(): void {
  clearTimeout(settleTimer)
  editorStore.setState({ isSettling: true })
  settleTimer = setTimeout(stopSettling, SETTLE_TIME)
}

export function stopSettling(): void {
  clearTimeout(settleTimer)
  editorStore.setState({ isSettling: false })
}
