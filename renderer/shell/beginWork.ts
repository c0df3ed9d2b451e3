import { desktopApi } from './desktopApi'

let running = 0

/**
 * For what would end half-way with this page: the window isn't loaded anew, and closes only when told twice, until the
 * answered function has been called.
 */
export function beginWork(): () => void {
  change(1)
  return () => change(-1)
}

function change(by: number): void {
  const wasWorking = running > 0
  running += by
  if (running > 0 !== wasWorking) desktopApi.setWorking(running > 0).catch(() => {})
}
