import type { Homography } from '../../contracts/imageedit/editGeometry'
import type { CropRect } from '../../contracts/imageedit/imageEditorRecords'
import type { Sharpening } from '../../contracts/imageedit/pictureEffects'
import { openPicture } from '../library/pictures/openPicture'
import { applyColorTable } from './colorTable'
import type { SharedPixels } from './PictureEdit'
import { warpPerspective } from './warpPerspective'

export interface PictureDrawing {
  readonly source: SharedPixels
  /** Of the source; null when it lies flat. */
  readonly inverse: Homography | null
  readonly crop: CropRect
  readonly colorTable: Uint16Array | null
  readonly sharpening: Sharpening | null
}

/** How far sharpening looks at most. */
const SHARPENING_MARGIN = 8

/** Draws some rows of the edited picture: tilted, coloured and sharpened in one go. */
export async function renderBand(
  drawing: PictureDrawing,
  firstRow: number,
  lastRow: number,
  target: SharedPixels,
): Promise<void> {
  const { sharpening, colorTable } = drawing
  const { width, height, channels } = target
  const margin = sharpening ? SHARPENING_MARGIN : 0
  const from = Math.max(0, firstRow - margin)
  const to = Math.min(height, lastRow + margin)
  const rowBytes = width * channels
  const pixels = margin
    ? new Uint8Array((to - from) * rowBytes)
    : target.data.subarray(firstRow * rowBytes, lastRow * rowBytes)
  readRows(drawing, from, pixels)
  if (colorTable) applyColorTable(colorTable, pixels, channels)
  if (!sharpening) return
  const raw = { width, height: to - from, channels: channels as 3 | 4 }
  const { sigma, flat: m1, jagged: m2 } = sharpening
  const sharpened = await openPicture(Buffer.from(pixels.buffer), { raw })
    .sharpen({ sigma, m1, m2 })
    .raw()
    .toBuffer()
  const unused = (firstRow - from) * rowBytes
  target.data.set(sharpened.subarray(unused, unused + (lastRow - firstRow) * rowBytes), firstRow * rowBytes)
}

function readRows({ source, inverse, crop }: PictureDrawing, firstRow: number, pixels: Uint8Array): void {
  if (inverse) {
    warpPerspective(source, inverse, crop, firstRow, pixels)
    return
  }
  if (pixels.buffer === source.data.buffer) return
  const start = firstRow * source.width * source.channels
  pixels.set(source.data.subarray(start, start + pixels.length))
}
