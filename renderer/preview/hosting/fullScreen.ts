import { desktopApi } from '../../shell/desktopApi'
import { windowStore } from '../../shell/windowStore'

/** Full screen that began in the preview ends with it; one from before stays. */
let beganHere = false

export async function toggleFullScreen(): Promise<void> {
  beganHere = !windowStore.getState().isFullScreen
  await desktopApi.setFullScreen(beganHere)
}

/** Answers whether there was one to end. */
export function endOwnFullScreen(): boolean {
  const isOwn = beganHere && windowStore.getState().isFullScreen
  beganHere = false
  if (isOwn) desktopApi.setFullScreen(false).catch(() => {})
  return isOwn
}
