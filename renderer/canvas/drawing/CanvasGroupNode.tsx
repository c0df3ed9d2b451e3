import type { Context } from 'konva/lib/Context'
import { memo } from 'react'
import { Group, Shape } from 'react-konva/lib/ReactKonvaCore'
import type { CanvasGroupElement } from '../../canvascore/model/canvasElement'
import { useAppLanguage } from '../../shell/language/appLanguage'
import { t } from '../../shell/language/t'
import type { DrawingTheme } from '../../shell/theme/useDrawingTheme'
import { ELEMENT_PARTS } from '../interaction/elementParts'
import { fitText } from './canvasText'
import { CANVAS_NODE_CORNER_RADIUS, drawRing } from './elementBadges'

export interface CanvasGroupNodeProps {
  readonly element: CanvasGroupElement
  readonly isSelected: boolean
  readonly isHovered: boolean
  readonly isDimmed: boolean
  readonly isDraggable: boolean
  readonly theme: DrawingTheme
}

const TITLE_LEFT = 25
const DOT = { x: 12, radius: 4 }

/** A framed group, as older boards hold them. */
export const CanvasGroupNode = memo(function CanvasGroupNode({
  element: { id, x, y, width, height, rotation, group },
  isSelected,
  isHovered,
  isDimmed,
  isDraggable,
  theme,
}: CanvasGroupNodeProps) {
  useAppLanguage()
  const isRoot = group.role === 'asset-root'
  const count = group.itemCount === undefined ? '' : ` · ${t('{0} 项', group.itemCount)}`
  const title = isRoot ? group.title : group.title + count

  const draw = ({ _context: context }: Context) => {
    const { colors, font } = theme
    if (isRoot) {
      context.beginPath()
      context.roundRect(0, 0, width, height, CANVAS_NODE_CORNER_RADIUS)
      context.fillStyle = colors.fill
      context.fill()
      context.strokeStyle = isHovered ? colors.faintText : colors.line
      context.stroke()
      if (isSelected) drawRing(context, { x: 0, y: 0, width, height }, 1, theme)
    }
    context.beginPath()
    context.arc(DOT.x, height / 2, DOT.radius, 0, 2 * Math.PI)
    context.fillStyle = isSelected ? colors.chosen : colors.quietText
    context.fill()
    const titleFont = `600 ${isRoot ? 13 : 11}px ${font}`
    context.font = titleFont
    context.textBaseline = 'middle'
    context.fillStyle = colors.text
    context.fillText(fitText(context, titleFont, title, width - 36), TITLE_LEFT, height / 2)
  }
  return (
    <Group id={id} x={x} y={y} rotation={rotation} opacity={isDimmed ? 0.55 : 1} draggable={isDraggable}>
      <Shape
        name={ELEMENT_PARTS.group}
        width={width}
        height={height}
        fill="black"
        sceneFunc={draw}
        hitFunc={(context, shape) => {
          context.beginPath()
          context.rect(0, 0, width, height)
          context.fillStrokeShape(shape)
        }}
      />
    </Group>
  )
})
