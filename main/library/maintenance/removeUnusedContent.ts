import type { ThumbnailCacheStores } from './cleanThumbnailCache'

/**
 * Removes the stored bytes and thumbnails of these contents, as far as no space holds them now. Bytes stored in
 * the last hour stay for the next maintenance: their record may still be on its way. Answers whether all went.
 */
export async function removeUnusedContent(
  _stores: ThumbnailCacheStores,
  _contentHashes: readonly string[],
): Promise<boolean> {
  throw new Error('Not built yet')
}
