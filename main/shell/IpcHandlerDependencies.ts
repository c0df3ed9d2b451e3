import type { DesktopShell } from '../desktop/DesktopShell'
import type { ImageEditService } from '../imageedit/ImageEditService'
import type { ProjectDatabase } from '../library/database/openProjectDatabase'
import type { KeptNoteRepository } from '../library/files/KeptNoteRepository'
import type { ProjectFileRepository } from '../library/files/ProjectFileRepository'
import type { ProjectAssetImportService } from '../library/importing/ProjectAssetImportService'
import type { ScanJobService, ScanProgressReceiver } from '../library/scanning/ScanJobService'
import type { ProjectRepository } from '../library/spaces/ProjectRepository'
import type { SpacePurgeService } from '../library/spaces/SpacePurgeService'
import type { ProjectVersionService } from '../library/spaceversions/ProjectVersionService'
import type { AssetVersionRepository } from '../library/versions/AssetVersionRepository'
import type { ProjectDirectoryWatchService } from '../library/watching/ProjectDirectoryWatchService'

/** What the handlers of space and file requests work with. */
export interface IpcHandlerDependencies {
  readonly shell: DesktopShell
  readonly database: ProjectDatabase
  readonly projectRepository: ProjectRepository
  readonly projectFileRepository: ProjectFileRepository
  readonly assetVersionRepository: AssetVersionRepository
  readonly keptNoteRepository: KeptNoteRepository
  readonly projectVersionService: ProjectVersionService
  readonly projectAssetImportService: ProjectAssetImportService
  readonly projectDirectoryWatchService: ProjectDirectoryWatchService
  readonly scanJobService: ScanJobService
  readonly scanReceiver: ScanProgressReceiver
  readonly spacePurgeService: SpacePurgeService
  readonly imageEditService: ImageEditService
  readonly userDataPath: string
  readonly thumbnailCacheRoot: string
  readonly contentStoreBaseRoot: string
}
