import type { OrganizeEntry } from '../organize/organizeEntry'
import type {
  CanvasImageLayout,
  CanvasImageLayoutMode,
  CanvasImageLayoutSize,
} from '../organize/sortPreference'
import { getFinderGalleryAspectRatio } from './aspectRatio'

/** Target width of a tile or column, and height of a row that is not stretched. */
export const FINDER_GALLERY_ITEM_SIZES: Readonly<Record<CanvasImageLayoutSize, number>> = {
  small: 160,
  medium: 260,
  large: 360,
}

/** Tiles carry no position: a gap lies between neighbours, and an entry's extra height below its tile or row. */
export interface FileManagerGalleryTile {
  readonly entry: OrganizeEntry
  readonly width: number
  readonly height: number
}

export interface FileManagerGalleryLayout {
  readonly mode: CanvasImageLayoutMode
  readonly width: number
  readonly height: number
  /** Top to bottom, each from left to right; empty in masonry. */
  readonly rows: readonly (readonly FileManagerGalleryTile[])[]
  /** Left to right, each from top to bottom; masonry only. */
  readonly columns: readonly (readonly FileManagerGalleryTile[])[]
}

export interface FileManagerGalleryParams {
  readonly entries: readonly OrganizeEntry[]
  readonly maxWidth: number
  readonly layout: CanvasImageLayout
  /** Width by height measured from thumbnails, by element id. */
  readonly aspectRatios?: ReadonlyMap<string, number>
  readonly minItemWidth?: number
  readonly gap?: number
  /** Room below a tile, say for a caption. */
  readonly itemExtraHeight?: number | ((entry: OrganizeEntry) => number)
}

/** What the three modes share: the width to fill, its columns, and how to read an entry. */
interface Frame {
  readonly entries: readonly OrganizeEntry[]
  readonly width: number
  readonly gap: number
  readonly columnCount: number
  readonly columnWidth: number
  readonly baseHeight: number
  /** Width by height of each entry. */
  readonly ratios: readonly number[]
  readonly extraHeightOf: (entry: OrganizeEntry) => number
}

type Arrangement = Omit<FileManagerGalleryLayout, 'mode'>

/** A row is stretched to fill the width, but not beyond this multiple of its base height. */
export const MAX_STRETCH = 2.25
/** Of the width. Where more stays empty beside slim pictures, a row takes further ones. */
const MOST_EMPTY = 0.25
/** Narrowest tile that a row is filled up to. */
const MIN_TILE_WIDTH = 160
/** Of heights that were computed in different ways. */
const TOLERANCE = 0.001

export function createFileManagerGalleryLayout(params: FileManagerGalleryParams): FileManagerGalleryLayout {
  const { mode } = params.layout
  if (params.entries.length === 0) return { mode, width: 0, height: 0, rows: [], columns: [] }
  const frame = createFrame(params)
  if (mode === 'masonry') return { mode, ...arrangeMasonry(frame) }
  return { mode, ...(mode === 'square' ? arrangeSquares(frame) : arrangeJustifiedRows(frame)) }
}

export function getFinderGalleryItemSize(
  size: CanvasImageLayoutSize,
  minItemWidth: number,
  maxWidth: number,
): number {
  const target = Math.max(FINDER_GALLERY_ITEM_SIZES[size], minItemWidth)
  return Number.isFinite(maxWidth) ? Math.min(target, maxWidth) : target
}

/** How many columns of the target width fit, with gaps between them. */
export function getFinderGalleryColumnCount(
  maxWidth: number,
  targetWidth: number,
  gap: number,
  fallback: number,
): number {
  return Math.max(
    1,
    Number.isFinite(maxWidth) ? Math.floor((maxWidth + gap) / (targetWidth + gap)) : fallback,
  )
}

function createFrame(params: FileManagerGalleryParams): Frame {
  const { entries, maxWidth, layout, aspectRatios, minItemWidth = 0, itemExtraHeight = 0 } = params
  const gap = Math.max(0, params.gap ?? 16)
  const width =
    Number.isFinite(maxWidth) && maxWidth > 0
      ? maxWidth
      : getFinderGalleryItemSize(layout.size, minItemWidth, Number.POSITIVE_INFINITY)
  const targetWidth = getFinderGalleryItemSize(layout.size, minItemWidth, width)
  const columnCount = getFinderGalleryColumnCount(width, targetWidth, gap, entries.length)
  return {
    entries,
    width,
    gap,
    columnCount,
    columnWidth: Math.max(1, (width - (columnCount - 1) * gap) / columnCount),
    baseHeight: FINDER_GALLERY_ITEM_SIZES[layout.size],
    ratios: entries.map((entry) => getFinderGalleryAspectRatio(entry, aspectRatios)),
    extraHeightOf: (entry) => {
      const height = typeof itemExtraHeight === 'number' ? itemExtraHeight : itemExtraHeight(entry)
      return Number.isFinite(height) ? Math.max(0, height) : 0
    },
  }
}

