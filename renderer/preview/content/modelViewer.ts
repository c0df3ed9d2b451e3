import { WebGLRenderer } from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { disposeModelObject, loadModelObject } from '../../canvascore/previews/loadModelObject'
import {
  createModelCamera,
  createModelScene,
  frameModel,
  placeModel,
} from '../../canvascore/previews/modelScene'

const GROUND = '#02070b'

/**
 * Shows a 3D model that can be turned, until the signal comes. Resolves when it is in view, and fails if it can't be
 * shown.
 */
export async function showModel(
  place: HTMLElement,
  element: CanvasImageElement,
  address: string,
  signal: AbortSignal,
): Promise<void> {
  const object = await loadModelObject(element, address, signal)
  signal.throwIfAborted()
  signal.addEventListener('abort', () => disposeModelObject(object))

  const scene = createModelScene(GROUND)
  const radius = placeModel(scene, object)
  const camera = createModelCamera()
  const renderer = new WebGLRenderer({ antialias: true })
  signal.addEventListener('abort', () => {
    renderer.dispose()
    // Until this, the page holds the context, and has room for few of them.
    renderer.forceContextLoss()
    renderer.domElement.remove()
  })
  renderer.setPixelRatio(Math.min(devicePixelRatio, 2))
  await renderer.compileAsync(scene, camera)
  signal.throwIfAborted()
  place.append(renderer.domElement)

  const controls = new OrbitControls(camera, renderer.domElement)
  signal.addEventListener('abort', () => controls.dispose())
  controls.enableDamping = true
  controls.dampingFactor = 0.08
  controls.minDistance = 0.05
  controls.maxDistance = 10_000

  // A model at rest is not drawn again: without a graphics card that would slow down the whole window.
  let frame = 0
  const draw = () => {
    frame = 0
    controls.update()
    renderer.render(scene, camera)
  }
  const askForFrame = () => {
    frame ||= requestAnimationFrame(draw)
  }
  signal.addEventListener('abort', () => cancelAnimationFrame(frame))
  controls.addEventListener('change', askForFrame)
  renderer.domElement.addEventListener('webglcontextrestored', askForFrame)

  const fillPlace = () => {
    const width = Math.max(place.clientWidth, 1)
    const height = Math.max(place.clientHeight, 1)
    renderer.setSize(width, height)
    frameModel(camera, width / height, radius)
    controls.target.set(0, 0, 0)
    // A resized surface is empty.
    draw()
  }
  const resizing = new ResizeObserver(fillPlace)
  signal.addEventListener('abort', () => resizing.disconnect())
  fillPlace()
  resizing.observe(place)
}
