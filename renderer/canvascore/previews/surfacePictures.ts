import { type Color, Loader, type LoadingManager, type Material, type Object3D, Texture } from 'three'

/** Of a surface that brings none: white would outshine every edge. */
export const PLAIN_COLOR = '#8daab5'
const WHITE = 0xffffff

/**
 * Loads the pictures on a model's surfaces. Answers with an empty texture at once, so that no picture holds up the
 * model and a missing one is no failure. The pictures are decoded beside the page.
 */
export class SurfacePictureLoader extends Loader<Texture> {
  override load(name: string, onLoad?: (texture: Texture) => void): Texture {
    const texture = new Texture()
    const address = this.manager.resolveURL(name)
    this.manager.itemStart(address)
    fetchPicture(address, texture, this.manager)
      .then((picture) => {
        texture.image = picture
        texture.flipY = false
        texture.needsUpdate = true
      })
      .catch(() => this.manager.itemError(address))
      .finally(() => this.manager.itemEnd(address))
    onLoad?.(texture)
    return texture
  }
}

async function fetchPicture(address: string, texture: Texture, manager: LoadingManager) {
  const answer = await fetch(address, { signal: manager.abortController.signal })
  return createImageBitmap(await answer.blob(), {
    // Formats differ in where a picture begins, and tell it after they have asked for it.
    imageOrientation: texture.flipY ? 'flipY' : 'none',
    premultiplyAlpha: 'none',
    colorSpaceConversion: 'none',
  })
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
