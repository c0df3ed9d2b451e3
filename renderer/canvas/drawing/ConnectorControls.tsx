import type { Context } from 'konva/lib/Context'
import type { KonvaEventObject } from 'konva/lib/Node'
import type { Shape as ShapeNode } from 'konva/lib/Shape'
import { useMemo } from 'react'
import { Shape } from 'react-konva/lib/ReactKonvaCore'
import type { CanvasEdge } from '../../canvascore/model/canvasEdge'
import type { DrawingTheme } from '../../shell/theme/useDrawingTheme'
import { getConnectorPathData } from '../camera/connectorGeometry'
import type { Point } from '../camera/viewportGeometry'
import { commitCanvas, deleteEdge, selectElements, setSelectedEdgeId } from '../document/canvasDocument'

const HIT_WIDTH = 16
const BUTTON_RADIUS = 13
/** Between the middles of two buttons. */
const BUTTON_DISTANCE = 32

interface ConnectorControlsProps {
  readonly edge: CanvasEdge
  readonly from: Point
  readonly to: Point
  readonly isSelected: boolean
  readonly theme: DrawingTheme
}

/** Lets a relation be chosen, and then be removed or, where it is a suggestion, accepted. */
export function ConnectorControls({ edge, from, to, isSelected, theme }: ConnectorControlsProps) {
  const path = useMemo(() => new Path2D(getConnectorPathData(from, to)), [from, to])
  const middle = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 }
  const isSuggested = edge.state === 'suggested'
  const select = (event: KonvaEventObject<MouseEvent>) => {
    event.cancelBubble = true
    selectElements([])
    setSelectedEdgeId(edge.id)
  }
  const accept = () =>
    commitCanvas(({ edges }) => ({
      edges: edges.map((other) => (other.id === edge.id ? { ...other, state: 'confirmed' } : other)),
    }))
  return (
    <>
      <Shape
        stroke="black"
        sceneFunc={() => {}}
        hitFunc={({ _context: context }: Context, shape: ShapeNode) => {
          context.lineWidth = HIT_WIDTH
          context.strokeStyle = shape.colorKey
          context.stroke(path)
        }}
        onMouseDown={select}
      />
      {isSelected && isSuggested && (
        <ConnectorButton
          center={{ ...middle, x: middle.x - BUTTON_DISTANCE }}
          sign="✓"
          theme={theme}
          onPress={accept}
        />
      )}
      {isSelected && (
        <ConnectorButton center={middle} sign="×" theme={theme} onPress={() => deleteEdge(edge.id)} />
      )}
    </>
  )
}

interface ConnectorButtonProps {
  readonly center: Point
  readonly sign: string
  readonly theme: DrawingTheme
  onPress(): void
}

function ConnectorButton({ center, sign, theme: { colors, font }, onPress }: ConnectorButtonProps) {
  const trace = (context: CanvasRenderingContext2D) => {
    context.beginPath()
    context.arc(0, 0, BUTTON_RADIUS, 0, 2 * Math.PI)
  }
  return (
    <Shape
      {...center}
      fill="black"
      sceneFunc={({ _context: context }: Context) => {
        trace(context)
        context.fillStyle = colors.ground
        context.fill()
        context.strokeStyle = colors.line
        context.stroke()
        context.fillStyle = colors.text
        context.font = `500 15px ${font}`
        context.textAlign = 'center'
        context.textBaseline = 'middle'
        context.fillText(sign, 0, 1)
      }}
      hitFunc={(context: Context, shape: ShapeNode) => {
        trace(context._context)
        context.fillStrokeShape(shape)
      }}
      onMouseDown={(event) => {
        event.cancelBubble = true
        onPress()
      }}
    />
  )
}
