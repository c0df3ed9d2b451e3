import type { ProjectFile } from '../../../contracts/spaces/fileIndexRecords'
import { commitCanvas, selectSingle } from '../../canvas/document/canvasDocument'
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
 * Moves a file into another folder of the space, with the empty path out of all. The board follows by itself. Undoing the
 * step brings back places, but no file.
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
  try {
    await actions.moveAssetToGroup(element, targetPath)
    if (!isOpenSpace(actions.projectId)) return
    commitCanvas({})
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
