/** What one event may enlarge at most: a notch of a mouse's wheel. */
const MOST = 1.15
const LINE = 16

/**
 * By which factor a turn of the wheel enlarges. A pinch comes as many small turns, of which each has its share, so that
 * the content follows the fingers.
 */
export function readWheelZoom({ deltaY, deltaMode }: Pick<WheelEvent, 'deltaY' | 'deltaMode'>): number {
  const delta = deltaMode === 0 ? deltaY : deltaY * LINE
  return Math.min(MOST, Math.max(1 / MOST, Math.exp(-delta / 100)))
}
