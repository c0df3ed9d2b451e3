import sharp, { type Sharp, type SharpOptions } from 'sharp'

// A remembered decoding would answer the old picture after its file has changed.
sharp.cache(false)
// Many pictures are worked on at once; more threads for each would only compete.
sharp.concurrency(1)

/** The most that is decoded at once, at up to 4 bytes for each pixel. */
export const MAX_WHOLE_PIXELS = 0x3fff ** 2

/** What the image library tells of a picture without decoding it. */
export interface ImageMetadata {
  readonly format?: string
  readonly width?: number
  readonly height?: number
  readonly orientation?: number
}

/**
 * The one way to the image library: first frame only, read from start to end, without its limit on pixels.
 * Damaged pixel data gives what can be read, unless `failOn` says otherwise.
 */
export function openPicture(input: string | Buffer, options: SharpOptions = {}): Sharp {
  return sharp(input, { failOn: 'none', limitInputPixels: false, sequentialRead: true, ...options })
}

export async function readImageMetadata(input: string | Buffer): Promise<ImageMetadata> {
  const { format, width, height, orientation } = await openPicture(input).metadata()
  return { format, width, height, orientation }
}
