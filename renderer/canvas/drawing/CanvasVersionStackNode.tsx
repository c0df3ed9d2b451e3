import type { Context } from 'konva/lib/Context'
import type { Shape as ShapeNode } from 'konva/lib/Shape'
import { memo, useLayoutEffect, useRef, useState } from 'react'
import { Shape } from 'react-konva/lib/ReactKonvaCore'
import { useHtmlImageState } from '../../canvascore/media/useHtmlImageState'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { getCanvasNodeFileBadge } from '../../canvascore/previews/nodePreviewKind'
import type { DrawingTheme } from '../../shell/theme/useDrawingTheme'
import { canvasCamera } from '../camera/viewportMotion'
import { CANVAS_NODE_CORNER_RADIUS } from './elementBadges'
import { FittedPicture } from './FittedPicture'
import { getPicturePlace } from './pictureBox'
import { getPictureSource } from './pictureSource'

export const VERSION_STACK_CARD_WIDTH = 132
export const VERSION_STACK_CARD_HEIGHT = 96

export interface CanvasVersionStackNodeProps {
  readonly x: number
  readonly y: number
  /** The folded image that the card shows. */
  readonly cover: CanvasImageElement
  readonly hiddenCount: number
  readonly theme: DrawingTheme
  onHover?(): void
  onLeave?(): void
  onOpen(): void
}

const PADDING = 6
const PICTURE = {
  width: VERSION_STACK_CARD_WIDTH - 2 * PADDING,
  height: VERSION_STACK_CARD_HEIGHT - 2 * PADDING,
}
/** How far the cards behind reach out. */
const SPREAD = { resting: 6, hovered: 8 }
const PILL = { width: 40, height: 20, x: VERSION_STACK_CARD_WIDTH - 34, y: -7 }

/** The pile beside an image under which its earlier versions lie. A click spreads them out. */
export const CanvasVersionStackNode = memo(
  function CanvasVersionStackNode({
    x,
    y,
    cover,
    hiddenCount,
    theme,
    onHover,
    onLeave,
    onOpen,
  }: CanvasVersionStackNodeProps) {
    const shape = useRef<ShapeNode>(null)
    const [isHovered, setHovered] = useState(false)
    const { image, isPlaceholder } = useHtmlImageState(getPictureSource(cover, 'gallery'))
    const [fitted] = useState(() => new FittedPicture(() => shape.current?.getLayer()?.batchDraw()))
    useLayoutEffect(() => () => fitted.free(), [fitted])

    const draw = ({ _context: context }: Context) => {
      drawCards(context, isHovered, theme)
      if (image && !isPlaceholder) {
        const { box, crop } = getPicturePlace(PICTURE, image, 'contain')
        const { width, height } = box
        context.save()
        context.translate(PADDING + (PICTURE.width - width) / 2, PADDING + box.y)
        const type = getCanvasNodeFileBadge(cover)
        fitted.draw(context, {
          content: cover.src,
          picture: image,
          crop,
          width,
          height,
          isSeeThrough: false,
          type,
          theme,
        })
        context.restore()
      }
      drawCount(context, hiddenCount, theme)
    }
    const hit = (context: Context, shape: ShapeNode) => {
      context.beginPath()
      context.rect(0, 0, VERSION_STACK_CARD_WIDTH, VERSION_STACK_CARD_HEIGHT)
      context.fillStrokeShape(shape)
    }
    return (
      <Shape
        ref={shape}
        name="canvas-version-stack"
        x={x}
        y={y}
        fill="black"
        sceneFunc={draw}
        hitFunc={hit}
        onMouseEnter={() => {
          setHovered(true)
          onHover?.()
        }}
        onMouseLeave={() => {
          setHovered(false)
          onLeave?.()
        }}
        onClick={({ evt }) => evt.button === 0 && onOpen()}
        onTap={onOpen}
      />
    )
  },
  (before, after) =>
    before.x === after.x &&
    before.y === after.y &&
    before.cover === after.cover &&
    before.hiddenCount === after.hiddenCount &&
    before.theme === after.theme,
)

function drawCards(context: CanvasRenderingContext2D, isHovered: boolean, { colors }: DrawingTheme) {
  const spread = isHovered ? SPREAD.hovered : SPREAD.resting
  context.lineWidth = 1 / canvasCamera.getState().live.scale
  context.strokeStyle = isHovered ? colors.faintText : colors.line
  context.fillStyle = colors.ground
  for (const offset of [2 * spread, spread, 0]) {
    context.beginPath()
    context.roundRect(
      offset,
      offset,
      VERSION_STACK_CARD_WIDTH,
      VERSION_STACK_CARD_HEIGHT,
      CANVAS_NODE_CORNER_RADIUS,
    )
    context.fill()
    context.stroke()
  }
}

function drawCount(context: CanvasRenderingContext2D, count: number, { colors, font }: DrawingTheme) {
  context.save()
  context.fillStyle = colors.text
  context.beginPath()
  context.roundRect(PILL.x, PILL.y, PILL.width, PILL.height, PILL.height / 2)
  context.fill()
  context.fillStyle = colors.ground
  context.font = `600 10px ${font}`
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  context.fillText(`+${count}`, PILL.x + PILL.width / 2, PILL.y + PILL.height / 2 + 0.5)
  context.restore()
}
