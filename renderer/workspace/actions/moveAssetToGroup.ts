import type { ProjectFile } from '../../../contracts/spaces/fileIndexRecords'
import { canvasDocument, placeElements, selectSingle } from '../../canvas/document/canvasDocument'
import { type Box, getBounds } from '../../canvascore/layout/bounds'
import type { PlacedItem } from '../../canvascore/layout/compareReadingOrder'
import { createLocalFolderTidyLayout } from '../../canvascore/layout/createLocalFolderTidyLayout'
import { CANVAS_NODE_ROW_GAP } from '../../canvascore/layout/nodeMetrics'
import type { CanvasElement, CanvasImageElement } from '../../canvascore/model/canvasElement'
import { lastSegment } from '../../canvascore/organize/organizeEntry'
import { readErrorText } from '../../shell/language/readErrorText'
import { t } from '../../shell/language/t'
import type { AssetCanvasRuntime } from '../AssetCanvasRuntime'
import { getElementFolderPath } from '../folders/folderScope'
import { isOpenSpace, workspaceStore } from '../workspaceStore'

type Host = Pick<AssetCanvasRuntime, 'actions' | 'onStatus'>

const PARTS = /\.(bin|mtl)$/i

/** Moving takes one file along, so what consists of several stays where it is. */
export function canMoveAlone({ asset }: CanvasImageElement, files: readonly ProjectFile[]): boolean {
  if (asset.packageKind === 'spine') return false
  const path = asset.sourceRelativePath ?? ''
  if (!/\.(gltf|obj)$/i.test(path)) return true
  const folder = path.slice(0, path.lastIndexOf('/') + 1)
  return !files.some(
    ({ relativePath }) =>
      PARTS.test(relativePath) && relativePath.slice(0, relativePath.lastIndexOf('/') + 1) === folder,
  )
}

/** The folders that hold images of the board. */
export function listGroups(elements: readonly CanvasElement[]): string[] {
  const paths = new Set<string>()
  for (const element of elements) {
    const path = element.kind === 'image' && getElementFolderPath(element)
    if (path) paths.add(path)
  }
  return [...paths].sort(new Intl.Collator('zh-CN').compare)
}

/**
 * Moves a file into another folder of the space, with the empty path out of all, and puts it first among the images
 * there. Both folders are tidied on the board, which people may have changed until the file has moved.
 */
export async function moveAssetToGroup(
  element: CanvasImageElement,
  targetPath: string,
  { actions, onStatus }: Host,
): Promise<void> {
  const sourcePath = getElementFolderPath(element) ?? ''
  const { movingIds } = workspaceStore.getState()
  if (sourcePath === targetPath || movingIds.has(element.id)) return
  workspaceStore.setState({ movingIds: new Set(movingIds).add(element.id) })
  // The moved file would else lay out the whole board anew.
  canvasDocument.setState({ isArrangedByHand: true })
  try {
    await actions.moveAssetToGroup(element, targetPath)
    if (!isOpenSpace(actions.projectId)) return
    placeElements(placeInGroup(element.id, sourcePath, targetPath), { byHand: true })
    selectSingle(element.id)
    onStatus(targetPath ? t('已移至「{0}」并整理', lastSegment(targetPath)) : t('已移出分组'))
  } catch (error) {
    onStatus(readErrorText(error, t('素材移动失败')), 'error')
  } finally {
    workspaceStore.setState(({ movingIds }) => ({
      movingIds: new Set([...movingIds].filter((id) => id !== element.id)),
    }))
  }
}

function placeInGroup(movedId: string, sourcePath: string, targetPath: string): ReadonlyMap<string, Box> {
  const { elements } = canvasDocument.getState()
  const places = new Map<string, PlacedItem>()
  const [left, target]: [string[], string[]] = [[], []]
  for (const element of elements) {
    if (element.kind !== 'image') continue
    const { id, x, y, width, height } = element
    places.set(id, { id, x, y, width, height })
    const path = getElementFolderPath(element) ?? ''
    if (id !== movedId && path === sourcePath) left.push(id)
    else if (id !== movedId && path === targetPath) target.push(id)
  }
  const moved = places.get(movedId)
  if (!moved) return places
  // What lies in no folder has no frame that has to be tidy.
  if (sourcePath) tidyFolder(places, left, [...left, movedId])
  const neighbours = getBounds(readPlaces(places, target))
  // Out of all folders it stands above the others, which stay where they are.
  const room = targetPath ? 0 : moved.height + CANVAS_NODE_ROW_GAP
  if (neighbours) places.set(movedId, { ...moved, x: neighbours.left, y: neighbours.top - room })
  if (targetPath) tidyFolder(places, [movedId, ...target], target)
  return places
}

/** Lays a folder's images out where they stand. What stands below gives way when they need more room than before. */
function tidyFolder(places: Map<string, PlacedItem>, ids: readonly string[], idsBefore: readonly string[]) {
  const bottomBefore = getBounds(readPlaces(places, idsBefore))?.bottom ?? Infinity
  const tidied = createLocalFolderTidyLayout(readPlaces(places, ids))
  const growth = (getBounds([...tidied.values()])?.bottom ?? 0) - bottomBefore
  for (const [id, item] of places) {
    const place = tidied.get(id)
    if (place) places.set(id, { id, ...place })
    else if (growth > 0 && item.y >= bottomBefore) places.set(id, { ...item, y: item.y + growth })
  }
}

function readPlaces(places: ReadonlyMap<string, PlacedItem>, ids: readonly string[]): PlacedItem[] {
  return ids.map((id) => places.get(id)).filter((item) => item !== undefined)
}
