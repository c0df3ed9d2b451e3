import { useDeferredValue, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { createFileManagerGalleryLayout } from '../../canvascore/layout/createFileManagerGalleryLayout'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import type { OrganizeEntry } from '../../canvascore/organize/organizeEntry'
import { useInnerSize } from '../../shell/kit/useInnerSize'
import { useStore } from '../../shell/store/createStore'
import { fileManagerStore } from '../fileManagerStore'
import { FileManagerCard } from '../items/FileManagerCard'
import { getFileManagerThumbnailSource } from '../items/thumbnailSource'
import { thumbnailPool } from '../thumbnails/ThumbnailPool'
import './FileManagerDataGrid.css'
import { type GalleryRow, placeGalleryRows } from './galleryRows'
import { useMeasuredRatios } from './measuredRatios'
import { findRowOf, GALLERY_INSETS, useGalleryScroll } from './useGalleryScroll'

export interface FileManagerDataGridProps {
  readonly entries: readonly OrganizeEntry[]
  readonly question: string
  /** Pixels between two pictures. */
  readonly gap: number
  onOpen(element: CanvasImageElement): void
}

/** Rows whose pictures are fetched before they come into view. */
const ROWS_AHEAD = 12

/** Pictures in rows of one height each, however many there are: only those near the view are on the page. */
export function FileManagerDataGrid({ entries, question, gap, onOpen }: FileManagerDataGridProps) {
  const scroller = useRef<HTMLDivElement>(null)
  const size = useInnerSize(scroller)
  const mode = useDeferredValue(
    // Columns of different heights, which a space may remember, cannot be drawn in rows.
    useStore(fileManagerStore, ({ preference }) =>
      preference.layoutMode === 'square' ? 'square' : 'equal-height',
    ),
  )
  const layoutSize = useDeferredValue(useStore(fileManagerStore, ({ preference }) => preference.layoutSize))
  const { ratios, reportRatio } = useMeasuredRatios()

  const width = Math.max(0, size.width - 2 * GALLERY_INSETS.side)
  const rows = useMemo(() => {
    if (width === 0) return []
    const layout = createFileManagerGalleryLayout({
      entries,
      maxWidth: width,
      layout: { mode, size: layoutSize },
      aspectRatios: ratios,
      gap,
    })
    return placeGalleryRows(layout.rows, gap)
  }, [entries, width, mode, layoutSize, ratios, gap])

  const { drawn, scrollHeight, layer, showRow } = useGalleryScroll(scroller, rows, size.height, question)
  useReadAhead(drawn)

  // The file that has the keyboard stays on the page: from there the arrow keys lead on.
  const focusedElementId = useStore(fileManagerStore, (state) => state.focusedElementId)
  const focusedRow = useMemo(() => findRowOf(drawn.rows, focusedElementId), [drawn.rows, focusedElementId])
  const pendingFocusId = useStore(fileManagerStore, (state) => state.pendingFocusId)
  useLayoutEffect(() => {
    const row = pendingFocusId && findRowOf(rows, pendingFocusId)
    if (row) showRow(row)
  }, [pendingFocusId, rows, showRow])

  const shownRows = drawn.rows.slice(drawn.first, drawn.behind)
  const cardRows = drawn.isFlying ? [] : shownRows
  if (focusedRow && !cardRows.includes(focusedRow)) cardRows.push(focusedRow)
  const placeAll = (placed: readonly GalleryRow[]) =>
    placed.flatMap((row) => placeCells(row, gap, drawn.base))
  return (
    <div ref={scroller} className="file-gallery" tabIndex={-1}>
      <div className="file-gallery-content" style={{ height: scrollHeight }}>
        <div ref={layer} className="file-gallery-layer">
          {placeAll(cardRows).map(({ entry, ...place }) => (
            <FileManagerCard
              key={entry.item.id}
              entry={entry}
              layoutMode={mode}
              {...place}
              onOpen={onOpen}
              onAspectRatioChange={reportRatio}
            />
          ))}
          {drawn.isFlying &&
            placeAll(shownRows).map(({ entry, ...place }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: whichever file passes next takes the same box.
              <i key={index} className="file-gallery-passing" style={place} />
            ))}
        </div>
      </div>
    </div>
  )
}

function placeCells({ cells, top, height }: GalleryRow, gap: number, base: number) {
  let left = GALLERY_INSETS.side
  return cells.map(({ entry, width }) => {
    const cell = { entry, left, top: GALLERY_INSETS.top + top - base, width, height }
    left += width + gap
    return cell
  })
}

/** Tells the pool which pictures are on screen and which come next, the nearest first. */
function useReadAhead({
  rows,
  first,
  behind,
  direction,
  isFlying,
}: ReturnType<typeof useGalleryScroll>['drawn']) {
  const [owner] = useState({})
  useEffect(() => {
    if (isFlying) return
    const readSources = (wanted: readonly GalleryRow[]) =>
      wanted.flatMap(({ cells, height }) =>
        cells.flatMap(({ entry }) => getFileManagerThumbnailSource(entry.item, height) ?? []),
      )
    const ahead =
      direction > 0
        ? rows.slice(behind, behind + ROWS_AHEAD)
        : rows.slice(Math.max(0, first - ROWS_AHEAD), first).reverse()
    thumbnailPool.setViewport(owner, readSources(rows.slice(first, behind)), readSources(ahead))
  }, [owner, rows, first, behind, direction, isFlying])
  useEffect(() => () => thumbnailPool.clearViewport(owner), [owner])
}
