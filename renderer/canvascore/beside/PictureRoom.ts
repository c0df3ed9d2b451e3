import { countPixels } from './countPixels'

/** Half a gigabyte: the largest textures have so many, and atlases of figures mostly far fewer. */
const MOST_PIXELS = 2 ** 27

/**
 * Keeps the decoded pictures of one file within a limit, as a few kilobytes can hold a billion pixels. They are counted
 * before anything is decoded.
 */
export class PictureRoom {
  private left = MOST_PIXELS
  private last: Promise<unknown> = Promise.resolve()

  /** Decodes a picture as it is, and fails where there is no room for it. */
  async decode(file: Blob, options: ImageBitmapOptions = {}): Promise<ImageBitmap> {
    this.left -= countPixels(await readBytes(file))
    if (this.left < 0) throw new Error('The pictures are too large.')
    return createImageBitmap(file, options)
  }

  /**
   * Decodes a picture with no side longer than `mostPixels`, and smaller where others have taken the room: a surface
   * looks better blurred than without any. One after the other, as each needs its full size for a moment.
   */
  fit(file: Blob, mostPixels: number, options: ImageBitmapOptions): Promise<ImageBitmap> {
    const decode = async () => {
      const pixels = countPixels(await readBytes(file))
      if (pixels > MOST_PIXELS) throw new Error('The picture is too large.')
      const whole = await createImageBitmap(file, options)
      const { width, height } = whole
      const scale = Math.min(mostPixels / Math.max(width, height), Math.sqrt(this.left / 2 / pixels))
      const picture = scale < 1 ? await reduce(whole, scale, options) : whole
      this.left -= picture.width * picture.height
      return picture
    }
    const decoding = this.last.then(decode)
    this.last = decoding.catch(() => {})
    return decoding
  }
}

async function reduce(whole: ImageBitmap, scale: number, options: ImageBitmapOptions): Promise<ImageBitmap> {
  const [resizeWidth, resizeHeight] = [whole.width, whole.height].map((side) => Math.ceil(side * scale))
  const { imageOrientation: _, ...others } = options
  const reduced = await createImageBitmap(whole, {
    ...others,
    resizeWidth,
    resizeHeight,
    resizeQuality: 'medium',
  })
  whole.close()
  return reduced
}

async function readBytes(file: Blob): Promise<Uint8Array> {
  return new Uint8Array(await file.arrayBuffer())
}
