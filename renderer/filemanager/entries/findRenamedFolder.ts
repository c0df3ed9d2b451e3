import { isAtOrBelow } from '../../../contracts/assets/pathParts'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import {
  getAssetEntry,
  type OrganizeEntry,
  UNGROUPED_FOLDER_PATH,
} from '../../canvascore/organize/organizeEntry'

/**
 * The new path of a folder that another program has renamed, found by the files that it held before. `null` if they are
 * gone, or were moved to other files.
 */
export function findRenamedFolder(
  folderPath: string,
  before: readonly OrganizeEntry[],
  elements: readonly CanvasImageElement[],
): string | null {
  const lastPaths = new Map(before.map((entry) => [entry.item.id, entry.folderPath]))
  const isHeld = ({ id }: CanvasImageElement) => isAtOrBelow(lastPaths.get(id) ?? '', new Set([folderPath]))
  const moved = elements.find(isHeld)
  if (!moved) return null
  const subfolder = lastPaths.get(moved.id)?.slice(folderPath.length) ?? ''
  const path = getAssetEntry(moved).folderPath
  const newPath = path.slice(0, path.length - subfolder.length)
  if (!path.endsWith(subfolder) || newPath === UNGROUPED_FOLDER_PATH) return null
  const places = new Set([newPath])
  const isRenamed = elements.every(
    (element) => isHeld(element) || !isAtOrBelow(getAssetEntry(element).folderPath, places),
  )
  return isRenamed ? newPath : null
}
