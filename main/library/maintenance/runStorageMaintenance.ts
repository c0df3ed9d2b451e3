import type { DesktopLogger } from '../DesktopLogger'
import type { ProjectDatabase } from '../database/openProjectDatabase'

export interface StorageMaintenanceParameters {
  readonly userDataPath: string
  /** The platform's folder for the data of all applications. */
  readonly appDataPath: string
  readonly contentStoreBaseRoot: string
  readonly thumbnailCacheRoot: string
  readonly database: ProjectDatabase
  readonly logger: DesktopLogger
  /** Clears what the page engine has kept of earlier loads. */
  readonly clearRuntimeCache?: () => Promise<void>
  /** Turns false when the run is to stop. */
  readonly shouldContinue?: () => boolean
}

export interface StorageMaintenanceReport {
  readonly skipped: boolean
  readonly removedFiles: number
  readonly removedBytes: number
  readonly cleanedLegacyRoots: readonly string[]
  readonly runtimeCacheCleared: boolean
}

/** Cleans the application's own stores, at most once a week. */
export async function runStorageMaintenance(
  _parameters: StorageMaintenanceParameters,
): Promise<StorageMaintenanceReport> {
  throw new Error('Not built yet')
}
