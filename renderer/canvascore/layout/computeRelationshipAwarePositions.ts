import type { CanvasEdge } from '../model/canvasEdge'
import type { CanvasElement } from '../model/canvasElement'
import { type OrganizeEntry, UNGROUPED_FOLDER_PATH } from '../organize/organizeEntry'
import { arrangeRelated } from './arrangeRelated'
import type { Box } from './bounds'
import type { PlacedItem } from './compareReadingOrder'
import { computeTidyPositions, getFolderBlockGap, groupEntries } from './computeTidyPositions'
import {
  FOLDER_FRAME_BOTTOM_SPACE,
  FOLDER_FRAME_HORIZONTAL_PADDING,
  FOLDER_FRAME_TOP_SPACE,
} from './nodeMetrics'

const RELATIONSHIP_LAYOUT_GROUP = '__briskloom_relationship_layout__'

/**
 * As `computeTidyPositions`. When confirmed relations join some images, those stand together above all others, in
 * columns that follow the relations.
 */
export function computeRelationshipAwarePositions(
  elements: readonly CanvasElement[],
  entries: readonly OrganizeEntry[],
  edges: readonly CanvasEdge[],
  options: Parameters<typeof computeTidyPositions>[2],
): Map<string, Box> {
  const places = computeTidyPositions(elements, entries, options)
  const relations = findRelations(entries, edges)
  if (relations.length === 0) return places

  const related = new Set(relations.flatMap(({ sourceId, targetId }) => [sourceId, targetId]))
  const [together, others] = [[] as OrganizeEntry[], [] as OrganizeEntry[]]
  for (const entry of entries) (related.has(entry.item.id) ? together : others).push(entry)
  const blocks = [[RELATIONSHIP_LAYOUT_GROUP, together] as const, ...groupEntries(others)]
  const isFramed = blocks.length > 1
  const left = isFramed ? FOLDER_FRAME_HORIZONTAL_PADDING : 0
  let top = isFramed ? FOLDER_FRAME_TOP_SPACE : 0
  for (const [path, block] of blocks) {
    const items = block.flatMap(({ item: { id } }): PlacedItem[] => {
      const place = places.get(id)
      return place ? [{ id, ...place }] : []
    })
    const inner = block === together ? relations : []
    const height = arrangeRelated(items, inner, options.maxWidth, ({ id, width, height }, x, y) => {
      places.set(id, { x: left + x, y: top + y, width, height })
    })
    top +=
      height +
      FOLDER_FRAME_BOTTOM_SPACE +
      getFolderBlockGap(path !== UNGROUPED_FOLDER_PATH) +
      FOLDER_FRAME_TOP_SPACE
  }
  return places
}

/** Confirmed relations between two of the images. */
function findRelations(entries: readonly OrganizeEntry[], edges: readonly CanvasEdge[]): CanvasEdge[] {
  const confirmed = edges.filter(
    ({ sourceId, targetId, state }) => state !== 'suggested' && sourceId !== targetId,
  )
  if (confirmed.length === 0) return []
  const ids = new Set(entries.map(({ item }) => item.id))
  return confirmed.filter(({ sourceId, targetId }) => ids.has(sourceId) && ids.has(targetId))
}
