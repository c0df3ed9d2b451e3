import type { Box } from '../../canvascore/layout/bounds'
import { computeRelationshipAwarePositions } from '../../canvascore/layout/computeRelationshipAwarePositions'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { buildOrganizeEntries } from '../../canvascore/organize/buildOrganizeEntries'
import { prepareSortedEntries } from '../../canvascore/organize/sortedEntries'
import {
  type CanvasSortPreference,
  desktopCanvasLayoutPreference,
} from '../../canvascore/organize/sortPreference'
import { type CanvasArea, getOrganizedLayoutMetrics, readCanvasArea } from '../camera/organizedLayout'
import type { CanvasContent } from '../document/canvasDocument'

/** What decides where images stand, besides the images. */
export interface Arrangement extends Required<CanvasSortPreference> {
  /** The folder to which the board is limited. */
  readonly scopePath: string | null
  readonly area: CanvasArea
  /** Of the camera for which the room is filled. */
  readonly scale: number
  /** Width by height measured from pictures, by element id. */
  readonly aspectRatios?: ReadonlyMap<string, number>
}

type Board = Pick<CanvasContent, 'elements' | 'edges'>

/**
 * Where images stand, from (0, 0) on. Those that the board's relations join stand together, and its groups move along
 * with their images.
 */
export function arrangeImages(
  files: readonly CanvasImageElement[],
  arrangement: Arrangement,
  { elements, edges }: Board = { elements: [], edges: [] },
): ReadonlyMap<string, Box> {
  const { key, direction, groupKey, layoutMode, layoutSize, scopePath, aspectRatios } = arrangement
  const entries = buildOrganizeEntries(files, key, direction, scopePath, groupKey)
  return computeRelationshipAwarePositions(elements, entries, edges, {
    ...getOrganizedLayoutMetrics(arrangement.area, arrangement.scale),
    layout: { mode: layoutMode, size: layoutSize },
    aspectRatios,
  })
}

/** Where some of a space's images stand when they are laid out as people last chose. */
export async function layOutImages(
  projectId: string,
  files: readonly CanvasImageElement[],
  board?: Board,
): Promise<ReadonlyMap<string, Box>> {
  const preference = desktopCanvasLayoutPreference(projectId)
  await prepareSortedEntries(files, preference.key)
  return arrangeImages(files, { ...preference, scopePath: null, area: readCanvasArea(), scale: 1 }, board)
}
