const FIRST_PAUSE_MS = 3000

/**
 * Asks again for a film or a sound that could not be read, since its disk may have had to wake up. The pause is as long
 * as the time since the first try, so that a file that can never be read is asked ever more seldom.
 */
export function askLater(ask: () => void, firstTry: number): ReturnType<typeof setTimeout> {
  return setTimeout(ask, Math.max(FIRST_PAUSE_MS, performance.now() - firstTry))
}
