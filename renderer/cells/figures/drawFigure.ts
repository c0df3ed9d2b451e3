import { createPreviewCanvas } from '../../canvascore/previews/previewCard'
import type { PreviewSource } from '../reading/PreviewSource'
import { loadSpinePreviewScene } from './loadSpinePreviewScene'

/** Draws a figure in its setup pose, unless that is empty. */
export async function drawFigure(source: PreviewSource): Promise<HTMLCanvasElement> {
  const scene = await loadSpinePreviewScene(source)
  scene.avoidEmptyPose()
  const canvas = createPreviewCanvas()
  scene.draw(canvas, { zoom: 1, pan: { x: 0, y: 0 }, ratio: 1 })
  return canvas
}
