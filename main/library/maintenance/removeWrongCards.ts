import { lstat } from 'node:fs/promises'
import { THUMBNAIL_SIZES, type ThumbnailVariant } from '../../../contracts/assets/assetAddress'
import { PROJECT_ASSET_MIME_TYPES } from '../../../contracts/assets/fileExtensions'
import { getSharedContentStoreRoot } from '../contents/contentBlobs'
import { getThumbnailPath } from '../pictures/ensureProjectThumbnail'
import { inPictureProcess } from '../pictures/inPictureProcess'
import { getEditorImagePath } from '../pictures/resolveEditorImage'
import type { Cleaning } from './Cleaning'
import type { ContentStores } from './cleanThumbnailCache'
import type { ContentReferences } from './contentReferences'
import { findContent } from './findContent'

const PHOTOSHOP = PROJECT_ASSET_MIME_TYPES['.psd']
/** Of the pictures that earlier builds drew in other colours than they have: all documents, and few of the others. */
const DOUBTFUL_TYPES = [PHOTOSHOP, PROJECT_ASSET_MIME_TYPES['.png'], PROJECT_ASSET_MIME_TYPES['.tif']]
/** Few, since people are waiting for other pictures. */
const FILES_AT_ONCE = 4

/** Removes the cards that earlier builds drew in wrong colours: whoever needs one has it drawn again. */
export async function removeWrongCards(
  cleaning: Cleaning,
  references: ContentReferences,
  { database, thumbnailCacheRoot, contentStoreBaseRoot }: ContentStores,
  drawnBefore: number,
): Promise<void> {
  const storeRoot = getSharedContentStoreRoot(contentStoreBaseRoot)
  const variants = Object.keys(THUMBNAIL_SIZES) as ThumbnailVariant[]
  const selectContents = `
    SELECT hash, mime_type FROM content_blobs WHERE mime_type IN (${DOUBTFUL_TYPES.map(() => '?')})`
  const contents = database.prepare<unknown[], [string, string]>(selectContents).raw().all(DOUBTFUL_TYPES)
  const check = async ([hash, mimeType]: [string, string]) => {
    const drawn = [
      ...variants.map((variant) => getThumbnailPath(thumbnailCacheRoot, hash, variant)),
      getEditorImagePath(thumbnailCacheRoot, hash),
    ]
    const isDrawn = (await Promise.all(drawn.map(readTime))).some((time) => time < drawnBefore)
    if (!isDrawn || !cleaning.shouldContinue()) return
    const path = await findContent(references, storeRoot, hash)
    // What can't be read again keeps its card.
    const isWrong =
      path &&
      (mimeType === PHOTOSHOP || (await inPictureProcess('hasCorrectedColors', path).catch(() => false)))
    if (isWrong) for (const card of drawn) cleaning.removeFile(card)
  }
  for (let start = 0; start < contents.length && cleaning.shouldContinue(); start += FILES_AT_ONCE) {
    await Promise.all(contents.slice(start, start + FILES_AT_ONCE).map(check))
  }
}

async function readTime(path: string): Promise<number> {
  const stats = await lstat(path).catch(() => null)
  return stats?.mtimeMs ?? Number.POSITIVE_INFINITY
}
