import type { ImageDimensions } from './imageDimensions'

/** From the document's header alone. */
export async function readPsdDimensions(_sourcePath: string): Promise<ImageDimensions> {
  throw new Error('Not built yet')
}
