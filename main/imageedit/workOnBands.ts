import type { SharedPixels } from './PictureEdit'
import { type Conversion, prepareConversion } from './prepareConversion'
import { type PictureCover, prepareCover } from './prepareCover'
import { type PictureDrawing, prepareDrawing } from './prepareDrawing'

/** Work on a picture's rows, which several threads may share. */
export interface BandTask {
  readonly target: SharedPixels
  readonly bandRows: number
  /** How many bands have been taken. */
  readonly taken: Int32Array
  readonly work: BandWork
}

export type BandWork =
  | { readonly conversion: Conversion }
  | { readonly drawing: PictureDrawing }
  | { readonly cover: PictureCover }

export function workOnBands({ target, bandRows, taken, work }: BandTask): void {
  const workOn = prepare(target, work)
  for (;;) {
    const firstRow = Atomics.add(taken, 0, 1) * bandRows
    if (firstRow >= target.height) return
    workOn(firstRow, Math.min(target.height, firstRow + bandRows))
  }
}

function prepare(target: SharedPixels, work: BandWork): (firstRow: number, lastRow: number) => void {
  if ('conversion' in work) return prepareConversion(target, work.conversion)
  return 'drawing' in work ? prepareDrawing(work.drawing, target) : prepareCover(target, work.cover)
}
