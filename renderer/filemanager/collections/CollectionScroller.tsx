import { useDeferredValue, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getAssetKindSource, isVideoFile } from '../../canvascore/organize/fileKinds'
import type { OrganizeEntry } from '../../canvascore/organize/organizeEntry'
import { joinClasses } from '../../shell/kit/joinClasses'
import { useInnerSize } from '../../shell/kit/useInnerSize'
import { useStore } from '../../shell/store/createStore'
import { unfoldGroupOf } from '../entries/foldedGroups'
import type { FileManagerGroup } from '../entries/groupFileManagerEntries'
import { fileManagerStore } from '../fileManagerStore'
import { FileManagerCard } from '../items/FileManagerCard'
import { FileManagerListRow } from '../items/FileManagerListRow'
import { getFileManagerThumbnailSource, isStamp } from '../items/thumbnailSource'
import { thumbnailPool } from '../thumbnails/ThumbnailPool'
import './CollectionScroller.css'
import {
  type CollectionFrame,
  type CollectionRow,
  type CollectionTile,
  findRowOf,
  placeFiles,
  placeGroups,
} from './collectionRows'
import { FileManagerGroupHeading } from './FileManagerGroupHeading'
import { FileManagerListHeading } from './FileManagerListHeading'
import { useMeasuredRatios } from './measuredRatios'
import { COLLECTION_INSETS, useCollectionScroll } from './useCollectionScroll'

export interface CollectionScrollerProps {
  readonly entries: readonly OrganizeEntry[]
  /** The `entries` in their groups; `null` while they are not grouped. */
  readonly groups: readonly FileManagerGroup[] | null
  readonly question: string
  /** Pixels between two pictures. */
  readonly gap: number
  onOpen(element: CanvasImageElement): void
}

/** Pictures that are fetched before they come into view. */
const PICTURES_AHEAD = 80

/** A space's files, however many there are and however they are arranged: only those near the view are on the page. */
export function CollectionScroller({ entries, groups, question, gap, onOpen }: CollectionScrollerProps) {
  const scroller = useRef<HTMLDivElement>(null)
  const size = useInnerSize(scroller)
  const isList = useStore(fileManagerStore, ({ viewMode }) => viewMode === 'list')
  const mode = useDeferredValue(useStore(fileManagerStore, ({ preference }) => preference.layoutMode))
  const layoutSize = useDeferredValue(useStore(fileManagerStore, ({ preference }) => preference.layoutSize))
  const foldedGroupIds = useStore(fileManagerStore, (state) => state.foldedGroupIds)
  const { ratios, reportRatio } = useMeasuredRatios()

  const width = Math.max(0, size.width - 2 * COLLECTION_INSETS.side)
  const frame = useMemo(
    (): CollectionFrame => ({ width, gap, ratios, layout: isList ? null : { mode, size: layoutSize } }),
    [width, gap, ratios, isList, mode, layoutSize],
  )
  const rows = useMemo(() => {
    if (frame.width === 0) return []
    return groups ? placeGroups(groups, foldedGroupIds, frame) : placeFiles(entries, frame)
  }, [entries, groups, foldedGroupIds, frame])

  const { drawn, scrollHeight, layer, showPlace } = useCollectionScroll(scroller, rows, size.height, question)
  useReadAhead(drawn, isList)

  // The file that has the keyboard stays on the page: from there the arrow keys lead on.
  const focusedElementId = useStore(fileManagerStore, (state) => state.focusedElementId)
  const focusedRow = useMemo(() => findRowOf(drawn.rows, focusedElementId), [drawn.rows, focusedElementId])
  const pendingFocusId = useStore(fileManagerStore, (state) => state.pendingFocusId)
  useLayoutEffect(() => {
    if (!pendingFocusId) return
    const row = findRowOf(rows, pendingFocusId)
    const tile = row?.tiles.find(({ entry }) => entry.item.id === pendingFocusId)
    if (row && tile) showPlace({ top: row.top + (tile.top ?? 0), height: tile.height })
    else if (groups) unfoldGroupOf(groups, pendingFocusId)
  }, [pendingFocusId, rows, groups, showPlace])

  const shownRows = drawn.rows.slice(drawn.first, drawn.behind)
  if (focusedRow && !shownRows.includes(focusedRow)) shownRows.push(focusedRow)

  const drawTile = (tile: CollectionTile, left: number, top: number) => {
    const { entry, width, height } = tile
    const key = entry.item.id
    if (isList) {
      return <FileManagerListRow key={key} entry={entry} layoutMode={mode} top={top} onOpen={onOpen} />
    }
    return (
      <FileManagerCard
        key={key}
        entry={entry}
        layoutMode={mode}
        {...{ left, top, width, height }}
        onOpen={onOpen}
        onAspectRatioChange={reportRatio}
      />
    )
  }
  const drawRow = (row: CollectionRow, rowIndex: number) => {
    const rowTop = COLLECTION_INSETS.top + row.top - drawn.base
    const { heading } = row
    if (heading) return <FileManagerGroupHeading key={heading.group.id} heading={heading} top={rowTop} />
    let beside = 0
    return row.tiles.map((tile, index) => {
      const left = COLLECTION_INSETS.side + (tile.left ?? beside)
      const top = rowTop + (tile.top ?? 0)
      beside += tile.width + gap
      if (!drawn.isFlying || row === focusedRow) return drawTile(tile, left, top)
      const place = { left, top, width: tile.width, height: tile.height }
      // biome-ignore lint/suspicious/noArrayIndexKey: whichever file passes next takes the same box.
      return <i key={`${rowIndex}:${index}`} className="file-gallery-passing" style={place} />
    })
  }
  return (
    <>
      {isList && <FileManagerListHeading />}
      <div
        ref={scroller}
        className={joinClasses('file-gallery', isList && 'file-gallery-list')}
        tabIndex={-1}
      >
        <div className="file-gallery-content" style={{ height: scrollHeight }}>
          <div ref={layer} className="file-gallery-layer" role={isList ? 'list' : undefined}>
            {shownRows.flatMap(drawRow)}
          </div>
        </div>
      </div>
    </>
  )
}

/** Tells the pool which pictures are on screen and which come next, the nearest first. */
function useReadAhead(
  { rows, first, behind, direction, isFlying }: ReturnType<typeof useCollectionScroll>['drawn'],
  isList: boolean,
) {
  const [owner] = useState({})
  useEffect(() => {
    if (isFlying) return
    const readSources = (wanted: readonly CollectionRow[]) =>
      wanted.flatMap(({ tiles }) =>
        tiles.flatMap(({ entry: { item }, height }) => {
          // Videos are no pictures, and would be fetched whole.
          if (isVideoFile(getAssetKindSource(item))) return []
          const source = getFileManagerThumbnailSource(item, isList ? undefined : height, isList)
          return source && !isStamp(source) ? source : []
        }),
      )
    const ahead: CollectionRow[] = []
    let count = 0
    for (let index = direction > 0 ? behind : first - 1; count < PICTURES_AHEAD; index += direction) {
      const row = rows[index]
      if (!row) break
      ahead.push(row)
      count += row.tiles.length
    }
    thumbnailPool.setViewport(owner, readSources(rows.slice(first, behind)), readSources(ahead))
  }, [owner, rows, first, behind, direction, isFlying, isList])
  useEffect(() => () => thumbnailPool.clearViewport(owner), [owner])
}
