import type { Context } from 'konva/lib/Context'
import type { KonvaEventObject } from 'konva/lib/Node'
import type { Shape as ShapeNode } from 'konva/lib/Shape'
import { Shape } from 'react-konva/lib/ReactKonvaCore'
import type { Box } from '../../canvascore/layout/bounds'
import type { DrawingTheme } from '../../shell/theme/useDrawingTheme'
import { canvasCamera } from '../camera/viewportMotion'
import { drawCheckMark, drawPendingMark, getCheckMark, getPendingMark, type RoundMark } from './elementBadges'

// Only these marks are shapes of their own: they take the pointer from the picture.

interface MarkProps {
  readonly box: Box
  readonly theme: DrawingTheme
}

export interface CheckMarkProps extends MarkProps {
  readonly isSelected: boolean
  onToggle(): void
}

export function CheckMark({ box, theme, isSelected, onToggle }: CheckMarkProps) {
  const read = () => getCheckMark(box, canvasCamera.getState().live.scale)
  const toggle = (event: KonvaEventObject<MouseEvent | TouchEvent>) => {
    event.cancelBubble = true
    if (isPrimary(event)) onToggle()
  }
  return (
    <Shape
      name="canvas-element-check"
      fill="black"
      sceneFunc={(context: Context) => drawCheckMark(context._context, read(), isSelected, theme)}
      hitFunc={(context: Context, shape: ShapeNode) => traceHit(context, shape, read())}
      onMouseDown={keepFromStage}
      onTouchStart={keepFromStage}
      onClick={toggle}
      onTap={toggle}
      onMouseEnter={(event) => setCursor(event, 'pointer')}
      onMouseLeave={(event) => setCursor(event, '')}
    />
  )
}

export interface PendingMarkProps extends MarkProps {
  readonly isBelowCheck: boolean
}

/** Clicking it is clicking the picture. */
export function PendingMark({ box, theme, isBelowCheck }: PendingMarkProps) {
  const read = () => getPendingMark(box, canvasCamera.getState().live.scale, isBelowCheck)
  return (
    <Shape
      fill="black"
      sceneFunc={(context: Context) => drawPendingMark(context._context, read(), theme)}
      hitFunc={(context: Context, shape: ShapeNode) => traceHit(context, shape, read())}
      onMouseEnter={(event) => setCursor(event, 'help')}
      onMouseLeave={(event) => setCursor(event, '')}
    />
  )
}

/** The library tells of clicks with any button. */
export function isPrimary({ evt }: KonvaEventObject<MouseEvent | TouchEvent>): boolean {
  return !('button' in evt) || evt.button === 0
}

function keepFromStage(event: KonvaEventObject<MouseEvent | TouchEvent>) {
  event.cancelBubble = true
}

function setCursor({ target }: KonvaEventObject<MouseEvent>, cursor: string) {
  const container = target.getStage()?.container()
  if (container) container.style.cursor = cursor
}

function traceHit(context: Context, shape: ShapeNode, { center, radius }: RoundMark) {
  context.beginPath()
  context.arc(center.x, center.y, radius * 1.3, 0, 2 * Math.PI, false)
  context.fillStrokeShape(shape)
}
