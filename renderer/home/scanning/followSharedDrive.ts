import { appStore } from '../appStore'
import { startScan } from './startScan'

const STEP = 1000
/** How many steps to rest after a scan. */
const SHORTEST_REST = 25
const LONGEST_REST = 300
/** For each step that a scan has taken, so that large spaces don't keep the drive busy. */
const REST_FACTOR = 10

/** Scans the open space again and again if other computers can change its files unseen. The returned function ends this. */
export function followSharedDrive(): () => void {
  let rest = SHORTEST_REST
  const timer = setInterval(() => {
    const { activeProject, scanJobs } = appStore.getState()
    const scan = activeProject && scanJobs.get(activeProject.id)
    if (!scan?.isShared) return
    if (scan.status === 'running') rest = Math.min(rest + REST_FACTOR, LONGEST_REST)
    else if (rest > 0) rest -= 1
    else if (!document.hidden) {
      rest = SHORTEST_REST
      void startScan(scan.projectId)
    }
  }, STEP)
  return () => clearInterval(timer)
}
