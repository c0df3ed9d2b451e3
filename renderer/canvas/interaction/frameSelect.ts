import type { CanvasElement } from '../../canvascore/model/canvasElement'
import type { Point } from '../camera/viewportGeometry'

/** The rubber band from the corner where it began to the pointer, in world units. */
export interface FrameSelect {
  readonly x1: number
  readonly y1: number
  readonly x2: number
  readonly y2: number
}

export function beginFrame({ x, y }: Point): FrameSelect {
  return { x1: x, y1: y, x2: x, y2: y }
}

/** The images that the band covers in part. Touching is not enough. */
export function findFramedIds(
  { x1, y1, x2, y2 }: FrameSelect,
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
