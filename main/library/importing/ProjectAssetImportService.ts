import type { DesktopAsset } from '../../../contracts/assets/assetRecords'
import type {
  ImportProjectAssetsRequest,
  InspectProjectAssetImportRequest,
  ProjectAssetImportInspectionResult,
  ProjectAssetImportResult,
} from '../../../contracts/assets/importRecords'
import type { ProjectFile } from '../../../contracts/spaces/fileIndexRecords'
import type { ProjectFileRepository } from '../files/ProjectFileRepository'
import type { ProjectRepository } from '../spaces/ProjectRepository'
import type { AssetVersionRepository } from '../versions/AssetVersionRepository'

export interface GeneratedImage {
  readonly projectId: string
  /** Absolute path of the finished file; it stays where it is. */
  readonly sourcePath: string
  /** Wished place inside the space; a free name is found when it is taken. */
  readonly relativePath: string
  readonly note: string
}

/** Brings files into a space and puts versions back into their source files. */
export class ProjectAssetImportService {
  constructor(
    readonly projects: ProjectRepository,
    readonly files: ProjectFileRepository,
    readonly versions: AssetVersionRepository,
    readonly thumbnailCacheRoot: string,
    readonly contentStoreBaseRoot: string,
  ) {}

  async inspect(_request: InspectProjectAssetImportRequest): Promise<ProjectAssetImportInspectionResult> {
    throw new Error('Not built yet')
  }

  async import(_request: ImportProjectAssetsRequest): Promise<ProjectAssetImportResult> {
    throw new Error('Not built yet')
  }

  /** Writes a version's bytes into the asset's source file and confirms it; the replaced bytes are kept. */
  async applyVersion(_assetId: string, _versionId: string, _note?: string): Promise<DesktopAsset> {
    throw new Error('Not built yet')
  }

  /** Fails when the version could not be applied; writes nothing. */
  async validateVersionForApply(_assetId: string, _versionId: string): Promise<void> {
    throw new Error('Not built yet')
  }

  async importGeneratedImage(_image: GeneratedImage): Promise<{ file: ProjectFile; asset: DesktopAsset }> {
    throw new Error('Not built yet')
  }
}
