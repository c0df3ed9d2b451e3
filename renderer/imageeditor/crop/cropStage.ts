import type { PictureSize } from '../../../contracts/imageedit/editGeometry'
import type { CropRect } from '../../../contracts/imageedit/imageEditorRecords'
import { changeEdit, commitEdit } from '../editorHistory'
import { editorStore, getCanvas } from '../editorStore'
import { type CropHandle, resizeFree, resizeRatio } from './cropGeometry'
import { settle } from './cropView'
import { ratioValue } from './ratioOptions'

/** A handle that the crop has no room for could not be held. */
const MIN_BOX_SIZE = 36

/** The crop box when nothing is held; null while the stage has no size. */
export function placeCropBox(stage: PictureSize, { width, height }: PictureSize): CropRect | null {
  if (stage.width <= 0 || stage.height <= 0) return null
  const ratio = width / height
  const boxWidth = Math.min(Math.max(100, stage.width - 64), Math.max(100, stage.height - 88) * ratio)
  const boxHeight = boxWidth / ratio
  return {
    left: (stage.width - boxWidth) / 2,
    top: (stage.height - boxHeight - 16) / 2,
    width: boxWidth,
    height: boxHeight,
  }
}

/** Moves a handle by so many pixels of the stage since the start. */
export function resizeCrop(start: CropRect, handle: CropHandle, dx: number, dy: number, scale: number): void {
  const state = editorStore.getState()
  const canvas = getCanvas(state)
  const ratio = ratioValue(state.edit.ratioKey, canvas)
  const minimum = Math.max(16, Math.ceil(MIN_BOX_SIZE / scale))
  const [x, y] = [dx / scale, dy / scale]
  const crop = ratio
    ? resizeRatio(start, handle, x, y, ratio, canvas, minimum)
    : resizeFree(start, handle, x, y, canvas, minimum)
  changeEdit({ crop })
  editorStore.setState({ view: crop, boxSize: crop })
}

/** The box eases into its place, in the shape of the crop that was dragged. */
export function endResize(): void {
  settle()
  commitEdit()
}

/** A key moves an edge by pixels of the picture. */
export function nudgeCrop(handle: CropHandle, dx: number, dy: number, scale: number): void {
  resizeCrop(editorStore.getState().view, handle, dx * scale, dy * scale, scale)
  commitEdit()
}

export function endPan(view: CropRect): void {
  editorStore.setState({ view })
  if (editorStore.getState().activeTab !== 'crop') return
  changeEdit({ crop: view })
  commitEdit()
}
