import type { Box } from '../../canvascore/layout/bounds'
import { computeRelationshipAwarePositions } from '../../canvascore/layout/computeRelationshipAwarePositions'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { buildOrganizeEntries } from '../../canvascore/organize/buildOrganizeEntries'
import { prepareSortedEntries } from '../../canvascore/organize/sortedEntries'
import { desktopCanvasLayoutPreference } from '../../canvascore/organize/sortPreference'
import { desktopCanvasMaxWidth } from '../../canvascore/projection/sidebarMemory'
import type { CanvasContent } from '../document/canvasDocument'

/** Where some of a space's images stand when they are laid out as people last chose, from (0, 0) on. */
export async function layOutImages(
  projectId: string,
  files: readonly CanvasImageElement[],
  { elements, edges }: Pick<CanvasContent, 'elements' | 'edges'> = { elements: files, edges: [] },
): Promise<ReadonlyMap<string, Box>> {
  const { key, direction, groupKey, layoutMode, layoutSize } = desktopCanvasLayoutPreference(projectId)
  await prepareSortedEntries(files, key)
  const entries = buildOrganizeEntries(files, key, direction, null, groupKey)
  return computeRelationshipAwarePositions(elements, entries, edges, {
    maxWidth: desktopCanvasMaxWidth(),
    layout: { mode: layoutMode, size: layoutSize },
  })
}
