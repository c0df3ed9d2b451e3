import type { ImageMetadata } from './imageDimensions'
import { inPictureProcess } from './inPictureProcess'

export function readImageMetadata(input: string | Uint8Array): Promise<ImageMetadata> {
  return inPictureProcess('readMetadata', input)
}
