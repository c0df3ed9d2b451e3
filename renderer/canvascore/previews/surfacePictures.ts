import { type Color, Loader, type LoadingManager, type Material, type Object3D, Texture } from 'three'
import type { SurfacePictureRequest } from './surfacePictureWorker'

/** Of a surface that brings none: white would outshine every edge. */
export const PLAIN_COLOR = '#8daab5'
const WHITE = 0xffffff

/**
 * Loads the pictures on a model's surfaces. Answers with an empty texture at once, so that no picture holds up the
 * model and a missing one is no failure.
 */
export class SurfacePictureLoader extends Loader<Texture> {
  /** `mostPixels` is the longest side that a picture may have; larger ones are reduced. */
  constructor(
    manager: LoadingManager,
    private readonly mostPixels: number,
  ) {
    super(manager)
  }

  override load(name: string, onLoad?: (texture: Texture) => void): Texture {
    const texture = new Texture()
    const address = this.manager.resolveURL(name)
    this.manager.itemStart(address)
    this.paint(texture, address)
      .catch(() => this.manager.itemError(address))
      .finally(() => this.manager.itemEnd(address))
    onLoad?.(texture)
    return texture
  }

  private async paint(texture: Texture, address: string): Promise<void> {
    const answer = await fetch(address, { signal: this.manager.abortController.signal })
    // Formats differ in where a picture begins, and tell it only after they have asked for it.
    const isUpsideDown = texture.flipY
    texture.image = await decode({ file: await answer.blob(), isUpsideDown, mostPixels: this.mostPixels })
    texture.flipY = false
    texture.needsUpdate = true
  }
}

let decoder: Worker | undefined

function decode(request: SurfacePictureRequest): Promise<ImageBitmap | null> {
  decoder ??= startDecoder()
  const { port1, port2 } = new MessageChannel()
  decoder.postMessage(request, [port2])
  return new Promise((resolve) => {
    port1.onmessage = ({ data }) => resolve(data)
  })
}

function startDecoder(): Worker {
  const started = new Worker(new URL('./surfacePictureWorker.ts', import.meta.url), { type: 'module' })
  started.onerror = () => {
    decoder = undefined
  }
  return started
}

/** A surface whose picture is missing would be black. */
export function removeEmptyTextures(object: Object3D): void {
  forEachMaterial(object, (material) => {
    for (const [name, texture] of texturesOf(material)) {
      const picture = texture.image as { readonly data?: unknown } | null | undefined
      if (picture && picture.data !== null) continue
      Object.assign(material, { [name]: null, needsUpdate: true })
      const { color } = material as { color?: Color }
      if (name === 'map' && color?.getHex() === WHITE) color.set(PLAIN_COLOR)
    }
  })
}

export function forEachMaterial(object: Object3D, visit: (material: Material) => void): void {
  object.traverse((part) => {
    const { material } = part as { material?: Material | readonly Material[] }
    for (const each of [material].flat()) if (each) visit(each)
  })
}

export function texturesOf(material: Material): [name: string, texture: Texture][] {
  return Object.entries(material).filter(([, value]) => value instanceof Texture)
}
