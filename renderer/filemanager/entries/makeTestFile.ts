import { pathFolder, pathName } from '../../../contracts/assets/pathParts'
import type { CanvasAsset, CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getAssetEntry, type OrganizeEntry } from '../../canvascore/organize/organizeEntry'

/** A file at a path, for tests. */
export function makeTestFile(path: string, asset: Partial<CanvasAsset> = {}): CanvasImageElement {
  return {
    id: path,
    kind: 'image',
    label: path,
    asset: {
      sourceRelativePath: path,
      originalName: pathName(path),
      folderPath: pathFolder(path) || undefined,
      createdAt: '2020-01-01T00:00:00Z',
      ...asset,
    },
  } as CanvasImageElement
}

export function makeTestEntry(path: string, asset?: Partial<CanvasAsset>): OrganizeEntry {
  return getAssetEntry(makeTestFile(path, asset))
}
