import type { ProjectSpaceVersion } from '../../../contracts/spaces/spaceVersionRecords'
import type { ProjectDatabase } from '../database/openProjectDatabase'

export interface NewSpaceVersion {
  readonly projectId: string
  readonly payload: string
  readonly name?: string
  readonly kind: ProjectSpaceVersion['kind']
  readonly restoredFromVersionId?: string
}

export interface StoredSpaceVersion {
  readonly version: ProjectSpaceVersion
  readonly payload: string
  /** Asset to the version that was confirmed at that time. */
  readonly assetVersionMap: Readonly<Record<string, string>>
}

/** Saved states of whole spaces. */
export class ProjectVersionRepository {
  constructor(readonly database: ProjectDatabase) {}

  /** Newest first. */
  list(_projectId: string): ProjectSpaceVersion[] {
    throw new Error('Not built yet')
  }

  get(_projectId: string, _versionId: string): StoredSpaceVersion {
    throw new Error('Not built yet')
  }

  create(_version: NewSpaceVersion): ProjectSpaceVersion {
    throw new Error('Not built yet')
  }
}
