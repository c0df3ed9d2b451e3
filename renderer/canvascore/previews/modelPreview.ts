import { type Object3D, SRGBColorSpace, type Texture, WebGLRenderer, WebGLRenderTarget } from 'three'
import { runInSlices } from '../runInSlices'
import type { DrawPreview } from './drawNodePreview'
import { disposeModelObject, loadModelObject } from './loadModelObject'
import { createModelCamera, createModelScene, frameModel, placeModel } from './modelScene'
import { createPreviewCanvas, NODE_PREVIEW_HEIGHT, NODE_PREVIEW_WIDTH } from './previewCard'
import { forEachMaterial, texturesOf } from './surfacePictures'

const GAME_ASSET_PREVIEW_MAX_BYTES = 128 * 1024 * 1024
/** Of the pictures on a model's surfaces: uploading larger ones takes longer than a frame. */
const MOST_PIXELS = 512
const GROUND = '#10181c'

interface Easel {
  readonly renderer: WebGLRenderer
  readonly target: WebGLRenderTarget
}

/** Draws all stills: a page has sixteen graphics contexts at most, and one more takes the oldest away. */
let sharedEasel: Easel | undefined
let lastDrawing: Promise<unknown> = Promise.resolve()

/** Draws a still of a 3D model. Several may load at once and wait for the graphics card; drawing takes turns. */
export const renderModelPreview: DrawPreview = async (element, address, signal) => {
  if ((element.asset.size ?? 0) > GAME_ASSET_PREVIEW_MAX_BYTES) return null
  const object = await loadModelObject(element, address, signal, MOST_PIXELS)
  const drawing = lastDrawing.then(() => Promise.race([drawStill(object, signal), whenAborted(signal)]))
  lastDrawing = drawing.catch(() => {}).then(() => disposeModelObject(object))
  const { pixels, arrival } = await drawing
  await arrival
  return copyUpright(pixels)
}

interface Still {
  readonly pixels: Uint8Array
  /** Waiting for the graphics card at once would hold up the page. */
  readonly arrival: Promise<unknown>
}

async function drawStill(object: Object3D, signal: AbortSignal): Promise<Still> {
  const { renderer, target } = getEasel()
  const scene = createModelScene(GROUND)
  const camera = createModelCamera()
  frameModel(camera, NODE_PREVIEW_WIDTH / NODE_PREVIEW_HEIGHT, placeModel(scene, object))
  // Reading a picture leaves another one in its place.
  renderer.setRenderTarget(target)
  await renderer.compileAsync(scene, camera)
  await runInSlices(uploadPictures(renderer, object), signal)
  renderer.render(scene, camera)
  // The next model needs mostly the same shaders, which would else go with this one's materials.
  for (const program of renderer.info.programs ?? []) program.usedTimes = Number.POSITIVE_INFINITY
  const [width, height] = [NODE_PREVIEW_WIDTH, NODE_PREVIEW_HEIGHT]
  const pixels = new Uint8Array(width * height * 4)
  return { pixels, arrival: renderer.readRenderTargetPixelsAsync(target, 0, 0, width, height, pixels) }
}

function getEasel(): Easel {
  if (!sharedEasel || sharedEasel.renderer.getContext().isContextLost()) {
    sharedEasel?.renderer.dispose()
    const renderer = new WebGLRenderer()
    const target = new WebGLRenderTarget(NODE_PREVIEW_WIDTH, NODE_PREVIEW_HEIGHT, { samples: 4 })
    target.texture.colorSpace = SRGBColorSpace
    sharedEasel = { renderer, target }
  }
  return sharedEasel
}

/** One at a time: all at once would be a long task. */
function* uploadPictures(renderer: WebGLRenderer, object: Object3D): Generator<void, void> {
  const textures = new Set<Texture>()
  forEachMaterial(object, (material) => {
    for (const [, texture] of texturesOf(material)) textures.add(texture)
  })
  for (const texture of textures) {
    renderer.initTexture(texture)
    yield
  }
}

/** The graphics card begins at the bottom. */
function copyUpright(pixels: Uint8Array): HTMLCanvasElement {
  const canvas = createPreviewCanvas()
  const context = canvas.getContext('2d')
  const image = new ImageData(canvas.width, canvas.height)
  const row = canvas.width * 4
  for (let y = 0; y < canvas.height; y += 1) {
    image.data.set(pixels.subarray(y * row, (y + 1) * row), (canvas.height - 1 - y) * row)
  }
  context?.putImageData(image, 0, 0)
  return canvas
}

function whenAborted(signal: AbortSignal): Promise<never> {
  return new Promise((_, reject) => {
    if (signal.aborted) reject(signal.reason)
    signal.addEventListener('abort', () => reject(signal.reason))
  })
}
