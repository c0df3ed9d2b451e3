import { desktopApi } from './desktopApi'

let running = 0

/**
 * Protects work that would be lost with this page, or with the application: until the returned function is called, the
 * main window only closes when asked twice, and doesn't reload if the work is its own.
 */
export function beginWork(): () => void {
  change(1)
  return () => change(-1)
}

/** Whether this page imports, deletes or saves files at present. */
export function isWorking(): boolean {
  return running > 0
}

function change(by: number): void {
  const wasWorking = running > 0
  running += by
  if (running > 0 !== wasWorking) desktopApi.setWorking(running > 0).catch(() => {})
}
