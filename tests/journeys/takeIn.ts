import type { Page } from 'playwright-core'
import { SIGHT_MILLISECONDS } from '../../renderer/shell/kit/lateStrikes'

/** Waits as long as people take to see what has opened: a key that comes sooner was struck for what stood there before. */
export function takeIn(page: Page): Promise<void> {
  return page.evaluate(
    (time) => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, time))),
    SIGHT_MILLISECONDS + 50,
  )
}
