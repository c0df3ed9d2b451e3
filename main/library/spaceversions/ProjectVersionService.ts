import type {
  CreateProjectSpaceVersionRequest,
  ProjectSpaceVersion,
  RestoreProjectSpaceVersionResult,
} from '../../../contracts/spaces/spaceVersionRecords'
import type { ProjectAssetImportService } from '../importing/ProjectAssetImportService'
import type { ProjectRepository } from '../spaces/ProjectRepository'
import type { AssetVersionRepository } from '../versions/AssetVersionRepository'
import type { ProjectVersionRepository } from './ProjectVersionRepository'

/** Saves and restores the state of a whole space: its canvas and the confirmed version of every asset. */
export class ProjectVersionService {
  constructor(
    readonly projects: ProjectRepository,
    readonly assets: AssetVersionRepository,
    readonly versions: ProjectVersionRepository,
    readonly imports: Pick<ProjectAssetImportService, 'applyVersion' | 'validateVersionForApply'>,
  ) {}

  list(_projectId: string): ProjectSpaceVersion[] {
    throw new Error('Not built yet')
  }

  create(_request: CreateProjectSpaceVersionRequest): ProjectSpaceVersion {
    throw new Error('Not built yet')
  }

  async restore(_projectId: string, _versionId: string): Promise<RestoreProjectSpaceVersionResult> {
    throw new Error('Not built yet')
  }
}
