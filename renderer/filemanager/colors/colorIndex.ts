import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { readStoredValue, writeStoredValue } from '../../shell/store/storedValue'
import { getFileManagerThumbnailSource } from '../items/thumbnailSource'
import { FILE_MANAGER_COLOR_OPTIONS, type FileManagerColorKey } from '../viewOptions'

/** The colours found in each file; none for a file whose picture has no colour to speak of. */
export type ColorIndex = Readonly<Record<string, readonly FileManagerColorKey[]>>

const getColorIndexStorageKey = (projectId: string) => `briskloom.file-manager.colors.v2.${projectId}`

/** Files with the same content share an entry. */
export function getFileManagerColorIndexKey(element: CanvasImageElement): string {
  return element.asset.contentHash || getFileManagerThumbnailSource(element) || element.id
}

/** What is known of a space's colours. Files without a colour are looked at again. */
export function readColorIndex(projectId: string): ColorIndex {
  const stored = readStoredValue(getColorIndexStorageKey(projectId))
  if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return {}
  const entries = Object.entries(stored).map(
    ([key, colors]) => [key, Array.isArray(colors) ? colors.filter(isFileManagerColorKey) : []] as const,
  )
  return Object.fromEntries(entries.filter(([, colors]) => colors.length > 0))
}

/** A storage that is full costs only the work of finding the colours again. */
export function writeColorIndex(projectId: string, index: ColorIndex): void {
  writeStoredValue(getColorIndexStorageKey(projectId), index)
}

function isFileManagerColorKey(value: unknown): value is FileManagerColorKey {
  return FILE_MANAGER_COLOR_OPTIONS.some((option) => option.value === value)
}
