import { useLayoutEffect } from 'react'
import { useLatest } from './useLatest'

/** The browser takes the focus from a button that is switched off: it comes back when the work is done. */
export function useReturningFocus(findButton: () => HTMLElement | null | undefined, isOff: boolean): void {
  const latest = useLatest(findButton)
  useLayoutEffect(() => {
    const button = latest.current()
    if (!isOff || document.activeElement !== button) return
    // React hears of no focus before it has drawn, and the menu around the button would close.
    return () =>
      queueMicrotask(() => {
        if (document.activeElement === document.body) button?.focus({ preventScroll: true })
      })
  }, [isOff, latest])
}
