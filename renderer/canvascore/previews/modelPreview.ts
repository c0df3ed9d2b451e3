import { type Object3D, WebGLRenderer } from 'three'
import type { DrawPreview } from './drawNodePreview'
import { disposeModelObject, loadModelObject } from './loadModelObject'
import { createModelCamera, createModelScene, frameModel, placeModel } from './modelScene'
import { createPreviewCanvas, NODE_PREVIEW_HEIGHT, NODE_PREVIEW_WIDTH } from './previewCard'

const GAME_ASSET_PREVIEW_MAX_BYTES = 128 * 1024 * 1024
const GROUND = '#10181c'
/** Between two looks whether a picture is drawn. */
const LOOK_INTERVAL = 4

/** Draws all stills: a page has sixteen of these at most, and one more takes the oldest away. */
let sharedRenderer: WebGLRenderer | undefined
let lastDrawing: Promise<unknown> = Promise.resolve()

/** Draws a still of a 3D model. Several may load at once; drawing takes turns. */
export const renderModelPreview: DrawPreview = async (element, address, signal) => {
  if ((element.asset.size ?? 0) > GAME_ASSET_PREVIEW_MAX_BYTES) return null
  const object = await loadModelObject(element, address, signal)
  const drawing = lastDrawing.then(() => drawStill(object, signal))
  lastDrawing = drawing.catch(() => {}).then(() => disposeModelObject(object))
  return drawing
}

async function drawStill(object: Object3D, signal: AbortSignal): Promise<HTMLCanvasElement> {
  signal.throwIfAborted()
  const renderer = getRenderer()
  const scene = createModelScene(GROUND)
  const camera = createModelCamera()
  frameModel(camera, NODE_PREVIEW_WIDTH / NODE_PREVIEW_HEIGHT, placeModel(scene, object))
  renderer.render(scene, camera)
  await waitUntilDrawn(renderer, signal)
  const canvas = createPreviewCanvas()
  canvas.getContext('2d')?.drawImage(renderer.domElement, 0, 0)
  return canvas
}

function getRenderer(): WebGLRenderer {
  if (sharedRenderer?.getContext().isContextLost()) {
    sharedRenderer.dispose()
    sharedRenderer = undefined
  }
  if (!sharedRenderer) {
    sharedRenderer = new WebGLRenderer({ antialias: true, alpha: false, preserveDrawingBuffer: true })
    sharedRenderer.setSize(NODE_PREVIEW_WIDTH, NODE_PREVIEW_HEIGHT, false)
  }
  return sharedRenderer
}

/** Copying a picture that isn't drawn yet would hold up the page until it is. */
async function waitUntilDrawn(renderer: WebGLRenderer, signal: AbortSignal): Promise<void> {
  const gl = renderer.getContext() as WebGL2RenderingContext
  const fence = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0)
  if (!fence) throw new Error('The graphics card was lost.')
  gl.flush()
  while (gl.getSyncParameter(fence, gl.SYNC_STATUS) !== gl.SIGNALED) {
    signal.throwIfAborted()
    await new Promise((resolve) => setTimeout(resolve, LOOK_INTERVAL))
  }
  gl.deleteSync(fence)
}
