import type { Box } from '../../canvascore/layout/bounds'
import { type CanvasArea, getOrganizedViewport } from './organizedLayout'
import { setViewportImmediate } from './viewportMotion'

/** Shows the head of what has been laid out, where a board is read from. */
export function showHead(images: readonly Box[], area?: CanvasArea, scale?: number): void {
  setViewportImmediate(getOrganizedViewport(images, area, scale))
}
