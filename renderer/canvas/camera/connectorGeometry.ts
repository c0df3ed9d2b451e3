import type { Box } from '../../canvascore/layout/bounds'
import { clamp, type Point } from './viewportGeometry'

export type PortSide = 'left' | 'right' | 'top' | 'bottom'
export type ConnectorDirection = 'horizontal' | 'vertical'

/** Between an element's side and its port, in world units. */
const PORT_OFFSET = 10
export const PORT_RADIUS = 5.5

/** Where a connector meets an element: outside the middle of one of its sides. */
export function getPortPosition({ x, y, width, height }: Box, side: PortSide): Point {
  if (side === 'left') return { x: x - PORT_OFFSET, y: y + height / 2 }
  if (side === 'right') return { x: x + width + PORT_OFFSET, y: y + height / 2 }
  return { x: x + width / 2, y: side === 'top' ? y - PORT_OFFSET : y + height + PORT_OFFSET }
}

export function getOutputPortPosition(element: Box, direction: ConnectorDirection = 'horizontal'): Point {
  return getPortPosition(element, direction === 'vertical' ? 'bottom' : 'right')
}

export function getInputPortPosition(element: Box, direction: ConnectorDirection = 'horizontal'): Point {
  return getPortPosition(element, direction === 'vertical' ? 'top' : 'left')
}

/** The two ports that face each other. */
export function getConnectorPortPositions(
  source: Box,
  target: Box,
  direction: ConnectorDirection = 'horizontal',
): { readonly from: Point; readonly to: Point } {
  const isForward =
    direction === 'vertical'
      ? target.y + target.height / 2 >= source.y + source.height / 2
      : target.x + target.width / 2 >= source.x + source.width / 2
  return isForward
    ? { from: getOutputPortPosition(source, direction), to: getInputPortPosition(target, direction) }
    : { from: getInputPortPosition(source, direction), to: getOutputPortPosition(target, direction) }
}

/** The curve of a connector as the text of an SVG path. */
export function getConnectorPathData(
  from: Point,
  to: Point,
  direction: ConnectorDirection = 'horizontal',
): string {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const isVertical = direction === 'vertical'
  const bend = isVertical ? getBend(dy, dx) : getBend(dx, dy)
  const [x, y] = isVertical ? [0, bend] : [bend, 0]
  return `M ${from.x} ${from.y} C ${from.x + x} ${from.y + y} ${to.x - x} ${to.y - y} ${to.x} ${to.y}`
}

/** The border counts as inside. */
export function isPointInsideElement(point: Point, { x, y, width, height }: Box): boolean {
  return point.x >= x && point.x <= x + width && point.y >= y && point.y <= y + height
}

function getBend(along: number, across: number): number {
  if (along >= 0) return clamp(along * 0.45, 96, 260)
  return -clamp(-along * 0.32 + Math.abs(across) * 0.18, 120, 300)
}
