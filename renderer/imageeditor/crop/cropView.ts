import type { CropRect } from '../../../contracts/imageedit/imageEditorRecords'
import { type EditorState, editorStore, getCanvas } from '../editorStore'
import { clamp, keepInCanvas } from './cropGeometry'

export const MAX_ZOOM_PERCENT = 500
export const ZOOM_STEP = 1.18

/** How long box and picture ease into new places; a little longer than the transition. */
const SETTLE_TIME = 320

let settleTimer: ReturnType<typeof setTimeout> | undefined

export function getZoomPercent({ boxSize, view }: EditorState): number {
  return Math.max(100, Math.round((boxSize.width / view.width) * 100))
}

/** Looks closer or from farther away, about the middle. */
export function zoomBy(factor: number): void {
  const state = editorStore.getState()
  if (state.isComparing) return
  setZoom(state, clamp((state.boxSize.width / state.view.width) * factor, 1, MAX_ZOOM_PERCENT / 100))
}

export function resetZoom(): void {
  setZoom(editorStore.getState(), 1)
}

/** Brings the view to the edit's crop, which has changed by other means than the stage. */
export function showCrop(): void {
  const { crop } = editorStore.getState().edit
  editorStore.setState({ view: crop, boxSize: crop })
  settle()
}

/** In the crop tab the box shows what stays, so a closer look crops. In the others only the view moves. */
export function getSavedCrop({ activeTab, view, edit }: EditorState): CropRect {
  return activeTab === 'crop' ? view : edit.crop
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

function setZoom(state: EditorState, zoom: number): void {
  const { boxSize, view, edit } = state
  // Rounding must not leave a trace when the user comes back from a closer look.
  if (zoom === 1 && boxSize.width === edit.crop.width) {
    editorStore.setState({ view: edit.crop })
    return
  }
  const width = boxSize.width / zoom
  const height = boxSize.height / zoom
  const left = view.left + (view.width - width) / 2
  const top = view.top + (view.height - height) / 2
  editorStore.setState({ view: keepInCanvas({ left, top, width, height }, getCanvas(state)) })
}
