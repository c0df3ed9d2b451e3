import type { CanvasAsset, CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getAssetEntry, type OrganizeEntry } from '../../canvascore/organize/organizeEntry'

/** A file at a path, for tests. */
export function makeTestFile(path: string, asset: Partial<CanvasAsset> = {}): CanvasImageElement {
  const slash = path.lastIndexOf('/')
  return {
    id: path,
    kind: 'image',
    label: path,
    asset: {
      sourceRelativePath: path,
      originalName: path.slice(slash + 1),
      folderPath: slash < 0 ? undefined : path.slice(0, slash),
      createdAt: '2020-01-01T00:00:00Z',
      ...asset,
    },
  } as CanvasImageElement
}

export function makeTestEntry(path: string, asset?: Partial<CanvasAsset>): OrganizeEntry {
  return getAssetEntry(makeTestFile(path, asset))
}
