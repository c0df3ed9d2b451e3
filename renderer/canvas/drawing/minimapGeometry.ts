import { type Bounds, type Box, getBounds } from '../../canvascore/layout/bounds'
import type { CanvasViewport } from '../../canvascore/model/canvasExport'
import { clamp, type Point, type ViewportSize } from '../camera/viewportGeometry'
import { getCanvasRenderBounds } from './renderWindow'

/** The map's own units, in which it is drawn. */
export const VIEW_WIDTH = 160
export const VIEW_HEIGHT = 84

const WORLD_PADDING = 80
/** A board that is taller than this, for its width, is stretched to the map's whole width. */
const LONG_CANVAS_RATIO = 2.4
const SMALLEST_ELEMENT = 2
const SMALLEST_CAMERA = 4

/** How the board lies on the map. */
export interface MinimapGeometry {
  readonly left: number
  readonly top: number
  readonly scaleX: number
  readonly scaleY: number
  readonly offsetX: number
  readonly offsetY: number
}

/** Nothing for an empty board. */
export function getMinimapGeometry(elements: readonly Box[]): MinimapGeometry | undefined {
  const bounds = getBounds(elements)
  if (!bounds) return undefined
  const left = bounds.left - WORLD_PADDING
  const top = bounds.top - WORLD_PADDING
  const width = bounds.right + WORLD_PADDING - left
  const height = bounds.bottom + WORLD_PADDING - top
  const scaleY = Math.min(VIEW_WIDTH / width, VIEW_HEIGHT / height)
  const scaleX = height / width > LONG_CANVAS_RATIO ? VIEW_WIDTH / width : scaleY
  return {
    left,
    top,
    scaleX,
    scaleY,
    offsetX: (VIEW_WIDTH - width * scaleX) / 2,
    offsetY: (VIEW_HEIGHT - height * scaleY) / 2,
  }
}

export function toMapBox({ x, y, width, height }: Box, geometry: MinimapGeometry): Box {
  return {
    x: geometry.offsetX + (x - geometry.left) * geometry.scaleX,
    y: geometry.offsetY + (y - geometry.top) * geometry.scaleY,
    width: Math.max(SMALLEST_ELEMENT, width * geometry.scaleX),
    height: Math.max(SMALLEST_ELEMENT, height * geometry.scaleY),
  }
}

/** The rectangle on the map for what the camera shows. It stays on the map, and large enough to be seen. */
export function getCameraBox(viewport: CanvasViewport, size: ViewportSize, geometry: MinimapGeometry): Box {
  const view = toMapBounds(getCanvasRenderBounds(viewport, size, 0), geometry)
  const [left, right] = [clamp(view.left, 0, VIEW_WIDTH), clamp(view.right, 0, VIEW_WIDTH)]
  const [top, bottom] = [clamp(view.top, 0, VIEW_HEIGHT), clamp(view.bottom, 0, VIEW_HEIGHT)]
  return {
    x: Math.min(VIEW_WIDTH - SMALLEST_CAMERA, left),
    y: Math.min(VIEW_HEIGHT - SMALLEST_CAMERA, top),
    width: Math.max(SMALLEST_CAMERA, right - left),
    height: Math.max(SMALLEST_CAMERA, bottom - top),
  }
}

/** The camera at the same scale with a point of the map in the middle of the view. */
export function centerOnMapPoint(
  { x, y }: Point,
  { scale }: CanvasViewport,
  size: ViewportSize,
  geometry: MinimapGeometry,
): CanvasViewport {
  const worldX = geometry.left + (x - geometry.offsetX) / geometry.scaleX
  const worldY = geometry.top + (y - geometry.offsetY) / geometry.scaleY
  return { x: size.width / 2 - worldX * scale, y: size.height / 2 - worldY * scale, scale }
}

function toMapBounds({ left, top, right, bottom }: Bounds, geometry: MinimapGeometry): Bounds {
  const { offsetX, offsetY, scaleX, scaleY } = geometry
  return {
    left: offsetX + (left - geometry.left) * scaleX,
    top: offsetY + (top - geometry.top) * scaleY,
    right: offsetX + (right - geometry.left) * scaleX,
    bottom: offsetY + (bottom - geometry.top) * scaleY,
  }
}
