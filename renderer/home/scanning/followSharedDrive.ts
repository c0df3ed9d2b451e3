import { appStore } from '../appStore'
import { startScan } from './startScan'

const STEP = 1000
/** How many steps to rest after a scan. */
const SHORTEST_REST = 25
/** For each step that listing the folders has taken, so that large spaces don't keep the drive busy. */
const REST_FACTOR = 10

/** Scans the open space again and again if other computers can change its files unseen. The returned function ends this. */
export function followSharedDrive(): () => void {
  let projectId = ''
  let rest = 0
  const timer = setInterval(() => {
    const { activeProject, scanJobs } = appStore.getState()
    const scan = activeProject && scanJobs.get(activeProject.id)
    if (!scan?.isShared) return
    if (scan.projectId !== projectId) {
      projectId = scan.projectId
      rest = SHORTEST_REST
    }
    if (scan.status === 'running') rest += scan.phase === 'counting' ? REST_FACTOR : 0
    else if (rest > 0) rest -= 1
    else if (!document.hidden) {
      rest = SHORTEST_REST
      void startScan(scan.projectId)
    }
  }, STEP)
  return () => clearInterval(timer)
}
