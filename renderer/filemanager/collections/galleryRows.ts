import type { FileManagerGalleryCell } from '../../canvascore/layout/createFileManagerGalleryLayout'

/** A row of the gallery with its place below the first one. */
export interface GalleryRow {
  readonly top: number
  readonly height: number
  readonly cells: readonly FileManagerGalleryCell[]
}

export function placeGalleryRows(
  rows: readonly (readonly FileManagerGalleryCell[])[],
  gap: number,
): readonly GalleryRow[] {
  let top = 0
  return rows.map((cells) => {
    const row = { top, height: Math.max(1, cells[0]?.height ?? 0), cells }
    top += row.height + gap
    return row
  })
}

/** The last row that begins at or above a place; 0 for a place above them all. */
export function getRowIndexAtOffset(rows: readonly { readonly top: number }[], offset: number): number {
  let low = 0
  let high = rows.length - 1
  while (low < high) {
    const middle = Math.ceil((low + high) / 2)
    if ((rows[middle]?.top ?? 0) <= offset) low = middle
    else high = middle - 1
  }
  return low
}
