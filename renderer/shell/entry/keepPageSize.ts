/**
 * A pinch, which comes as a turn of the wheel with Ctrl, enlarges only what zooms by itself. The browser would enlarge
 * the whole page, until its tools have left the window.
 */
export function keepPageSize(): void {
  const keep = (event: WheelEvent) => event.ctrlKey && event.preventDefault()
  window.addEventListener('wheel', keep, { capture: true, passive: false })
}
