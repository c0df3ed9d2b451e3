import type { PointerEvent as ReactPointerEvent } from 'react'

/** From a press on a handle until it is let go, `move` hears where the pointer is, wherever that goes. */
export function followPointer(
  press: ReactPointerEvent<HTMLElement>,
  move: (event: PointerEvent) => void,
  end: () => void = () => {},
): void {
  press.preventDefault()
  try {
    press.currentTarget.setPointerCapture(press.pointerId)
  } catch {
    // The pointer has gone already; its next press ends what this one has begun.
  }
  const following = new AbortController()
  // On the window, since the handle may leave the page meanwhile, as the edge of a sidebar does that folds away.
  const listen = (
    type: 'pointermove' | 'pointerup' | 'pointercancel',
    hear: (event: PointerEvent) => void,
  ) => {
    const hearThisPointer = (event: PointerEvent) => event.pointerId === press.pointerId && hear(event)
    window.addEventListener(type, hearThisPointer, { capture: true, signal: following.signal })
  }
  const stop = () => {
    following.abort()
    end()
  }
  listen('pointermove', move)
  listen('pointerup', stop)
  listen('pointercancel', stop)
}
