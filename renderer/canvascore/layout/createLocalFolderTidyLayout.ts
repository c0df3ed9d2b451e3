import type { Box } from './bounds'
import { compareReadingOrder, type PlacedItem } from './compareReadingOrder'
import { CANVAS_NODE_GAP, CANVAS_NODE_ROW_GAP } from './nodeMetrics'

const MAX_FOLDER_COLUMNS = 16

/** Arranges some elements as a compact grid where they stand, each in its own size, and answers their places. */
export function createLocalFolderTidyLayout(items: readonly PlacedItem[]): Map<string, Box> {
  const columnCount = Math.min(MAX_FOLDER_COLUMNS, Math.ceil(Math.sqrt(1.6 * items.length)))
  const left = items.reduce((least, { x }) => Math.min(least, x), Number.POSITIVE_INFINITY)
  const places = new Map<string, Box>()
  const sorted = items.toSorted(compareReadingOrder)
  let y = sorted[0]?.y ?? 0
  for (let start = 0; start < sorted.length; start += columnCount) {
    let [x, rowHeight] = [left, 0]
    for (const { id, width, height } of sorted.slice(start, start + columnCount)) {
      places.set(id, { x, y, width, height })
      x += width + CANVAS_NODE_GAP
      rowHeight = Math.max(rowHeight, height)
    }
    y += rowHeight + CANVAS_NODE_ROW_GAP
  }
  return places
}
