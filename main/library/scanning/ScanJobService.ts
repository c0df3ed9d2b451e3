import type { ScanJobSummary, ScanProgressEvent } from '../../../contracts/spaces/scanRecords'
import type { LocalProject } from '../../../contracts/spaces/spaceRecords'
import type { ProjectFileRepository } from '../files/ProjectFileRepository'
import type { AssetVersionRepository } from '../versions/AssetVersionRepository'

/** The page that asked for a scan and hears of its progress. */
export interface ScanProgressReceiver {
  isDestroyed(): boolean
  send(channel: string, event: ScanProgressEvent): void
}

/** Brings a space's index and assets into line with its folder: one job per space at a time. */
export class ScanJobService {
  constructor(
    readonly files: ProjectFileRepository,
    readonly assetVersions: AssetVersionRepository,
    readonly thumbnailCacheRoot: string,
    readonly contentStoreBaseRoot: string,
  ) {}

  /** Starts a job, or remembers the wish when one runs already; answers the running job. */
  requestReconcile(_project: LocalProject, _receiver: ScanProgressReceiver): ScanJobSummary {
    throw new Error('Not built yet')
  }

  start(_project: LocalProject, _receiver: ScanProgressReceiver): ScanJobSummary {
    throw new Error('Not built yet')
  }

  isScanning(_projectId: string): boolean {
    return false
  }

  cancelProject(_projectId: string): void {}

  shutdown(): void {}
}
