import type { Locator } from 'playwright-core'

/**
 * Waits for an element's transitions. On a busy machine, one may stand still at its start for a while, which Playwright
 * takes for its end.
 */
export function comeToRest(locator: Locator): Promise<void> {
  return locator.evaluate(async (element) => {
    const transitions = element
      .getAnimations({ subtree: true })
      .filter((animation) => animation instanceof CSSTransition)
    await Promise.allSettled(transitions.map(({ finished }) => finished))
  })
}
