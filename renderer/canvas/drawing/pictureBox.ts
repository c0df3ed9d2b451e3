import type { Box } from '../../canvascore/layout/bounds'
import type { ViewportSize as Size } from '../camera/viewportGeometry'

export type ImageFit = 'contain' | 'cover'

export interface PicturePlace {
  /** Where the picture stands, counted from the element's corner. */
  readonly box: Box
  /** The part of the picture that is seen, in its own pixels. */
  readonly crop: Box
}

/** A picture that is fitted into its element stands at the left edge, as rows are laid out from there. */
export function getPicturePlace(element: Size, picture: Size, fit: ImageFit): PicturePlace {
  const width = Math.max(1, picture.width)
  const height = Math.max(1, picture.height)
  if (fit === 'cover') {
    const scale = Math.max(element.width / width, element.height / height)
    const seen = { width: element.width / scale, height: element.height / scale }
    return {
      box: { x: 0, y: 0, width: element.width, height: element.height },
      crop: { x: (width - seen.width) / 2, y: (height - seen.height) / 2, ...seen },
    }
  }
  const scale = Math.min(element.width / width, element.height / height)
  const box = { width: Math.max(1, width * scale), height: Math.max(1, height * scale) }
  return {
    box: { x: 0, y: (element.height - box.height) / 2, ...box },
    crop: { x: 0, y: 0, width, height },
  }
}
