import {
  runStorageMaintenance,
  type StorageMaintenanceParameters,
} from '../library/maintenance/runStorageMaintenance'

const MAINTENANCE_DELAY_MS = 1500

/**
 * Cleans the stores shortly from now, unless `runStorageMaintenance` finds that it is too early, until the answered
 * function stops it.
 */
export function scheduleStorageMaintenance(
  parameters: Omit<StorageMaintenanceParameters, 'shouldContinue'>,
): () => void {
  let isCancelled = false
  const timer = setTimeout(
    () => void maintainStorage({ ...parameters, shouldContinue: () => !isCancelled }),
    MAINTENANCE_DELAY_MS,
  )
  return () => {
    isCancelled = true
    clearTimeout(timer)
  }
}

async function maintainStorage(parameters: StorageMaintenanceParameters) {
  try {
    const report = await runStorageMaintenance(parameters)
    // The end of the application is the last that its log tells.
    if (report.skipped || !parameters.shouldContinue?.()) return
    const removedMegabytes = Math.round(report.removedBytes / 1024 / 1024)
    parameters.logger.info('storage.maintenance.completed', { ...report, removedMegabytes })
  } catch {
    // The run has logged why.
  }
}
