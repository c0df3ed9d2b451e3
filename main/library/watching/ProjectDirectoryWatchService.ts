import { PROJECT_ASSET_EXTENSIONS, pathExtension } from '../../../contracts/assets/fileExtensions'
import type { LocalProject } from '../../../contracts/spaces/spaceRecords'
import type { DesktopLogger } from '../DesktopLogger'
import { createDirectoryWatch, type DirectoryWatch } from './createDirectoryWatch'

/** Watches the folders of all spaces and tells, once a folder has become quiet, that its files changed. */
export class ProjectDirectoryWatchService {
  readonly #onProjectChanged: (project: LocalProject) => void
  readonly #logger: DesktopLogger
  readonly #debounceMs: number
  readonly #createWatch: typeof createDirectoryWatch
  readonly #watches = new Map<string, DirectoryWatch>()
  readonly #timers = new Map<string, NodeJS.Timeout>()

  constructor(
    onProjectChanged: (project: LocalProject) => void,
    logger: DesktopLogger,
    debounceMs = 600,
    createWatch = createDirectoryWatch,
  ) {
    this.#onProjectChanged = onProjectChanged
    this.#logger = logger
    this.#debounceMs = debounceMs
    this.#createWatch = createWatch
  }

  /** Takes the place of the space's earlier watch, which stays when the folder cannot be watched. */
  watch(project: LocalProject): void {
    const projectId = project.id
    try {
      const watch = this.#createWatch(project.sourceDirectory, {
        onEvent: (_event, path) => {
          if (PROJECT_ASSET_EXTENSIONS.has(pathExtension(path))) this.scheduleReconcile(project)
        },
        onError: (error) => this.#logger.warn('directory.watch.error', { projectId, error }),
      })
      void this.#close(projectId)
      this.#watches.set(projectId, watch)
    } catch (error) {
      this.#logger.warn('directory.watch.start.failed', { projectId, error })
    }
  }

  /** For a space whose folder may have been missing until now. */
  watchIfUnwatched(project: LocalProject): void {
    if (!this.#watches.has(project.id)) this.watch(project)
  }

  scheduleReconcile(project: LocalProject): void {
    clearTimeout(this.#timers.get(project.id))
    const report = () => {
      this.#timers.delete(project.id)
      this.#logger.info('directory.change.detected', { projectId: project.id })
      this.#onProjectChanged(project)
    }
    this.#timers.set(project.id, setTimeout(report, this.#debounceMs))
  }

  async unwatch(projectId: string): Promise<void> {
    clearTimeout(this.#timers.get(projectId))
    this.#timers.delete(projectId)
    await this.#close(projectId)
  }

  shutdown(): void {
    for (const projectId of [...this.#timers.keys(), ...this.#watches.keys()]) void this.unwatch(projectId)
  }

  async #close(projectId: string): Promise<void> {
    const watch = this.#watches.get(projectId)
    this.#watches.delete(projectId)
    try {
      await watch?.close()
    } catch (error) {
      this.#logger.warn('directory.watch.stop.failed', { projectId, error })
    }
  }
}
