import type { FileIndexEntry } from '../files/ProjectFileRepository'
import type { FileState, HashedFile, ScannedFile } from '../files/ScannedFile'
import type { PictureTask } from '../pictures/pictureWorker'
import type { Stamp } from '../pictures/readStamp'

/** The space's index as it stood when the scan began, by path. */
export type KnownFiles = ReadonlyMap<string, FileIndexEntry>

export interface ScanFolders {
  /** The space's own. */
  readonly rootPath: string
  readonly thumbnailCacheRoot: string
  readonly contentStoreRoot: string
}

export interface IndexedSpace {
  readonly projectId: string
  readonly databasePath: string
}

/** What its process hears first. */
export interface ScanTask extends ScanFolders, IndexedSpace {}

/** What becomes of a picture that it wants to be worked on. */
export type PictureAnswer = { readonly number: number } & (
  | { readonly result: unknown }
  | { readonly failure: string; readonly isLasting: boolean }
)

/** Where a disk keeps a file. */
export interface FilePlace {
  readonly relativePath: string
  readonly diskNumber: string
}

/** A file that another program has renamed or moved inside its space. */
export interface MovedFile {
  readonly sourcePath: string
  readonly targetPath: string
}

/** A file whose picture could not be drawn. */
export type UnreadableFile = FileState & { readonly relativePath: string }

/** A picture that a scan wants to be worked on. */
export type PictureRequest = { readonly type: 'picture' } & PictureTask

/** A photo that shows its stamp until it has been drawn. */
export type StampedFile = ScannedFile & Stamp

/**
 * What a scan reports, in this order. Of files that are as the library knows them, only the number is told. Counts are
 * totals since the start.
 */
export type ScanWorkerMessage =
  | {
      readonly type: 'countProgress'
      readonly countedFileCount: number
      readonly countedSupportedFileCount: number
    }
  | { readonly type: 'count'; readonly totalFileCount: number; readonly totalSupportedFileCount: number }
  /** What the index held, when the scan began, of the files that are told or gone. */
  | { readonly type: 'knownFiles'; readonly files: readonly FileIndexEntry[] }
  /** Only of a new space: its first screen doesn't wait for the index. */
  | { readonly type: 'stamps'; readonly stampedFiles: readonly StampedFile[] }
  | ({
      readonly type: 'batch'
      readonly files: readonly ScannedFile[]
      readonly supportedFileCount: number
    } & ListingCounts)
  | ({
      readonly type: 'indexComplete'
      readonly thumbnailProcessedCount: number
      /** Folders and files that could not be read: what the index knows of them stays. */
      readonly unreadPaths: readonly string[]
      readonly movedFiles: readonly MovedFile[]
    } & ListingCounts)
  | {
      readonly type: 'thumbnailBatch'
      readonly files: readonly HashedFile[]
      readonly unreadableFiles: readonly UnreadableFile[]
      readonly thumbnailProcessedCount: number
      readonly failedCount: number
    }
  | { readonly type: 'diskNumbers'; readonly places: readonly FilePlace[] }
  | ({
      readonly type: 'complete'
      readonly thumbnailProcessedCount: number
      /** Whether assets are left from before whose files are gone. */
      readonly hasStraySources: boolean
    } & ListingCounts)
  | { readonly type: 'error'; readonly error: string }

export interface ListingCounts {
  readonly processedCount: number
  readonly ignoredCount: number
  readonly failedCount: number
}
