import { appStore } from '../appStore'
import { hasBeenScanned, startScan } from './startScan'

const STEP = 1000
/** How many steps to rest after a scan. */
const SHORTEST_REST = 25
/** For each step that listing the folders has taken, so that large spaces don't keep the drive busy. */
const REST_FACTOR = 10

/** Scans the open space again and again if other computers can change its files unseen. The returned function ends this. */
export function followSharedDrive(): () => void {
  let projectId = ''
  let rest = 0
  /** Added if the scan has failed to read a file: a film that finds no room would be read again every half minute. */
  let restAfterFailure = 0
  let fileCount = 0
  const timer = setInterval(() => {
    const { activeProject, scanJobs } = appStore.getState()
    const scan = activeProject && scanJobs.get(activeProject.id)
    if (!scan?.isShared) return
    if (scan.projectId !== projectId) {
      projectId = scan.projectId
      rest = SHORTEST_REST
      restAfterFailure = 0
    }
    if (scan.status === 'running') {
      if (scan.phase === 'counting') rest += REST_FACTOR
      else if (hasBeenScanned(projectId)) restAfterFailure += REST_FACTOR
      return
    }
    // While a colleague copies files, the last one always fails, and people wait for the next.
    if (scan.failedCount > 0 && scan.totalSupportedFileCount === fileCount) rest += restAfterFailure
    fileCount = scan.totalSupportedFileCount
    restAfterFailure = 0
    if (rest > 0) rest -= 1
    else if (!document.hidden) {
      rest = SHORTEST_REST
      void startScan(scan.projectId)
    }
  }, STEP)
  return () => clearInterval(timer)
}
