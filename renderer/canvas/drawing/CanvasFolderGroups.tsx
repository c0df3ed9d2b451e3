import type { Context } from 'konva/lib/Context'
import { memo, useMemo } from 'react'
import { Shape } from 'react-konva/lib/ReactKonvaCore'
import { FOLDER_FRAME_HORIZONTAL_PADDING, FOLDER_FRAME_TOP_SPACE } from '../../canvascore/layout/nodeMetrics'
import type { CanvasElement } from '../../canvascore/model/canvasElement'
import type { CanvasGroupKey } from '../../canvascore/organize/sortPreference'
import { useAppLanguage } from '../../shell/language/appLanguage'
import { t } from '../../shell/language/t'
import type { DrawingTheme } from '../../shell/theme/useDrawingTheme'
import { canvasCamera } from '../camera/viewportMotion'
import { buildFolderFrames, type FolderFrame, type FolderFrameStatus } from './buildFolderFrames'
import { fitText, measureText } from './canvasText'
import { getMarkScale } from './elementBadges'
import { getCanvasRenderBounds, isCanvasRectInRenderBounds } from './renderWindow'

export interface CanvasFolderGroupsProps {
  readonly elements: readonly CanvasElement[]
  readonly folderScope?: string | null
  readonly groupKey?: CanvasGroupKey
  readonly theme: DrawingTheme
}

const FOLDER_FRAME_CORNER_RADIUS = 4
const TITLE_HEIGHT = 15
const TITLE_MIDDLE = 26
/** Side of the square that tells a folder's status. */
const ACCENT_SIZE = 7

const accents: Readonly<Record<FolderFrameStatus, keyof DrawingTheme['colors']>> = {
  inbox: 'notice',
  archive: 'faintText',
  reference: 'success',
  default: 'quietText',
}

/** The frames of folders and groups. They lie behind everything else and don't take the pointer. */
export const CanvasFolderGroups = memo(function CanvasFolderGroups({
  elements,
  folderScope,
  groupKey,
  theme,
}: CanvasFolderGroupsProps) {
  const language = useAppLanguage()
  // biome-ignore lint/correctness/useExhaustiveDependencies: titles are in the present language.
  const frames = useMemo(
    () => buildFolderFrames(elements, { folderScope, groupKey }),
    [elements, folderScope, groupKey, language],
  )
  const draw = ({ _context: context }: Context) => {
    const { live, size } = canvasCamera.getState()
    const bounds = getCanvasRenderBounds(live, size, 0)
    for (const frame of frames) {
      if (isCanvasRectInRenderBounds(frame, bounds)) drawFolderFrame(context, frame, live.scale, theme)
    }
  }
  return <Shape listening={false} sceneFunc={draw} />
})

function drawFolderFrame(
  context: CanvasRenderingContext2D,
  { x, y, width, height, title, status, assetCount }: FolderFrame,
  scale: number,
  { colors, font }: DrawingTheme,
) {
  const accent = colors[accents[status]]
  context.fillStyle = `color-mix(in srgb, ${colors.ground}, ${accent} 5%)`
  context.beginPath()
  context.roundRect(x, y, width, height, FOLDER_FRAME_CORNER_RADIUS)
  context.fill()

  // Titles keep their size on the screen as long as the space above the pictures holds them.
  const titleScale = Math.min(getMarkScale(scale), FOLDER_FRAME_TOP_SPACE / TITLE_HEIGHT)
  const middle = Math.min(TITLE_MIDDLE * titleScale, FOLDER_FRAME_TOP_SPACE / 2)
  context.save()
  context.translate(x + FOLDER_FRAME_HORIZONTAL_PADDING, y + middle)
  context.scale(titleScale, titleScale)
  context.fillStyle = accent
  context.beginPath()
  context.roundRect(0, -ACCENT_SIZE / 2, ACCENT_SIZE, ACCENT_SIZE, 2)
  context.fill()

  context.textBaseline = 'middle'
  const countFont = `450 10px ${font}`
  const titleFont = `600 12px ${font}`
  context.font = countFont
  const count = t('{0} 个', assetCount)
  const countWidth = measureText(context, countFont, count)
  context.font = titleFont
  const left = ACCENT_SIZE + 6
  const room = (width - 2 * FOLDER_FRAME_HORIZONTAL_PADDING) / titleScale - left
  const shown = fitText(context, titleFont, title, Math.max(40, room - countWidth - 8))
  context.fillStyle = colors.text
  context.fillText(shown, left, 0)
  const titleWidth = measureText(context, titleFont, shown)
  if (titleWidth + 8 + countWidth <= room) {
    context.font = countFont
    context.fillStyle = colors.faintText
    context.fillText(count, left + titleWidth + 8, 0.5)
  }
  context.restore()
}
