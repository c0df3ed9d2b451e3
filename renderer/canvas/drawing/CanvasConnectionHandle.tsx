import type { Context } from 'konva/lib/Context'
import type { Shape as ShapeNode } from 'konva/lib/Shape'
import { Group, Shape } from 'react-konva/lib/ReactKonvaCore'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import type { DrawingTheme } from '../../shell/theme/useDrawingTheme'
import { getInputPortPosition, getOutputPortPosition, PORT_RADIUS } from '../camera/connectorGeometry'
import { clearNodeHover, handleStartConnection, setNodeHover } from '../interaction/canvasInteraction'

const HIT_RADIUS = 16

export interface CanvasConnectionHandleProps {
  readonly element: CanvasImageElement
  readonly theme: DrawingTheme
}

/** The two ports of an element. A connector is drawn from the one at its right. */
export function CanvasConnectionHandle({ element, theme }: CanvasConnectionHandleProps) {
  const dot = ({ _context: context }: Context) => {
    context.beginPath()
    context.arc(0, 0, PORT_RADIUS, 0, 2 * Math.PI)
    context.fillStyle = theme.colors.text
    context.fill()
  }
  return (
    <Group onMouseEnter={() => setNodeHover(element.id)} onMouseLeave={() => clearNodeHover(element.id)}>
      <Shape {...getInputPortPosition(element)} listening={false} sceneFunc={dot} />
      <Shape
        {...getOutputPortPosition(element)}
        fill="black"
        sceneFunc={dot}
        hitFunc={(context: Context, shape: ShapeNode) => {
          context.beginPath()
          context.arc(0, 0, HIT_RADIUS, 0, 2 * Math.PI, false)
          context.fillStrokeShape(shape)
        }}
        onMouseDown={(event) => handleStartConnection(element, event)}
      />
    </Group>
  )
}
