import { coverBand, type PictureCover } from './coverBand'
import type { SharedPixels } from './PictureEdit'
import { type PictureDrawing, renderBand } from './renderBand'

/** Work on a picture's rows, which several threads may share. */
export interface BandTask {
  readonly target: SharedPixels
  readonly bandRows: number
  /** How many bands have been taken. */
  readonly taken: Int32Array
  readonly work: BandWork
}

export type BandWork = { readonly drawing: PictureDrawing } | { readonly cover: PictureCover }

export async function workOnBands({ target, bandRows, taken, work }: BandTask): Promise<void> {
  for (;;) {
    const firstRow = Atomics.add(taken, 0, 1) * bandRows
    if (firstRow >= target.height) return
    const lastRow = Math.min(target.height, firstRow + bandRows)
    if ('drawing' in work) await renderBand(work.drawing, firstRow, lastRow, target)
    else coverBand(target, firstRow, lastRow, work.cover)
  }
}
