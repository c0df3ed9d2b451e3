import type { ProjectFile } from '../../../contracts/spaces/fileIndexRecords'
import { canvasDocument, placeElements, selectSingle } from '../../canvas/document/canvasDocument'
import { type Box, getBounds } from '../../canvascore/layout/bounds'
import { createLocalFolderTidyLayout } from '../../canvascore/layout/createLocalFolderTidyLayout'
import type { CanvasElement, CanvasImageElement } from '../../canvascore/model/canvasElement'
import { lastSegment } from '../../canvascore/organize/organizeEntry'
import { readErrorText } from '../../preview/readErrorText'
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
  const others = canvasDocument
    .getState()
    .elements.filter((element) => element.kind === 'image' && element.id !== movedId)
  const moved = canvasDocument.getState().elements.find(({ id }) => id === movedId)
  if (!moved) return new Map()
  const isIn = (path: string) => (element: CanvasElement) => (getElementFolderPath(element) ?? '') === path
  const neighbours = others.filter(isIn(targetPath))
  const { left: x, top: y } = getBounds(neighbours) ?? { left: moved.x, top: moved.y }
  const { width, height } = moved
  // What lies in no folder has no frame that has to be tidy.
  return new Map([
    [movedId, { x, y, width, height }],
    ...(sourcePath ? createLocalFolderTidyLayout(others.filter(isIn(sourcePath))) : []),
    ...(targetPath ? createLocalFolderTidyLayout([{ ...moved, x, y }, ...neighbours]) : []),
  ])
}
