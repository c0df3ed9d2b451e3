import type { PointerEvent } from 'react'
import { previewStore } from '../previewStore'

/** A shorter way with the pointer down moves nothing. */
const DRAG_DISTANCE = 3

/** Moves the content with the pointer. */
export function startDrag(press: PointerEvent<HTMLElement>): void {
  if (press.button !== 0) return
  press.preventDefault()
  const surface = press.currentTarget
  surface.setPointerCapture(press.pointerId)
  const { pan } = previewStore.getState()
  const dragging = new AbortController()
  const { signal } = dragging
  let isMoved = false
  const move = (event: globalThis.PointerEvent) => {
    const [x, y] = [event.clientX - press.clientX, event.clientY - press.clientY]
    isMoved ||= Math.max(Math.abs(x), Math.abs(y)) > DRAG_DISTANCE
    if (isMoved) previewStore.setState({ pan: { x: pan.x + x, y: pan.y + y } })
  }
  surface.addEventListener('pointermove', move, { signal })
  surface.addEventListener('lostpointercapture', () => dragging.abort(), { signal })
}
