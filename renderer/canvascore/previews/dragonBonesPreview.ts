import { t } from '../../shell/language/t'
import type { CanvasImageElement } from '../model/canvasElement'
import { companionAddress } from './companionAddress'
import type { DrawPreview } from './drawNodePreview'
import { type LoadFailures, loadBytes, loadPicture } from './loadCompanions'
import {
  createPreviewCanvas,
  drawCanvasBackground,
  drawPreviewHeader,
  SMALL_FONT,
  whiteInk,
} from './previewCard'

const DRAGONBONES_DATA_MAX_BYTES = 16 * 1024 * 1024
const FAILURES: LoadFailures = { unread: 'DragonBones 数据读取失败', tooLarge: 'DragonBones 数据过大' }

const PICTURE_NAME = /\.(?:png|jpe?g|webp)$/i
/** Where the texture atlas is shown. */
const PICTURE_BOX = { x: 28, y: 76, width: 584, height: 270 }

/** A card that tells of a figure: its texture atlas, how many skeletons it has, and their version. */
export const renderDragonBonesPreview: DrawPreview = async (element, address, signal) => {
  const bytes = await loadBytes(address, DRAGONBONES_DATA_MAX_BYTES, FAILURES, signal)
  const data: unknown = JSON.parse(new TextDecoder().decode(bytes))
  if (typeof data !== 'object' || data === null) throw new Error('DragonBones 数据格式错误')
  const canvas = createPreviewCanvas()
  const context = canvas.getContext('2d')
  if (!context) return null
  const texture = await findTexture(element, address, data, signal)
  drawCanvasBackground(context)
  drawPreviewHeader(context, 'DragonBones')
  if (texture) {
    const { x, y, width, height } = PICTURE_BOX
    const scale = Math.min(width / texture.width, height / texture.height, 1)
    const [shownWidth, shownHeight] = [texture.width * scale, texture.height * scale]
    context.drawImage(
      texture,
      x + (width - shownWidth) / 2,
      y + (height - shownHeight) / 2,
      shownWidth,
      shownHeight,
    )
    texture.close()
  } else {
    context.fillStyle = whiteInk(0.07)
    context.fillRect(28, 84, 584, 238)
    context.textAlign = 'center'
    drawLabel(context, t('未找到对应的纹理图集'), 320, 205, 0.42)
    drawLabel(context, t('请将 _tex.png 与骨骼文件放在同一目录'), 320, 236, 0.28)
    context.textAlign = 'left'
  }
  const { armature, version } = data as { armature?: unknown; version?: unknown }
  const count = Array.isArray(armature) ? armature.length : 0
  const versionText = typeof version === 'string' ? version : t('未知版本')
  drawLabel(context, t('骨架 {0} 个  ·  数据版本 {1}', count, versionText), 28, 362, 0.56)
  drawLabel(context, t('节点显示纹理图集 · 点击打开查看动画'), 28, 392, 0.3)
  return canvas
}

/** The picture that the data names, or one that is named after the file. */
async function findTexture(
  element: CanvasImageElement,
  address: string,
  data: object,
  signal: AbortSignal,
): Promise<ImageBitmap | undefined> {
  const path = element.asset.sourceRelativePath ?? ''
  const stem = path.slice(path.lastIndexOf('/') + 1).replace(/(?:_ske|_skeleton)?\.json$/i, '')
  const names = [findPictureName(data), ...['_tex', '_texture', ''].map((end) => `${stem}${end}.png`)]
  for (const name of new Set(names)) {
    if (!name) continue
    try {
      return await loadPicture(companionAddress(element, address, name), 'DragonBones 纹理读取失败', signal)
    } catch {
      signal.throwIfAborted()
    }
  }
  return undefined
}

/** The first name of a picture anywhere in the data. */
function findPictureName(data: unknown): string | undefined {
  if (typeof data === 'string') return PICTURE_NAME.test(data) ? data : undefined
  if (typeof data !== 'object' || data === null) return undefined
  for (const value of Object.values(data)) {
    const found = findPictureName(value)
    if (found) return found
  }
  return undefined
}

function drawLabel(
  context: CanvasRenderingContext2D,
  text: string,
  x: number,
  y: number,
  opacity: number,
): void {
  context.font = SMALL_FONT
  context.fillStyle = whiteInk(opacity)
  context.fillText(text, x, y)
}
