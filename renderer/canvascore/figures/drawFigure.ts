import type { PreviewSource } from '../previews/PreviewSource'
import { NODE_PREVIEW_HEIGHT, NODE_PREVIEW_WIDTH } from '../previews/previewCard'
import { loadSpinePreviewScene } from './loadSpinePreviewScene'

/** A figure as it stands before it moves. */
export async function drawFigure(source: PreviewSource): Promise<ImageBitmap> {
  const scene = await loadSpinePreviewScene(source)
  const canvas = new OffscreenCanvas(NODE_PREVIEW_WIDTH, NODE_PREVIEW_HEIGHT)
  scene.draw(canvas, { zoom: 1, pan: { x: 0, y: 0 }, ratio: 1 })
  return canvas.transferToImageBitmap()
}
