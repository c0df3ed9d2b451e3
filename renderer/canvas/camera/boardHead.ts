import type { Box } from '../../canvascore/layout/bounds'
import type { CanvasViewport } from '../../canvascore/model/canvasExport'
import { type CanvasArea, getOrganizedViewport } from './organizedLayout'
import { canvasCamera, setViewportImmediate } from './viewportMotion'

let head: CanvasViewport | undefined

/** Shows the head of what has been laid out, where a board is read from. */
export function showHead(images: readonly Box[], area?: CanvasArea, scale?: number): void {
  head = getOrganizedViewport(images, area, scale)
  setViewportImmediate(head)
}

/** Nobody has moved the board since its head was shown: it may go on showing it when pictures come or the room changes. */
export function isHeadShown(): boolean {
  const { x, y, scale } = canvasCamera.getState().live
  return head !== undefined && x === head.x && y === head.y && scale === head.scale
}
