import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { createModelCamera, frameModel } from '../../canvascore/beside/modelScene'
import { stayBeside } from '../../canvascore/beside/runBeside'
import type { ModelView } from '../../canvascore/beside/showModel'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'

/**
 * Shows a 3D model that can be turned, until the signal comes. Resolves when it is in view, and fails if it can't be
 * shown. The model itself stays beside the page: here, only the camera moves.
 */
export async function showModel(
  place: HTMLElement,
  element: CanvasImageElement,
  address: string,
  signal: AbortSignal,
): Promise<void> {
  const surface = document.createElement('canvas')
  signal.addEventListener('abort', () => surface.remove())
  const canvas = surface.transferControlToOffscreen()
  const { port1: camerasPort, port2: views } = new MessageChannel()
  const measure = () => ({
    width: Math.max(place.clientWidth, 1),
    height: Math.max(place.clientHeight, 1),
    ratio: Math.min(devicePixelRatio, 2),
  })
  const order = { element, address, canvas, firstSize: measure(), views }
  const radius = await stayBeside('showModel', order, [canvas, views], signal)
  signal.throwIfAborted()
  place.append(surface)

  const camera = createModelCamera()
  const controls = new OrbitControls(camera, surface)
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
    const view: ModelView = {
      ...measure(),
      position: camera.position.toArray(),
      quaternion: camera.quaternion.toArray(),
    }
    camerasPort.postMessage(view)
  }
  signal.addEventListener('abort', () => cancelAnimationFrame(frame))
  controls.addEventListener('change', () => {
    frame ||= requestAnimationFrame(draw)
  })

  const fillPlace = () => {
    const { width, height } = measure()
    frameModel(camera, width / height, radius)
    controls.target.set(0, 0, 0)
    draw()
  }
  const resizing = new ResizeObserver(fillPlace)
  signal.addEventListener('abort', () => resizing.disconnect())
  fillPlace()
  resizing.observe(place)
}
