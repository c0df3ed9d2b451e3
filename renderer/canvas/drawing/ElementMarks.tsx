import type { Context } from 'konva/lib/Context'
import type { Shape as ShapeNode } from 'konva/lib/Shape'
import { Shape } from 'react-konva/lib/ReactKonvaCore'
import type { Box } from '../../canvascore/layout/bounds'
import type { DrawingTheme } from '../../shell/theme/useDrawingTheme'
import { canvasCamera } from '../camera/viewportMotion'
import { ELEMENT_PARTS } from '../interaction/elementParts'
import { drawCheckMark, drawPendingMark, getCheckMark, getPendingMark, type RoundMark } from './elementBadges'

// Only these marks are shapes of their own: they take the pointer from the picture.

interface MarkProps {
  readonly box: Box
  readonly theme: DrawingTheme
}

export function CheckMark({ box, theme, isSelected }: MarkProps & { readonly isSelected: boolean }) {
  const read = () => getCheckMark(box, canvasCamera.getState().live.scale)
  return (
    <Shape
      name={ELEMENT_PARTS.check}
      fill="black"
      sceneFunc={(context: Context) => drawCheckMark(context._context, read(), isSelected, theme)}
      hitFunc={(context: Context, shape: ShapeNode) => traceHit(context, shape, read())}
    />
  )
}

export function PendingMark({ box, theme, isBelowCheck }: MarkProps & { readonly isBelowCheck: boolean }) {
  const read = () => getPendingMark(box, canvasCamera.getState().live.scale, isBelowCheck)
  return (
    <Shape
      name={ELEMENT_PARTS.pending}
      fill="black"
      sceneFunc={(context: Context) => drawPendingMark(context._context, read(), theme)}
      hitFunc={(context: Context, shape: ShapeNode) => traceHit(context, shape, read())}
    />
  )
}

function traceHit(context: Context, shape: ShapeNode, { center, radius }: RoundMark) {
  context.beginPath()
  context.arc(center.x, center.y, radius * 1.3, 0, 2 * Math.PI, false)
  context.fillStrokeShape(shape)
}
