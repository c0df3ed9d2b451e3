import type { Layer } from 'konva/lib/Layer'
import { drawInFrame } from '../camera/frames'
import { type CanvasCamera, canvasCamera } from '../camera/viewportMotion'

/**
 * Keeps a layer where the camera looks. It is drawn at most once a frame, and in the frame that moves the camera: the
 * library itself would draw it one frame late, and once more for each change. Answers the function that ends this.
 */
export function followCamera(layer: Layer): () => void {
  const draw = () => layer.draw()
  layer.batchDraw = () => {
    drawInFrame(draw)
    return layer
  }
  const place = ({ live: { x, y, scale } }: CanvasCamera) => {
    layer.setAttrs({ x, y, scaleX: scale, scaleY: scale })
  }
  place(canvasCamera.getState())
  return canvasCamera.subscribe((camera, before) => {
    if (camera.live !== before.live) place(camera)
  })
}
