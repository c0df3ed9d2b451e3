import type {
  DesktopAsset,
  DesktopAssetVersion,
  ProjectAssetPageRequest,
  ProjectAssetPageResult,
} from '../../../contracts/assets/assetRecords'
import type { ProjectDatabase } from '../database/openProjectDatabase'
import type { HashedFile } from '../files/ScannedFile'

/** A hashed file on its way to its asset; an import adds where it came from and the user's note. */
export interface HashedAssetFile extends HashedFile {
  readonly origin?: DesktopAssetVersion['origin']
  readonly note?: string | null
}

/** Stored bytes that are to become an asset's next version. */
export interface StagedFile {
  readonly size: number
  readonly contentHash: string
  readonly note?: string | null
}

/** A source in short, for comparing many incoming files with it. */
export interface SourceIndexEntry {
  readonly sourceRelativePath: string
  readonly assetId: string
  readonly size: number
  readonly modifiedAt: string
  readonly sourceContentHash: string
  readonly workingContentHash: string | null
}

export interface VersionToApply {
  readonly projectId: string
  /** Where the asset's source lies now, not where the version was recorded. */
  readonly sourceRelativePath: string
  readonly contentHash: string
  readonly state: DesktopAssetVersion['state']
  readonly ordinal: number
}

/** The source file as it is after a version was written into it. */
export interface WrittenFile {
  readonly size: number
  readonly modifiedAt: string
}

export interface ReferencedSource {
  readonly relativePath: string
  readonly size: number
  readonly modifiedAt: string
}

/** Assets and their versions: each asset follows one source file and keeps the contents it has had. */
export class AssetVersionRepository {
  /** `isScanning` tells whether a scan of the space runs; page reads then go on although the index moves. */
  constructor(
    readonly database: ProjectDatabase,
    readonly isScanning: (projectId: string) => boolean,
  ) {}

  getById(_assetId: string): DesktopAsset | null {
    throw new Error('Not built yet')
  }

  list(_projectId: string): DesktopAsset[] {
    throw new Error('Not built yet')
  }

  listByIds(_projectId: string, _assetIds: readonly string[]): DesktopAsset[] {
    throw new Error('Not built yet')
  }

  listPage(_request: ProjectAssetPageRequest): ProjectAssetPageResult {
    throw new Error('Not built yet')
  }

  /** One entry for each path that a source holds. */
  listSourceIndex(_projectId: string): SourceIndexEntry[] {
    throw new Error('Not built yet')
  }

  getSourceIndex(_projectId: string, _relativePath: string): SourceIndexEntry | null {
    throw new Error('Not built yet')
  }

  /** Turns hashed files into first assets or new versions; answers the asset of each, in the same order. */
  reconcileHashedFiles(
    _projectId: string,
    _files: readonly HashedAssetFile[],
  ): { relativePath: string; assetId: string }[] {
    throw new Error('Not built yet')
  }

  /** Marks the sources missing whose file has left the index. */
  reconcileMissingSources(_projectId: string): void {
    throw new Error('Not built yet')
  }

  /** Follows a file that was moved or renamed on disk; null when it is no asset's source. */
  moveSourcePath(_projectId: string, _sourcePath: string, _targetPath: string): string | null {
    throw new Error('Not built yet')
  }

  stageManualVersion(_projectId: string, _assetId: string, _file: StagedFile): DesktopAsset {
    throw new Error('Not built yet')
  }

  rejectVersion(_assetId: string, _versionId: string): DesktopAsset {
    throw new Error('Not built yet')
  }

  updateVersionNote(_assetId: string, _versionId: string, _note: string | null): DesktopAsset {
    throw new Error('Not built yet')
  }

  getVersionForApply(_assetId: string, _versionId: string): VersionToApply {
    throw new Error('Not built yet')
  }

  /** Records that the version's bytes have been written into the source file, and confirms it. */
  applyVersion(_assetId: string, _versionId: string, _file: WrittenFile, _note?: string): DesktopAsset {
    throw new Error('Not built yet')
  }

  /** Present source files that held this content when they were last hashed. */
  listReferencedSources(_projectId: string, _contentHash: string): ReferencedSource[] {
    throw new Error('Not built yet')
  }

  /** Null when no version of the space holds this content. */
  getProjectBlob(_projectId: string, _contentHash: string): { mimeType: string } | null {
    throw new Error('Not built yet')
  }
}
