import type { CanvasElement } from '../../canvascore/model/canvasElement'

/** Between what stands on the board and what comes later, in world units. */
export const CANVAS_SCAN_APPEND_GAP = 96

/** Adds elements below all others. Among themselves they stay as they were laid out. */
export function appendBelow(
  elements: readonly CanvasElement[],
  added: readonly CanvasElement[],
): readonly CanvasElement[] {
  if (added.length === 0) return elements
  if (elements.length === 0) return added
  let bottom = Number.NEGATIVE_INFINITY
  let top = Number.POSITIVE_INFINITY
  for (const { y, height } of elements) bottom = Math.max(bottom, y + height)
  for (const { y } of added) top = Math.min(top, y)
  const distance = bottom + CANVAS_SCAN_APPEND_GAP - top
  return [...elements, ...added.map((element) => ({ ...element, y: element.y + distance }))]
}
