import { stat } from 'node:fs/promises'
import type { Metadata } from 'sharp'
import { isProjectCameraImageExtension, pathExtension } from '../../../contracts/assets/fileExtensions'
import { Turns } from '../Turns'
import { convertCameraPicture } from './convertCameraPicture'
import { type ImageDimensions, imageDimensions } from './imageDimensions'
import { MAX_WHOLE_PIXELS, openPicture } from './openPicture'
import { isPsdPath, renderPsdThumbnail } from './photoshopPicture'

export interface ThumbnailSize {
  /** Side of the square that it fits into. */
  readonly size: number
  readonly quality: number
}

/** Pictures decoded whole that are larger than this wait for each other. */
const LARGE_PICTURE_PIXELS = 50_000_000
/** So do larger drawings: even to tell its size, one needs a hundred times the memory of its file. */
const LARGE_DRAWING_BYTES = 1_000_000
/** Pictures read line by line need little memory, however many pixels they claim, but they take time. */
const MAX_SECONDS = 60

const largePictures = new Turns(1)

/**
 * Draws any picture that a space holds as WebP, upright; answers the picture's own size. Only drawings are enlarged:
 * they have no pixels of their own, and an icon in those that it asks for would be a blur.
 */
export async function drawThumbnail(
  sourcePath: string,
  sourceRelativePath: string | undefined,
  webpPath: string,
  size: ThumbnailSize,
): Promise<ImageDimensions> {
  if (isPsdPath(sourcePath, sourceRelativePath)) return renderPsdThumbnail(sourcePath, webpPath, size)
  const cameraExtension = findCameraExtension(sourcePath, sourceRelativePath)
  if (!cameraExtension) return drawPicture(sourcePath, webpPath, size)
  try {
    return await convertCameraPicture(sourcePath, cameraExtension, { maxSize: 2048 }, (jpegPath) =>
      drawPicture(jpegPath, webpPath, size),
    )
  } catch (error) {
    // The image library comes second: of many raw files it sees only a stamp.
    return drawPicture(sourcePath, webpPath, size).catch(() => {
      throw error
    })
  }
}

/** The same for what the image library reads by itself. */
export async function drawPicture(
  input: string | Buffer,
  webpPath: string,
  { size, quality }: ThumbnailSize,
): Promise<ImageDimensions> {
  const isLarge = await isLargeDrawing(input)
  const read = () => openPicture(input).metadata()
  const metadata = await (isLarge ? largePictures.run(read) : read())
  const shown = imageDimensions(metadata)
  const wholePixels = countWholePixels(metadata)
  if (!shown || wholePixels > MAX_WHOLE_PIXELS) throw new Error('图片尺寸无效或超出支持范围')
  const draw = async () => {
    await openPicture(input)
      .autoOrient()
      .resize({ width: size, height: size, fit: 'inside', withoutEnlargement: metadata.format !== 'svg' })
      .webp({ quality, effort: 3 })
      .timeout({ seconds: MAX_SECONDS })
      .toFile(webpPath)
    return shown
  }
  return isLarge || wholePixels > LARGE_PICTURE_PIXELS ? largePictures.run(draw) : draw()
}

async function isLargeDrawing(input: string | Buffer): Promise<boolean> {
  if (typeof input !== 'string') return input.length > LARGE_DRAWING_BYTES && input[0] === '<'.charCodeAt(0)
  return pathExtension(input) === '.svg' && (await stat(input)).size > LARGE_DRAWING_BYTES
}

/** Pixels that are in memory together. Most pictures are read line by line and need next to none. */
function countWholePixels({ format, width, height, isProgressive }: Metadata): number {
  // Its decoder needs four times the memory of the others.
  if (format === 'heif') return width * height * 4
  return isProgressive || format === 'gif' || format === 'webp' ? width * height : 0
}

/** Empty for other pictures. The path decides before the name under which a stored content is known. */
export function findCameraExtension(sourcePath: string, sourceRelativePath = ''): string {
  return [sourcePath, sourceRelativePath].map(pathExtension).find(isProjectCameraImageExtension) ?? ''
}
