import {
  createFileManagerGalleryLayout,
  type FileManagerGalleryTile,
} from '../../canvascore/layout/createFileManagerGalleryLayout'
import type { OrganizeEntry } from '../../canvascore/organize/organizeEntry'
import type { CanvasImageLayout } from '../../canvascore/organize/sortPreference'
import type { FileManagerGroup } from '../entries/groupFileManagerEntries'

/** A file in its row. Without a place of its own it stands beside the one before it. */
export interface CollectionTile extends FileManagerGalleryTile {
  readonly left?: number
  /** Below the top of its row. */
  readonly top?: number
}

/** What is drawn together: a heading, a row of files, or a band that cuts across columns. */
export interface CollectionRow {
  /** Below the top of the whole collection. */
  readonly top: number
  readonly height: number
  /** How far down this row and all above it reach: a tall picture may hang below the tops of the next bands. */
  readonly reach: number
  readonly tiles: readonly CollectionTile[]
  readonly heading?: GroupHeading
}

export interface GroupHeading {
  readonly group: FileManagerGroup
  readonly isFolded: boolean
  /** There is something to fold away. */
  readonly hasMoreRows: boolean
}

export interface CollectionFrame {
  readonly width: number
  /** Pixels between two pictures. */
  readonly gap: number
  /** `null` for a list. */
  readonly layout: CanvasImageLayout | null
  /** Shapes of pictures that only their thumbnails tell, by element. */
  readonly ratios: ReadonlyMap<string, number>
}

export const LIST_ROW_HEIGHT = 68
const GROUP_HEADING_HEIGHT = 44
const GROUP_DISTANCE = 20

type Rows = readonly CollectionRow[]

const placedRows = new WeakMap<readonly OrganizeEntry[], { readonly frame: CollectionFrame; rows: Rows }>()

/** The rows of some files. The same files in the same frame have the same rows, so a group is laid out once. */
export function placeFiles(entries: readonly OrganizeEntry[], frame: CollectionFrame): Rows {
  const placed = placedRows.get(entries)
  if (placed?.frame === frame) return placed.rows
  const rows = frame.layout ? placePictures(entries, frame, frame.layout) : placeLines(entries, frame)
  placedRows.set(entries, { frame, rows })
  return rows
}

/** Each group below its heading. Of a folded one, the first row is left. */
export function placeGroups(
  groups: readonly FileManagerGroup[],
  foldedGroupIds: ReadonlySet<string>,
  frame: CollectionFrame,
): Rows {
  const rows: CollectionRow[] = []
  let top = 0
  for (const group of groups) {
    const files = placeFiles(group.entries, frame)
    const isFolded = foldedGroupIds.has(group.id)
    const start = top + GROUP_HEADING_HEIGHT
    const heading = { group, isFolded, hasMoreRows: files.length > 1 }
    rows.push({ top, height: GROUP_HEADING_HEIGHT, reach: start, tiles: [], heading })
    for (const row of isFolded ? files.slice(0, 1) : files) {
      rows.push({ ...row, top: start + row.top, reach: start + row.reach })
    }
    top = (rows.at(-1)?.reach ?? start) + GROUP_DISTANCE
  }
  return rows
}

function placeLines(entries: readonly OrganizeEntry[], { width }: CollectionFrame): Rows {
  const height = LIST_ROW_HEIGHT
  return entries.map((entry, index) => {
    const top = index * height
    return { top, height, reach: top + height, tiles: [{ entry, width, height }] }
  })
}

function placePictures(
  entries: readonly OrganizeEntry[],
  { width, gap, ratios }: CollectionFrame,
  layout: CanvasImageLayout,
): Rows {
  const arranged = createFileManagerGalleryLayout({
    entries,
    maxWidth: width,
    layout,
    aspectRatios: ratios,
    gap,
  })
  if (layout.mode === 'masonry') return cutIntoBands(arranged.columns, gap)
  let top = 0
  return arranged.rows.map((tiles) => {
    const height = Math.max(1, tiles[0]?.height ?? 0)
    const row = { top, height, reach: top + height, tiles }
    top += height + gap
    return row
  })
}

/** Takes the files from all columns by their tops, as many to a band as there are columns. */
function cutIntoBands(columns: readonly (readonly FileManagerGalleryTile[])[], gap: number): Rows {
  const bands: CollectionRow[] = []
  const taken = columns.map(() => 0)
  const tops = columns.map(() => 0)
  let left = columns.reduce((count, { length }) => count + length, 0)
  let reach = 0
  while (left > 0) {
    const tiles: CollectionTile[] = []
    let start = 0
    while (left > 0 && tiles.length < columns.length) {
      const column = findNextColumn(columns, taken, tops)
      const tile = columns[column]?.[taken[column] ?? 0]
      if (!tile) break
      const top = tops[column] ?? 0
      if (tiles.length === 0) start = top
      tiles.push({ ...tile, left: column * (tile.width + gap), top: top - start })
      reach = Math.max(reach, top + tile.height)
      taken[column] = (taken[column] ?? 0) + 1
      tops[column] = top + tile.height + gap
      left -= 1
    }
    const height = tiles.reduce((most, tile) => Math.max(most, (tile.top ?? 0) + tile.height), 1)
    bands.push({ top: start, height, reach, tiles })
  }
  return bands
}

/** The column whose next file lies highest. */
function findNextColumn(
  columns: readonly (readonly FileManagerGalleryTile[])[],
  taken: readonly number[],
  tops: readonly number[],
): number {
  let next = -1
  for (let column = 0; column < columns.length; column += 1) {
    const isEmpty = (taken[column] ?? 0) >= (columns[column]?.length ?? 0)
    if (!isEmpty && (next < 0 || (tops[column] ?? 0) < (tops[next] ?? 0))) next = column
  }
  return next
}

/** The last row that begins at or above a place; 0 for a place above them all. */
export function findRowAt(rows: readonly { readonly top: number }[], offset: number): number {
  return countWhile(rows, ({ top }) => top <= offset, 1) - 1
}

/** The first row of which something lies below a place. */
export function findRowReaching(rows: Rows, offset: number): number {
  return Math.min(
    countWhile(rows, ({ reach }) => reach < offset),
    Math.max(0, rows.length - 1),
  )
}

/** How many rows, from the first on, have what all rows before them have too. */
function countWhile<Row>(rows: readonly Row[], holds: (row: Row) => boolean, least = 0): number {
  let [low, high] = [0, rows.length]
  while (low < high) {
    const middle = (low + high) >>> 1
    if (holds(rows[middle] as Row)) low = middle + 1
    else high = middle
  }
  return Math.max(least, low)
}

export function findRowOf(rows: Rows, elementId: string | null): CollectionRow | undefined {
  return elementId
    ? rows.find(({ tiles }) => tiles.some(({ entry }) => entry.item.id === elementId))
    : undefined
}
