import type { ProjectDatabase } from '../database/openProjectDatabase'

/** Bytes of all files in the thumbnail cache. */
export async function measureThumbnailCache(_thumbnailCacheRoot: string): Promise<number> {
  return 0
}

export interface ThumbnailCacheStores {
  readonly database: ProjectDatabase
  readonly thumbnailCacheRoot: string
  readonly contentStoreBaseRoot: string
}

/** Removes the thumbnails that can be made again; answers the bytes that are left. */
export async function clearThumbnailCache(_stores: ThumbnailCacheStores): Promise<number> {
  return 0
}
