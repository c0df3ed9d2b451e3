import type { Page } from 'playwright-core'

declare global {
  /** Ends at once what a patient page still waits for. */
  var losePatience: () => void
}

/** How long journeys wait for anything: a busy machine takes many times as long, and only a fault uses it up. */
export const PATIENCE_MILLISECONDS = 90_000
/** The same after a test has failed: what builds on it would wait in vain, one test after the other. */
const SHORT_PATIENCE_MILLISECONDS = 10_000

let patience = PATIENCE_MILLISECONDS
const followers = new Set<(milliseconds: number) => void>()

export function getPatience(): number {
  return patience
}

/** Tells how long to wait, now and whenever that changes. */
export function followPatience(follow: (milliseconds: number) => void): void {
  followers.add(follow)
  follow(patience)
}

export function shortenPatience(): void {
  patience = SHORT_PATIENCE_MILLISECONDS
  for (const follow of followers) follow(patience)
}

/** After so long, pages give up a film's first picture, or what they draw or read of another file. */
const LIMITS = [4_000, 30_000]

/** Lets a page draw for as long as the journey waits for it. */
export function makePatient(page: Page): Promise<void> {
  return page.evaluate(
    ({ limits, patience }) => {
      const { setTimeout: wait, setInterval: repeat, clearTimeout: forget } = window
      const stretch = (time = 0) => (limits.includes(time) ? patience : time)
      const waiting = new Map<number, () => void>()
      Object.assign(window, {
        setTimeout(run: (...values: unknown[]) => void, time = 0, ...values: unknown[]) {
          const timer = wait(run, stretch(time), ...values)
          if (stretch(time) !== time) waiting.set(timer, () => run(...values))
          return timer
        },
        setInterval: (run: () => void, time?: number) => repeat(run, stretch(time)),
        clearTimeout(timer: number) {
          waiting.delete(timer)
          forget(timer)
        },
        losePatience() {
          for (const run of waiting.values()) run()
        },
      })
    },
    { limits: LIMITS, patience: PATIENCE_MILLISECONDS },
  )
}
