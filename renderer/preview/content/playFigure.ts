import type { SpinePreviewScene } from '../../canvascore/previews/SpinePreviewScene'
import { previewStore } from '../previewStore'

/** A finer canvas takes longer to draw than its sharpness is worth. */
const MOST_PIXEL_RATIO = 2
/** After a pause of the whole page, a figure goes on where it was, in seconds. */
const LONGEST_STEP = 0.05

/** Keeps a figure drawn as the preview says: where, how large, and moving while it plays. Answers how to stop. */
export function playFigure(scene: SpinePreviewScene, canvas: HTMLCanvasElement): () => void {
  let frame = 0
  let last = 0
  const draw = () => scene.draw(canvas, previewStore.getState())
  const move = (now: number) => {
    scene.advance(Math.min(LONGEST_STEP, Math.max(0, (now - last) / 1000)))
    last = now
    draw()
    frame = requestAnimationFrame(move)
  }
  const follow = () => {
    const { isPlaying } = previewStore.getState()
    if (isPlaying && frame === 0) {
      last = performance.now()
      frame = requestAnimationFrame(move)
    } else if (!isPlaying) {
      cancelAnimationFrame(frame)
      frame = 0
      draw()
    }
  }
  const resize = () => {
    const ratio = Math.min(devicePixelRatio, MOST_PIXEL_RATIO)
    canvas.width = Math.max(1, Math.round(canvas.clientWidth * ratio))
    canvas.height = Math.max(1, Math.round(canvas.clientHeight * ratio))
    draw()
  }
  resize()
  const resizes = new ResizeObserver(resize)
  resizes.observe(canvas)
  const unsubscribe = previewStore.subscribe(follow)
  return () => {
    cancelAnimationFrame(frame)
    resizes.disconnect()
    unsubscribe()
  }
}
