import { type Box, getBounds } from '../../canvascore/layout/bounds'
import type { CanvasViewport } from '../../canvascore/model/canvasExport'
import { readCanvasSidebarWidth } from '../../canvascore/projection/sidebarMemory'
import { CANVAS_CONTENT_GUTTER, getCanvasOrganizedTopGap } from '../camera/viewportGeometry'

/** Pixels above a board without images. */
const EMPTY_TOP = 32
const MIN_WIDTH = 180

/** Shows the head of what has been laid out in its own size, in the middle of the room beside the sidebar. */
export function getOrganizedViewport(images: readonly Box[]): CanvasViewport {
  const left = readCanvasSidebarWidth() + CANVAS_CONTENT_GUTTER
  const bounds = getBounds(images)
  if (!bounds) return { x: left, y: EMPTY_TOP, scale: 1 }
  const room = Math.max(MIN_WIDTH, innerWidth - left - CANVAS_CONTENT_GUTTER)
  const space = Math.max(0, room - (bounds.right - bounds.left)) / 2
  return {
    x: left + space - bounds.left,
    y: getCanvasOrganizedTopGap(innerHeight) - bounds.top,
    scale: 1,
  }
}
