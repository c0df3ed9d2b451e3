import type { Page } from 'playwright-core'

/** How long journeys wait for anything: a busy machine takes many times as long, and only a fault uses it up. */
export const PATIENCE_MILLISECONDS = 90_000
/** How long they wait after a test has failed: what builds on it would wait in vain, one test after the other. */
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
      const { setTimeout: wait, setInterval: repeat } = window
      const stretch = (time = 0) => (limits.includes(time) ? patience : time)
      Object.assign(window, {
        setTimeout: (run: () => void, time?: number, ...values: unknown[]) =>
          wait(run, stretch(time), ...values),
        setInterval: (run: () => void, time?: number) => repeat(run, stretch(time)),
      })
    },
    { limits: LIMITS, patience: PATIENCE_MILLISECONDS },
  )
}
