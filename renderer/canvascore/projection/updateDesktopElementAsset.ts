import type { DesktopAsset } from '../../../contracts/assets/assetRecords'
import type { CanvasImageElement } from '../model/canvasElement'
import { folderPath, projectVersions } from './projectFile'

/** The element after one of its file's versions was applied, rejected or annotated. */
export function updateDesktopElementAsset(
  projectId: string,
  element: CanvasImageElement,
  record: DesktopAsset,
): CanvasImageElement {
  const versions = projectVersions(projectId, record)
  const working = versions.find((version) => version.id === record.workingVersionId) ?? versions.at(-1)
  if (!working) return element
  const workingRecord = record.versions.find((version) => version.id === record.workingVersionId)
  const { displayName, contentHash } = element.asset
  const name = record.sourceRelativePath.slice(record.sourceRelativePath.lastIndexOf('/') + 1)
  return {
    ...element,
    src: working.src,
    previewSrc: working.previewSrc,
    label: displayName ?? name,
    asset: {
      ...element.asset,
      id: record.id,
      title: displayName ?? record.title,
      status: record.status === 'review' ? 'review' : 'approved',
      version: working.number,
      originalName: name,
      contentHash: workingRecord?.contentHash ?? contentHash,
      sourceRelativePath: record.sourceRelativePath,
      folderPath: folderPath(record.sourceRelativePath),
      versions,
      workingVersionId: record.workingVersionId,
      confirmedVersionId: record.confirmedVersionId,
    },
  }
}
