import type { VirtualRange } from '../../canvascore/layout/virtualRangeIndex'
import type { FileManagerScrollState } from './scrollSource'

export interface ScrollVelocity {
  /** Pixels per millisecond, downwards above 0. */
  readonly velocity: number
  readonly direction: -1 | 0 | 1
  readonly lastTop: number
  readonly lastTime: number
}

/** Ranges begin and end at multiples of this, so that most scrolling draws nothing. */
const RANGE_STEP = 240
/** Milliseconds of travel that are drawn ahead. */
const TRAVEL_AHEAD = 120

/** Evens out the speed between two looks at a scroller. */
export function recordScrollVelocity(top: number, time: number, last?: ScrollVelocity): ScrollVelocity {
  if (!last) return { velocity: 0, direction: 0, lastTop: top, lastTime: time }
  const way = top - last.lastTop
  const velocity = 0.3 * last.velocity + (0.7 * way) / Math.max(1, time - last.lastTime)
  const direction = way > 1 ? 1 : way < -1 ? -1 : last.direction
  return { velocity, direction, lastTop: top, lastTime: time }
}

/**
 * The part of a collection to draw, from its own top: the view with a view's height to both sides, and up to twice
 * that in the direction of a fast scroll.
 */
export function getFileManagerVisibleRange(
  { scrollTop, clientHeight }: Pick<FileManagerScrollState, 'scrollTop' | 'clientHeight'>,
  { velocity, direction }: Pick<ScrollVelocity, 'velocity' | 'direction'>,
  content: { readonly top: number; readonly height: number },
): VirtualRange {
  if (content.height <= 0) return { start: 0, end: 0 }
  const ahead = Math.min(2 * clientHeight, clientHeight + Math.abs(velocity) * TRAVEL_AHEAD)
  const viewTop = scrollTop - content.top
  const start = Math.max(0, viewTop - (direction < 0 ? ahead : clientHeight))
  const end = viewTop + clientHeight + (direction > 0 ? ahead : clientHeight)
  return {
    start: Math.floor(start / RANGE_STEP) * RANGE_STEP,
    end: Math.min(content.height, Math.ceil(end / RANGE_STEP) * RANGE_STEP),
  }
}
