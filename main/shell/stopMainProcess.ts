import type { DesktopShell } from '../desktop/DesktopShell'
import type { DesktopLogger } from '../library/DesktopLogger'
import type { ProjectDatabase } from '../library/database/openProjectDatabase'
import type { ScanJobService } from '../library/scanning/ScanJobService'
import type { SpacePurgeService } from '../library/spaces/SpacePurgeService'
import type { ProjectDirectoryWatchService } from '../library/watching/ProjectDirectoryWatchService'
import type { StartupSession } from './startupSession'
import type { AppUpdateService } from './updates/AppUpdateService'
import type { ImageEditorWindows } from './windows/ImageEditorWindows'
import type { MainWindow } from './windows/MainWindow'
import type { PreviewWindows } from './windows/PreviewWindows'

/** What the running application has to let go of. */
export interface RunningParts {
  readonly cancelStorageMaintenance: () => void
  readonly mainWindow: MainWindow
  readonly imageEditorWindows: ImageEditorWindows
  readonly previewWindows: PreviewWindows
  /** From now on no page is answered. */
  readonly stopAnswering: () => void
  readonly disposeMenu: () => void
  readonly appUpdateService: AppUpdateService
  readonly projectDirectoryWatchService: ProjectDirectoryWatchService
  readonly scanJobService: ScanJobService
  readonly spacePurgeService: SpacePurgeService
  readonly database: ProjectDatabase
  readonly startupSession: StartupSession
  readonly logger: DesktopLogger
}

/**
 * Two listeners, so that a failure in the first doesn't keep the library open. Each runs in one turn: nobody can
 * ask for anything between the closing of the database and the end.
 */
export function stopMainProcessOnQuit(shell: DesktopShell, parts: RunningParts): void {
  shell.onQuit(() => {
    parts.cancelStorageMaintenance()
    parts.mainWindow.prepareQuit()
    parts.imageEditorWindows.closeForQuit()
    parts.previewWindows.closeForQuit()
  })
  shell.onQuit(() => {
    parts.stopAnswering()
    parts.disposeMenu()
    parts.appUpdateService.dispose()
    parts.projectDirectoryWatchService.shutdown()
    parts.scanJobService.shutdown()
    parts.spacePurgeService.stop()
    parts.database.close()
    parts.startupSession.complete()
    parts.logger.info('app.stop')
  })
}
