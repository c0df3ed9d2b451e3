import type { CanvasElement } from '../../canvascore/model/canvasElement'
import type { Point } from '../camera/viewportGeometry'

/** The box that chooses pictures, from the corner where it began to the pointer, in world units. */
export interface Marquee {
  readonly x1: number
  readonly y1: number
  readonly x2: number
  readonly y2: number
}

export function beginMarquee({ x, y }: Point): Marquee {
  return { x1: x, y1: y, x2: x, y2: y }
}

/** The images that the box covers in part. Touching is not enough. */
export function findIdsInMarquee(
  { x1, y1, x2, y2 }: Marquee,
  elements: readonly CanvasElement[],
): readonly string[] {
  const [left, right] = x1 < x2 ? [x1, x2] : [x2, x1]
  const [top, bottom] = y1 < y2 ? [y1, y2] : [y2, y1]
  return elements
    .filter(
      ({ kind, x, y, width, height }) =>
        kind === 'image' && x + width > left && x < right && y + height > top && y < bottom,
    )
    .map(({ id }) => id)
}
