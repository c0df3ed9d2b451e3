import type { Homography } from '../../contracts/imageedit/editGeometry'
import type { CropRect } from '../../contracts/imageedit/imageEditorRecords'
import type { SharedPixels } from './PictureEdit'

/**
 * Draws rows of a crop of the tilted canvas. Each pixel is looked up in the flat canvas and blended from its four
 * neighbours there; the edge goes on beyond it.
 */
export function warpPerspective(
  canvas: SharedPixels,
  inverse: Homography,
  crop: CropRect,
  firstRow: number,
  target: Uint8Array,
): void {
  const { data, width, height, channels } = canvas
  const [i00, i01, i02, i10, i11, i12, i20, i21, i22] = inverse
  const rowBytes = width * channels
  const lastX = width - 1
  const lastY = height - 1
  const rows = target.length / channels / crop.width
  let place = 0
  for (let row = 0; row < rows; row++) {
    const y = crop.top + firstRow + row - height / 2
    const acrossX = i01 * y + i02
    const acrossY = i11 * y + i12
    const depth = i21 * y + i22
    for (let column = 0; column < crop.width; column++) {
      const x = crop.left + column - width / 2
      const scale = 1 / (i20 * x + depth)
      const sourceX = Math.min(lastX, Math.max(0, (i00 * x + acrossX) * scale + width / 2))
      const sourceY = Math.min(lastY, Math.max(0, (i10 * x + acrossY) * scale + height / 2))
      const left = sourceX | 0
      const top = sourceY | 0
      const right = left < lastX ? channels : 0
      const below = top < lastY ? rowBytes : 0
      const shareX = ((sourceX - left) * 256) | 0
      const shareY = ((sourceY - top) * 256) | 0
      const start = top * rowBytes + left * channels
      for (let channel = 0; channel < channels; channel++) {
        const at = start + channel
        const upper = (data[at] as number) * (256 - shareX) + (data[at + right] as number) * shareX
        const lower =
          (data[at + below] as number) * (256 - shareX) + (data[at + below + right] as number) * shareX
        target[place++] = (upper * (256 - shareY) + lower * shareY + 32768) >> 16
      }
    }
  }
}
