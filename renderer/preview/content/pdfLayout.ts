import type { ImageSize } from '../../canvascore/media/pictureCaches'
import type { View } from '../view/zoomAndPan'

const MARGIN = 24
const GAP = 16
/** Wide enough to read in. */
const READING_WIDTH = 860

/** Pages below each other, all in places of one size. Lengths are pixels at zoom 1, from the first page's top. */
export interface PdfLayout {
  readonly stage: ImageSize
  readonly pageCount: number
  readonly width: number
  readonly height: number
  /** From one page's top to the next one's. */
  readonly slot: number
  readonly total: number
}

/** A page is as wide as reading needs, or as high as the stage where that is larger, as with slides. */
export function getPdfLayout(stage: ImageSize, ratio: number, pageCount: number): PdfLayout {
  const room = Math.max(1, stage.width - 2 * MARGIN)
  const width = Math.min(room, Math.max(READING_WIDTH, stage.height * ratio))
  const height = width / ratio
  return { stage, pageCount, width, height, slot: height + GAP, total: pageCount * (height + GAP) - GAP }
}

/** Where the stage's middle is in the document when it begins. */
export function getStartPosition({ stage, total }: PdfLayout): number {
  return Math.min(total, stage.height) / 2
}

/** Keeps the pages from being scrolled out of view. */
export function limitPosition(position: number, { stage, total }: PdfLayout, { zoom, pan }: View): number {
  const half = stage.height / 2 / zoom
  const limits = [half, total - half].map((limit) => limit + pan.y / zoom)
  return Math.min(Math.max(...limits), Math.max(Math.min(...limits), position))
}

/** The pages in view, with one more on each side. */
export function getPagesInView(position: number, layout: PdfLayout, { zoom, pan }: View): [number, number] {
  const middle = position - pan.y / zoom
  const half = layout.stage.height / 2 / zoom
  const find = (y: number) => Math.min(layout.pageCount - 1, Math.max(0, Math.floor(y / layout.slot)))
  return [find(middle - half - layout.slot), find(middle + half + layout.slot)]
}
