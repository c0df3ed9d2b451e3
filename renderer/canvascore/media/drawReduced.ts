/** Longest side of a picture that is kept. */
const CANVAS_PREVIEW_MAX_DIMENSION = 1024

/** Draws a picture or a video's frame, made to fit where it is too large. */
export function drawReduced(
  source: HTMLImageElement | HTMLVideoElement,
  width: number,
  height: number,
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

export function isTooLargeToKeep(width: number, height: number): boolean {
  return Math.max(width, height) > CANVAS_PREVIEW_MAX_DIMENSION
}
