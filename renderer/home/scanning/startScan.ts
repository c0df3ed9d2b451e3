import { forgetPreviewsWithCompanions } from '../../canvascore/previews/useCanvasNodePreview'
import { desktopApi } from '../../shell/desktopApi'
import { closeError, showError } from '../../shell/messages/showMessage'
import { appStore, isOpenSpace, showScan } from '../appStore'

const UNREADABLE = '目录暂时无法读取，请确认目录仍在原位置'

/** Spaces scanned since the window opened. The library watches their folders, so they stay up to date. */
const scannedSpaces = new Set<string>()

export function markScanned(projectId: string): void {
  scannedSpaces.add(projectId)
}

/** Nobody has watched the space for a while, so all of it has to be looked at again. */
export function forgetScanned(projectId: string): void {
  scannedSpaces.delete(projectId)
  forgetPreviewsWithCompanions(projectId)
}

export function hasBeenScanned(projectId: string): boolean {
  return scannedSpaces.has(projectId)
}

/** Scans a space unless that has been done. Answers false when its folder cannot be scanned. */
export async function startScan(projectId: string, { force = false } = {}): Promise<boolean> {
  if (force) forgetScanned(projectId)
  if (scannedSpaces.has(projectId)) return true
  closeError(UNREADABLE)
  try {
    const job = await desktopApi.startProjectScan(projectId)
    // The scan may have reported more by now.
    if (appStore.getState().scanJobs.get(projectId)?.id !== job.id) {
      appStore.setState(({ scanJobs }) => ({ scanJobs: new Map(scanJobs).set(projectId, job) }))
    }
    if (isOpenSpace(projectId)) appStore.setState({ isDirectoryMissing: false })
    return true
  } catch {
    showScan(projectId, false)
    const isTold = await checkDirectory(projectId)
    // Who has asked for the scan gets an answer of its own.
    if (force || !isTold) showError(UNREADABLE)
    return false
  }
}

/** Says so in the open space when its folder is gone, and answers whether it does. */
export async function checkDirectory(projectId: string): Promise<boolean> {
  const status = await desktopApi.checkProjectDirectory(projectId).catch(() => undefined)
  const isDirectoryMissing = status?.available === false
  // Once it is back, its files have to be looked at again.
  if (isDirectoryMissing) forgetScanned(projectId)
  if (!isOpenSpace(projectId)) return false
  appStore.setState({ isDirectoryMissing })
  if (!isDirectoryMissing) closeError(UNREADABLE)
  return isDirectoryMissing
}