/** Each entry goes below the shortest column. */
function arrangeMasonry(frame: Frame): Arrangement {
  const { entries, gap, columnCount, columnWidth, ratios, extraHeightOf } = frame
  const columns = Array.from({ length: columnCount }, (): FileManagerGalleryTile[] => [])
  const heights = columns.map(() => 0)
  entries.forEach((entry, index) => {
    const shortest = heights.indexOf(Math.min(...heights))
    const height = columnWidth / (ratios[index] ?? 1)
    columns[shortest]?.push({ entry, width: columnWidth, height })
    heights[shortest] = (heights[shortest] ?? 0) + height + extraHeightOf(entry) + gap
  })
  return {
    width: columnCount * columnWidth + (columnCount - 1) * gap,
    height: Math.max(0, Math.max(...heights) - gap),
    rows: [],
    columns,
  }
}

function arrangeSquares(frame: Frame): Arrangement {
  const { entries, columnCount, columnWidth } = frame
  const rows: FileManagerGalleryTile[][] = []
  for (let start = 0; start < entries.length; start += columnCount) {
    rows.push(
      entries
        .slice(start, start + columnCount)
        .map((entry) => ({ entry, width: columnWidth, height: columnWidth })),
    )
  }
  return stackRows(frame, rows)
}

/** Rows of one height each, filled to the width. The last row is never stretched. */
function arrangeJustifiedRows(frame: Frame): Arrangement {
  const { entries, width, gap, columnCount, columnWidth, baseHeight, ratios } = frame
  const minWidth = Math.min(MIN_TILE_WIDTH, columnWidth)
  const rows: FileManagerGalleryTile[][] = []
  /** The row being filled: its first entry, its ratios' sum, and where its narrowest tile is just wide enough. */
  let [start, ratioSum, minHeight] = [0, 0, 0]
  const fitHeight = (sum: number, count: number) => (width - (count - 1) * gap) / Math.max(0.16, sum)
  const closeRow = (end: number, height: number) => {
    rows.push(
      entries
        .slice(start, end)
        .map((entry, index) => ({ entry, width: (ratios[start + index] ?? 1) * height, height })),
    )
    start = end
    ratioSum = 0
    minHeight = 0
  }

  ratios.forEach((ratio, index) => {
    const count = index - start
    const nextHeight = fitHeight(ratioSum + ratio, count + 1)
    const isTooNarrow = Math.max(minHeight, minWidth / ratio) > nextHeight + TOLERANCE
    const isFull = count >= columnCount || (count > 0 && isTooNarrow)
    const mostFilled = MAX_STRETCH * baseHeight * ratioSum + (count - 1) * gap
    const takesMore = width - mostFilled >= MOST_EMPTY * width && nextHeight >= baseHeight
    if (isFull && !takesMore) {
      closeRow(index, Math.min(MAX_STRETCH * baseHeight, Math.max(1, fitHeight(ratioSum, count))))
    }
    ratioSum += ratio
    minHeight = Math.max(minHeight, minWidth / ratio)
  })
  const lastFit = fitHeight(ratioSum, entries.length - start)
  // It has taken more than its slim pictures leave room for.
  const isCrowded = minHeight > lastFit + TOLERANCE
  const lastHeight = isCrowded
    ? Math.min(MAX_STRETCH * baseHeight, lastFit)
    : Math.max(minHeight, Math.min(baseHeight, lastFit))
  closeRow(entries.length, Math.max(1, lastHeight))
  return stackRows(frame, rows)
}

function stackRows({ width, gap, extraHeightOf }: Frame, rows: FileManagerGalleryTile[][]): Arrangement {
  let height = (rows.length - 1) * gap
  for (const row of rows) {
    height += (row[0]?.height ?? 0) + row.reduce((most, { entry }) => Math.max(most, extraHeightOf(entry)), 0)
  }
  return { width, height, rows, columns: [] }
}
