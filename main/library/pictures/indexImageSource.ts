import type { ThumbnailVariant } from '../../../contracts/assets/assetAddress'
import type { StoredContent } from '../contents/contentBlobs'
import type { ImageDimensions } from './imageDimensions'

export interface IndexedImage extends ImageDimensions {
  readonly contentHash: string
}

/**
 * Hashes any picture that gets thumbnails, makes its gallery thumbnail and tells its size, in as few reads as
 * its kind allows. Fails, and leaves no thumbnail, when the file changes meanwhile.
 */
export async function indexImageSource(_sourcePath: string, _cacheRoot: string): Promise<IndexedImage> {
  throw new Error('Not built yet')
}

/** Stores a picture's bytes and makes its thumbnail in one read. Not for camera and Photoshop files. */
export async function ensureContentBlobAndThumbnailFromSource(
  _sourcePath: string,
  _storeRoot: string,
  _cacheRoot: string,
  _variant: ThumbnailVariant = 'gallery',
): Promise<StoredContent> {
  throw new Error('Not built yet')
}
