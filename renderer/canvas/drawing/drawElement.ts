import type { Box } from '../../canvascore/layout/bounds'
import type { DrawingTheme } from '../../shell/theme/useDrawingTheme'
import { CANVAS_NODE_CORNER_RADIUS, drawFileBadge, drawName, drawPlayMark, drawRing } from './elementBadges'

export interface ElementLook {
  /** Of the picture as it is shown. */
  readonly width: number
  readonly height: number
  readonly picture: ImageBitmap | HTMLCanvasElement | undefined
  /** The part of the picture that is seen; all of it where it is absent. */
  readonly crop: Box | undefined
  /** Stands where there is no picture. */
  readonly caption: string
  /** What shows through the picture comes from a plate, so that black and white icons can both be seen. */
  readonly isSeeThrough: boolean
  readonly isSelected: boolean
  readonly isPlayable: boolean
  readonly type: string
  readonly name: string
  readonly nameRoom: number
}

/** On screen, smaller corners look the same when they are square, and are drawn faster. */
const SMALLEST_CORNER_PX = 1.5

/** Draws a picture with all marks that the pointer doesn't take. */
export function drawElement(
  context: CanvasRenderingContext2D,
  look: ElementLook,
  scale: number,
  theme: DrawingTheme,
): void {
  const box = { x: 0, y: 0, width: look.width, height: look.height }
  drawPicture(context, look, scale, theme)
  drawFileBadge(context, box, look.type, scale, theme)
  if (look.isPlayable) drawPlayMark(context, box)
  if (look.isSelected) drawRing(context, box, scale, theme)
  drawName(context, box, look.name, look.nameRoom, scale, theme)
}

function drawPicture(
  context: CanvasRenderingContext2D,
  { width, height, picture, crop, caption, isSeeThrough }: ElementLook,
  scale: number,
  { colors, font }: DrawingTheme,
) {
  const isRound = CANVAS_NODE_CORNER_RADIUS * scale >= SMALLEST_CORNER_PX
  if (isRound) {
    context.save()
    tracePicture(context, width, height, 0)
    context.clip()
  }
  if (!picture || isSeeThrough) {
    context.fillStyle = picture ? colors.picturePlate : colors.fill
    context.fillRect(0, 0, width, height)
  }
  if (picture) {
    const { x, y, ...seen } = crop ?? { x: 0, y: 0, width: picture.width, height: picture.height }
    context.drawImage(picture, x, y, seen.width, seen.height, 0, 0, width, height)
  } else if (caption) {
    context.font = `450 10px ${font}`
    context.fillStyle = colors.faintText
    context.textAlign = 'center'
    context.textBaseline = 'middle'
    context.fillText(caption, width / 2, height / 2, width)
    context.textAlign = 'start'
  }
  if (!isRound) return
  context.restore()
  context.lineWidth = 1 / scale
  context.strokeStyle = colors.pictureEdge
  tracePicture(context, width, height, 0.5 / scale)
  context.stroke()
}

function tracePicture(context: CanvasRenderingContext2D, width: number, height: number, inset: number) {
  context.beginPath()
  context.roundRect(inset, inset, width - 2 * inset, height - 2 * inset, CANVAS_NODE_CORNER_RADIUS - inset)
}
