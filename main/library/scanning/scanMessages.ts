import type { MessagePort } from 'node:worker_threads'
import type { FileIndexEntry } from '../files/ProjectFileRepository'
import type { HashedFile, ScannedFile } from '../files/ScannedFile'

/** The space's index as it stood when the scan began, by path. */
export type KnownFiles = ReadonlyMap<string, FileIndexEntry>

export interface ScanFolders {
  /** The space's own. */
  readonly rootPath: string
  readonly thumbnailCacheRoot: string
  readonly contentStoreRoot: string
}

/** What a scan starts with. */
export interface ScanWorkerData extends ScanFolders {
  /** Needed only once the folder is listed. */
  readonly knownFiles: KnownFiles | Promise<KnownFiles>
}

/** What its thread starts with. The known files follow as messages: lists of them, then null. */
export interface ScanThreadData extends ScanFolders {
  readonly messages: MessagePort
}

export type KnownFilesMessage = readonly FileIndexEntry[] | null

/** What a scan reports, in this order. Counts are totals since the start of their walk. */
export type ScanWorkerMessage =
  | {
      readonly type: 'countProgress'
      readonly countedFileCount: number
      readonly countedSupportedFileCount: number
    }
  | { readonly type: 'count'; readonly totalFileCount: number; readonly totalSupportedFileCount: number }
  | ({ readonly type: 'batch'; readonly files: readonly ScannedFile[] } & ListingCounts)
  | ({ readonly type: 'indexComplete' } & ListingCounts)
  | {
      readonly type: 'thumbnailBatch'
      readonly files: readonly HashedFile[]
      readonly thumbnailProcessedCount: number
      readonly failedCount: number
    }
  | ({
      readonly type: 'complete'
      readonly thumbnailProcessedCount: number
      /** Folders and files that could not be read: what the index knows of them stays. */
      readonly unreadPaths: readonly string[]
    } & ListingCounts)
  | { readonly type: 'error'; readonly error: string }

export interface ListingCounts {
  readonly processedCount: number
  readonly ignoredCount: number
  readonly failedCount: number
}
