import type { OrganizeEntry } from '../organize/organizeEntry'
import type { CanvasImageLayout } from '../organize/sortPreference'
import { getFinderGalleryAspectRatio } from './aspectRatio'
import {
  FINDER_GALLERY_ITEM_SIZES,
  getFinderGalleryColumnCount,
  getFinderGalleryItemSize,
  MAX_STRETCH,
} from './createFileManagerGalleryLayout'
import { CANVAS_NODE_GAP, CANVAS_NODE_ROW_GAP } from './nodeMetrics'

export interface TidyLayoutOptions {
  readonly layout: CanvasImageLayout
  readonly maxWidth: number
  /** Width by height measured from thumbnails, by element id. */
  readonly aspectRatios?: ReadonlyMap<string, number>
  readonly minItemWidth?: number
}

/** Takes the box of the entry of this index, with the block's corner at (0, 0). */
export type PlaceEntry = (index: number, x: number, y: number, width: number, height: number) => void

/** Absorbs rounding where a row is exactly full. */
const TOLERANCE = 0.001

/** Lays out a folder or group by itself and answers its height. */
export function arrangeTidyBlock(
  entries: readonly OrganizeEntry[],
  options: TidyLayoutOptions,
  place: PlaceEntry,
): number {
  const { mode } = options.layout
  if (mode === 'square') return arrangeSquares(entries.length, options, place)
  const ratios = entries.map((entry) => getFinderGalleryAspectRatio(entry, options.aspectRatios))
  return (mode === 'masonry' ? arrangeMasonry : arrangeJustifiedRows)(ratios, options, place)
}

function readOptions({ layout, maxWidth: width, minItemWidth = 0 }: TidyLayoutOptions) {
  return {
    width,
    gap: CANVAS_NODE_GAP,
    rowGap: CANVAS_NODE_ROW_GAP,
    minWidth: Math.min(width, minItemWidth),
    baseHeight: FINDER_GALLERY_ITEM_SIZES[layout.size],
    itemWidth: getFinderGalleryItemSize(layout.size, minItemWidth, width),
  }
}

function arrangeSquares(count: number, options: TidyLayoutOptions, place: PlaceEntry): number {
  const { width, gap, rowGap, itemWidth: size } = readOptions(options)
  const columnCount = getFinderGalleryColumnCount(width, size, gap, Math.ceil(Math.sqrt(count)))
  for (let index = 0; index < count; index++) {
    const row = Math.floor(index / columnCount)
    place(index, (index % columnCount) * (size + gap), row * (size + rowGap), size, size)
  }
  return Math.ceil(count / columnCount) * (size + rowGap) - rowGap
}

/** Each picture goes below the shortest column. */
function arrangeMasonry(ratios: readonly number[], options: TidyLayoutOptions, place: PlaceEntry): number {
  const { width: maxWidth, gap, rowGap, itemWidth: width } = readOptions(options)
  const columnCount = getFinderGalleryColumnCount(maxWidth, width, gap, Math.ceil(Math.sqrt(ratios.length)))
  /** Where each column goes on. */
  const ends = new Array<number>(Math.min(columnCount, ratios.length)).fill(0)
  ratios.forEach((ratio, index) => {
    const y = Math.min(...ends)
    const column = ends.indexOf(y)
    const height = width / ratio
    place(index, column * (width + gap), y, width, height)
    ends[column] = y + height + rowGap
  })
  return Math.max(...ends) - rowGap
}

/**
 * Rows of one height each, which grow to fill the width; the last is left as it is. A row with a narrow picture is as
 * high as that one needs.
 */
function arrangeJustifiedRows(
  ratios: readonly number[],
  options: TidyLayoutOptions,
  place: PlaceEntry,
): number {
  const { width: maxWidth, gap, rowGap, minWidth, baseHeight, itemWidth } = readOptions(options)
  const columnCount = getFinderGalleryColumnCount(maxWidth, itemWidth, gap, ratios.length)
  const fitHeight = (sum: number, count: number) =>
    Math.max(1, (maxWidth - (count - 1) * gap) / Math.max(0.16, sum))
  /** The row being filled: its first picture, its ratios' sum, and where its narrowest picture is wide enough. */
  let [start, sum, minHeight] = [0, 0, 0]
  let y = 0

  const closeRow = (end: number) => {
    const most = end < ratios.length ? MAX_STRETCH * baseHeight : baseHeight
    const height = Math.max(1, minHeight, Math.min(most, fitHeight(sum, end - start)))
    let x = 0
    for (let index = start; index < end; index++) {
      const width = (ratios[index] ?? 1) * height
      place(index, x, y, width, height)
      x += width + gap
    }
    y += height + rowGap
    ;[start, sum, minHeight] = [end, 0, 0]
  }

  ratios.forEach((ratio, index) => {
    const count = index - start
    const height = Math.max(minHeight, minWidth / ratio)
    const isTooNarrow = height > fitHeight(sum + ratio, count + 1) + TOLERANCE
    const naturalWidth = (sum + ratio) * Math.max(baseHeight, height) + count * gap
    const isFull = count >= columnCount && naturalWidth > maxWidth + TOLERANCE
    if (count > 0 && (isTooNarrow || isFull)) closeRow(index)
    sum += ratio
    minHeight = Math.max(minHeight, minWidth / ratio)
  })
  closeRow(ratios.length)
  return y - rowGap
}
