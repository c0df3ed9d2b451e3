import type { ImageSize, Picture } from './pictureCaches'

/** Longest side of a picture that is kept. */
const CANVAS_PREVIEW_MAX_DIMENSION = 1024

/** Draws a picture or a video's frame, made to fit where it is too large. */
export function drawReduced(
  source: HTMLImageElement | HTMLVideoElement,
  { width, height }: ImageSize,
): HTMLCanvasElement {
  const scale = Math.min(1, CANVAS_PREVIEW_MAX_DIMENSION / Math.max(width, height))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(width * scale))
  canvas.height = Math.max(1, Math.round(height * scale))
  const context = canvas.getContext('2d')
  if (!context) throw new Error('No drawing surface')
  context.imageSmoothingQuality = 'high'
  context.drawImage(source, 0, 0, canvas.width, canvas.height)
  return canvas
}

/** What is kept of a loaded image: the image itself where it is small enough. */
export function createCanvasPreview(image: HTMLImageElement, size: ImageSize): Picture {
  const isSmall = Math.max(size.width, size.height) <= CANVAS_PREVIEW_MAX_DIMENSION
  return isSmall ? image : drawReduced(image, size)
}
