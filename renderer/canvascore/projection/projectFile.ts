import type { DesktopAsset, DesktopAssetVersion } from '../../../contracts/assets/assetRecords'
import type { ProjectFile } from '../../../contracts/spaces/fileIndexRecords'
import type { CanvasAssetVersion, CanvasImageElement } from '../model/canvasElement'
import { hasRasterPreview } from '../organize/fileKinds'
import { currentPreviewUrl, historyCanvasUrl, historyPreviewUrl, originalAssetUrl } from './elementAddresses'

const ITEM_HEIGHT = 112
const PLACEHOLDER_WIDTH = 180
const PLACEHOLDER_HEIGHT = 80.64

/** Makes the element that stands for a file. Every field is named, so that all elements have one shape in memory. */
export function projectFile(
  projectId: string,
  file: ProjectFile,
  record: DesktopAsset | undefined,
  displayName: string | undefined,
): CanvasImageElement {
  // Joined, because a text glued with "+" is put together only when a table first needs it: 50,000 at once.
  const id = ['file_', file.id].join('')
  const hasShape = hasRasterPreview(file)
  const versions = record ? projectVersions(projectId, record) : [projectOnlyVersion(projectId, file)]
  const workingVersionId = record?.workingVersionId ?? `version_${file.id}`
  const working = versions.find((version) => version.id === workingVersionId) ?? versions.at(-1)
  const shown = record && !isPresentContent(file, record) ? working : undefined
  return {
    id,
    kind: 'image',
    x: 0,
    y: 0,
    width: hasShape ? (ITEM_HEIGHT * (file.width ?? 0)) / (file.height ?? 1) : PLACEHOLDER_WIDTH,
    height: hasShape ? ITEM_HEIGHT : PLACEHOLDER_HEIGHT,
    rotation: 0,
    src: shown ? shown.src : originalAssetUrl(projectId, file),
    previewSrc: shown ? shown.previewSrc : currentPreviewUrl(projectId, file),
    label: displayName ?? file.name,
    asset: {
      id: record?.id ?? id,
      title: displayName ?? record?.title ?? file.name,
      status: record?.status === 'review' ? 'review' : 'approved',
      version: working?.number ?? 1,
      createdAt: file.createdAt ?? file.modifiedAt,
      modifiedAt: file.modifiedAt,
      size: file.size,
      sourceWidth: file.width && file.height ? file.width : undefined,
      sourceHeight: file.width && file.height ? file.height : undefined,
      displayName,
      packageKind: displayName === undefined ? undefined : 'spine',
      // Versions keep the name under which they were recorded; the file may have got another one since.
      originalName: file.name,
      folderPath: folderPath(file.relativePath),
      sourceRelativePath: file.relativePath,
      contentHash: file.contentHash ?? undefined,
      versions,
      workingVersionId,
      confirmedVersionId: record?.confirmedVersionId ?? workingVersionId,
    },
  }
}

export function projectVersions(projectId: string, record: DesktopAsset): CanvasAssetVersion[] {
  return record.versions.map((version) => ({
    id: version.id,
    number: version.ordinal,
    contentHash: version.contentHash,
    src: historyCanvasUrl(projectId, version.contentHash, version.sourceRelativePath),
    previewSrc: historyPreviewUrl(projectId, version.contentHash, version.sourceRelativePath),
    originalName: fileName(version.sourceRelativePath),
    createdAt: version.detectedAt,
    note: version.note || undefined,
    origin: version.origin,
    state: version.state,
  }))
}

/** Folder of a file below the space's root; none for a file at the top level. */
export function folderPath(relativePath: string): string | undefined {
  return relativePath.slice(0, Math.max(0, relativePath.lastIndexOf('/'))) || undefined
}

/** Answers whether two records of a file give the same element. */
export function isSameFile(one: ProjectFile, other: ProjectFile): boolean {
  return (
    one === other ||
    (one.contentHash === other.contentHash &&
      one.relativePath === other.relativePath &&
      one.name === other.name &&
      one.size === other.size &&
      one.createdAt === other.createdAt &&
      one.modifiedAt === other.modifiedAt &&
      one.width === other.width &&
      one.height === other.height)
  )
}

export function isSameAsset(one: DesktopAsset | undefined, other: DesktopAsset | undefined): boolean {
  if (one === other) return true
  return (
    one !== undefined &&
    other !== undefined &&
    one.id === other.id &&
    one.title === other.title &&
    one.status === other.status &&
    one.workingVersionId === other.workingVersionId &&
    one.confirmedVersionId === other.confirmedVersionId &&
    one.versions.length === other.versions.length &&
    one.versions.every((version, index) => isSameVersion(version, other.versions[index]))
  )
}

function isSameVersion(one: DesktopAssetVersion, other: DesktopAssetVersion | undefined): boolean {
  return (
    one.id === other?.id &&
    one.ordinal === other.ordinal &&
    one.contentHash === other.contentHash &&
    one.sourceRelativePath === other.sourceRelativePath &&
    one.origin === other.origin &&
    one.state === other.state &&
    one.note === other.note &&
    one.detectedAt === other.detectedAt
  )
}

/**
 * A file that changed on disk shows its working version until the user has decided about the change. One that was only
 * renamed is shown from its place, beside its textures and other companions.
 */
function isPresentContent(file: ProjectFile, record: DesktopAsset): boolean {
  const working = record.versions.find((version) => version.id === record.workingVersionId)
  return working?.contentHash === file.contentHash
}

function projectOnlyVersion(projectId: string, file: ProjectFile): CanvasAssetVersion {
  return {
    id: `version_${file.id}`,
    number: 1,
    contentHash: file.contentHash ?? undefined,
    src: originalAssetUrl(projectId, file),
    previewSrc: currentPreviewUrl(projectId, file),
    originalName: file.name,
    createdAt: file.modifiedAt,
    note: undefined,
    origin: 'import',
    state: 'confirmed',
  }
}

function fileName(relativePath: string): string {
  return relativePath.slice(relativePath.lastIndexOf('/') + 1)
}
