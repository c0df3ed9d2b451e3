import { type RefObject, useLayoutEffect } from 'react'

/**
 * A surface takes the focus when it opens, unless a field in it has done so, and gives it back when it closes.
 * `mounted` tells that the surface is in the page.
 */
export function useDialogFocus(
  surface: RefObject<HTMLElement | null>,
  open: boolean,
  mounted: boolean,
): void {
  useLayoutEffect(() => {
    if (!open) return
    const before = document.activeElement
    return () => {
      const now = document.activeElement
      const isLost = !now || now === document.body || surface.current?.contains(now)
      if (isLost && before instanceof HTMLElement && before.isConnected) before.focus({ preventScroll: true })
    }
  }, [open, surface])

  useLayoutEffect(() => {
    if (!open || !mounted) return
    const panel = surface.current
    if (!panel?.contains(document.activeElement)) panel?.focus({ preventScroll: true })
  }, [open, mounted, surface])
}

/** Tab goes round inside the surface. */
export function keepTabInside(surface: HTMLElement | null, event: KeyboardEvent): void {
  if (event.key !== 'Tab' || !surface) return
  const stops = [
    ...surface.querySelectorAll<HTMLElement>('button, input, textarea, select, a[href], [tabindex]'),
  ].filter((element) => element.tabIndex >= 0 && !element.matches(':disabled') && element.checkVisibility())
  const [first] = stops
  const last = stops.at(-1)
  const now = document.activeElement
  const leaves = event.shiftKey ? now === first || now === surface : now === last
  if (surface.contains(now) && !leaves) return
  event.preventDefault()
  const next = event.shiftKey ? last : first
  next?.focus()
}
