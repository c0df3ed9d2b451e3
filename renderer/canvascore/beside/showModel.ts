import { WebGLRenderer } from 'three'
import type { PreviewSource } from './besideWorker'
import { checkEffort } from './checkEffort'
import { loadModelObject } from './loadModelObject'
import { createModelCamera, createModelScene, frameModel, placeModel } from './modelScene'

const GROUND = '#02070b'

export interface ShowModelOrder extends PreviewSource {
  readonly canvas: OffscreenCanvas
  readonly firstSize: ModelViewSize
  /** Brings a `ModelView` whenever the model is seen otherwise. */
  readonly views: MessagePort
}

/** In pixels of the page; `ratio` tells how many the screen has for each. */
export interface ModelViewSize {
  readonly width: number
  readonly height: number
  readonly ratio: number
}

export interface ModelView extends ModelViewSize {
  /** Where the camera stands. It always looks at the middle. */
  readonly position: readonly [x: number, y: number, z: number]
  readonly quaternion: readonly [x: number, y: number, z: number, w: number]
}

/** Shows a 3D model as the page says. Answers its radius once it is drawn. */
export async function showModel({ canvas, firstSize, views, ...source }: ShowModelOrder): Promise<number> {
  const scene = createModelScene(GROUND)
  const object = await loadModelObject(source)
  const radius = placeModel(scene, object)
  checkEffort(object, radius)
  const camera = createModelCamera()
  const renderer = new WebGLRenderer({ canvas, antialias: true })
  let size: ModelViewSize | undefined
  const resize = (next: ModelViewSize) => {
    const { width, height, ratio } = next
    if (size?.width === width && size.height === height && size.ratio === ratio) return
    size = next
    renderer.setPixelRatio(ratio)
    renderer.setSize(width, height, false)
    frameModel(camera, width / height, radius)
  }
  resize(firstSize)
  renderer.render(scene, camera)

  let frame = 0
  let view: ModelView | undefined
  const draw = () => {
    frame = 0
    if (view) {
      resize(view)
      camera.position.set(...view.position)
      camera.quaternion.set(...view.quaternion)
    }
    renderer.render(scene, camera)
  }
  const askForFrame = () => {
    if (!frame) frame = requestAnimationFrame(draw)
  }
  canvas.addEventListener('webglcontextrestored', askForFrame)
  views.onmessage = ({ data }: MessageEvent<ModelView>) => {
    view = data
    askForFrame()
  }
  return radius
}
