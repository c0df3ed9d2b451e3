import type { LocalProject } from '../../../contracts/spaces/spaceRecords'
import type { DesktopLogger } from '../DesktopLogger'
import { createDirectoryWatch } from './createDirectoryWatch'

/** Watches the folders of all spaces and tells, once a folder has become quiet, that it changed. */
export class ProjectDirectoryWatchService {
  constructor(
    readonly onProjectChanged: (project: LocalProject) => void,
    readonly logger: DesktopLogger,
    readonly debounceMs = 600,
    readonly createWatch = createDirectoryWatch,
  ) {}

  watch(_project: LocalProject): void {}

  scheduleReconcile(_project: LocalProject): void {}

  async unwatch(_projectId: string): Promise<void> {}

  shutdown(): void {}
}
