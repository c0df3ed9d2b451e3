import { getAssetEntry, type OrganizeEntry } from '../organize/organizeEntry'
import type { CanvasImageLayout } from '../organize/sortPreference'
import { getFinderGalleryAspectRatio } from './aspectRatio'
import type { Box } from './bounds'
import {
  FINDER_GALLERY_ITEM_SIZES,
  getFinderGalleryColumnCount,
  getFinderGalleryItemSize,
} from './createFileManagerGalleryLayout'
import { CANVAS_NODE_LABEL_SPACE } from './nodeMetrics'

export interface TidyLayoutOptions {
  readonly layout: CanvasImageLayout
  /** Nothing for a board without bounds. */
  readonly maxWidth?: number
  /** Width by height measured from thumbnails, by element id. */
  readonly aspectRatios?: ReadonlyMap<string, number>
  readonly minItemWidth?: number
  /** Between neighbours; their names take further room below them. */
  readonly nodeGap: number
}

/** A folder or group by itself: a box for each entry in turn, with the block's corner at (0, 0). */
export interface TidyBlock {
  readonly boxes: readonly Box[]
  readonly height: number
}

/** Absorbs rounding where a row is exactly full. */
const TOLERANCE = 0.001

export function arrangeTidyBlock(entries: readonly OrganizeEntry[], options: TidyLayoutOptions): TidyBlock {
  const { mode } = options.layout
  if (mode === 'square') return arrangeSquares(entries.length, options)
  const ratios = entries.map(({ item }) =>
    getFinderGalleryAspectRatio(getAssetEntry(item), options.aspectRatios),
  )
  return mode === 'masonry' ? arrangeMasonry(ratios, options) : arrangeJustifiedRows(ratios, options)
}

function readOptions({ layout, maxWidth = 0, minItemWidth = 0, nodeGap }: TidyLayoutOptions) {
  const width = maxWidth > 0 ? maxWidth : Number.POSITIVE_INFINITY
  return {
    width,
    gap: nodeGap,
    rowGap: nodeGap + CANVAS_NODE_LABEL_SPACE,
    minWidth: Math.min(width, minItemWidth),
    baseHeight: FINDER_GALLERY_ITEM_SIZES[layout.size],
    itemWidth: getFinderGalleryItemSize(layout.size, minItemWidth, width),
  }
}

function arrangeSquares(count: number, options: TidyLayoutOptions): TidyBlock {
  const { width, gap, rowGap, itemWidth: size } = readOptions(options)
  const columnCount = getFinderGalleryColumnCount(width, size, gap, Math.ceil(Math.sqrt(count)))
  const boxes = Array.from({ length: count }, (_, index) => ({
    x: (index % columnCount) * (size + gap),
    y: Math.floor(index / columnCount) * (size + rowGap),
    width: size,
    height: size,
  }))
  return { boxes, height: Math.ceil(count / columnCount) * (size + rowGap) - rowGap }
}

/** Each picture goes below the shortest column. */
function arrangeMasonry(ratios: readonly number[], options: TidyLayoutOptions): TidyBlock {
  const { width: maxWidth, gap, rowGap, itemWidth: width } = readOptions(options)
  const columnCount = getFinderGalleryColumnCount(maxWidth, width, gap, Math.ceil(Math.sqrt(ratios.length)))
  /** Where each column goes on. */
  const ends = new Array<number>(Math.min(columnCount, ratios.length)).fill(0)
  const boxes = ratios.map((ratio) => {
    let [column, y] = [0, Number.POSITIVE_INFINITY]
    for (const [index, end] of ends.entries()) if (end < y) [column, y] = [index, end]
    const height = width / ratio
    ends[column] = y + height + rowGap
    return { x: column * (width + gap), y, width, height }
  })
  return { boxes, height: Math.max(...ends) - rowGap }
}

/**
 * Rows of one height each, filled to the width; the last is left as it is. A row is no higher than its size asks,
 * unless its narrowest picture would be too narrow.
 */
function arrangeJustifiedRows(ratios: readonly number[], options: TidyLayoutOptions): TidyBlock {
  const { width: maxWidth, gap, rowGap, minWidth, baseHeight, itemWidth } = readOptions(options)
  const columnCount = getFinderGalleryColumnCount(maxWidth, itemWidth, gap, ratios.length)
  const fitHeight = (sum: number, count: number) =>
    Math.max(1, (maxWidth - (count - 1) * gap) / Math.max(0.16, sum))
  const boxes: Box[] = []
  /** The row being filled: its ratios, their sum, and the height at which its narrowest picture is wide enough. */
  let [row, sum, minHeight]: [number[], number, number] = [[], 0, 0]
  let y = 0

  const closeRow = () => {
    const height = Math.max(1, minHeight, Math.min(baseHeight, fitHeight(sum, row.length)))
    const isLast = boxes.length + row.length === ratios.length
    const space = maxWidth - sum * height - (row.length - 1) * gap
    const growth = isLast || space === Number.POSITIVE_INFINITY ? 0 : Math.max(0, space) / row.length
    let x = 0
    for (const ratio of row) {
      const width = ratio * height + growth
      boxes.push({ x, y, width, height })
      x += width + gap
    }
    y += height + rowGap
    ;[row, sum, minHeight] = [[], 0, 0]
  }

  for (const ratio of ratios) {
    const height = Math.max(minHeight, minWidth / ratio)
    const isTooNarrow = height > fitHeight(sum + ratio, row.length + 1) + TOLERANCE
    const isFull =
      row.length >= columnCount &&
      (sum + ratio) * Math.max(baseHeight, height) + row.length * gap > maxWidth + TOLERANCE
    if (row.length > 0 && (isTooNarrow || isFull)) closeRow()
    row.push(ratio)
    sum += ratio
    minHeight = Math.max(minHeight, minWidth / ratio)
    const naturalWidth = sum * Math.max(baseHeight, minHeight) + (row.length - 1) * gap
    if (row.length >= columnCount && naturalWidth >= maxWidth) closeRow()
  }
  if (row.length > 0) closeRow()
  return { boxes, height: y - rowGap }
}
