import { countQuarterTurns, type PictureSize } from '../../../contracts/imageedit/editGeometry'
import type { CropRect } from '../../../contracts/imageedit/imageEditorRecords'
import { createFirstEdit, type EditorState, editorStore, getCanvas } from '../editorStore'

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

/** What the view moves in: in the crop tab all of the picture, elsewhere what is left of it. */
export function getRoom(state: EditorState): CropRect {
  return state.activeTab === 'crop' ? { left: 0, top: 0, ...getCanvas(state) } : state.edit.crop
}

/** The picture as it was. It keeps its place for the eye to compare; where it lay across, all of it is in view. */
export function getOriginal(state: EditorState): EditorState {
  const { result, edit, closeUp } = state
  if (!result) return state
  const first = createFirstEdit(result.source)
  if (countQuarterTurns(edit.transform.rotation) % 2 === 1) return { ...state, edit: first, closeUp: null }
  return { ...state, edit: { ...first, crop: edit.crop }, closeUp }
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
