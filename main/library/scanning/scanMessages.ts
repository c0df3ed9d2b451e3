import type { ScanJobSummary } from '../../../contracts/spaces/scanRecords'
import type { EmptyPart } from '../contents/hashProjectFile'
import type { FileIndexEntry } from '../files/ProjectFileRepository'
import type { DiskIdentity, DiskState, FileState, HashedFile, ScannedFile } from '../files/ScannedFile'
import type { PictureTask } from '../pictures/pictureWorker'
import type { Stamp } from '../pictures/readStamp'
import type { FolderStates } from './folderStates'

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

/** A file that another program is still writing. */
export interface WrittenFile {
  /** When it had changed at the first time that it could not be read for that. */
  readonly first?: string | undefined
  /** When it had changed at the last look. */
  readonly last: string
  /** Of what could be read last. */
  readonly emptyParts?: readonly EmptyPart[] | undefined
}

/** By their number on the disk and their path. */
export type WrittenOn = ReadonlyMap<string, WrittenFile>

/** What its process hears first. */
export interface ScanTask extends ScanFolders, IndexedSpace {
  /** Somebody who waits for what files hold needs no pictures. */
  readonly reads: 'pictures' | 'contents'
  /** As they were when the index was last brought into line with them: those that have not changed are left out. */
  readonly folderStates: FolderStates
  readonly writtenOn: WrittenOn
  /** For somebody who waits for one file: where the index has it. No other is read. */
  readonly soughtPath?: string
}

/** What becomes of a picture that it wants to be worked on. */
export type PictureAnswer = { readonly number: number } & (
  | { readonly result: unknown }
  | { readonly failure: string; readonly isLasting: boolean }
)

/** By what the disk knows the file at a path. */
export interface FilePlace extends DiskIdentity {
  readonly relativePath: string
}

/** What was known last of a file that is gone. Its asset stays. */
export interface LostFile extends DiskState {
  readonly sourceId: string
  readonly relativePath: string
  readonly contentHash: string
}

/** A file that another program has renamed or moved inside its space. */
export interface MovedFile {
  readonly sourcePath: string
  readonly targetPath: string
}

/** A lost file that has come back, there or elsewhere. */
export interface ReturnedFile {
  readonly sourceId: string
  readonly relativePath: string
}

/** A file whose picture could not be drawn. */
export type UnreadableFile = FileState & { readonly relativePath: string }

/** A picture that a scan wants to be worked on. */
export type PictureRequest = { readonly type: 'picture' } & PictureTask

/** A photo that shows its stamp until it has been drawn. */
export type StampedFile = ScannedFile & Stamp

/** What the job's summary says from a message on: totals since the start. */
type Counts<Name extends keyof ScanJobSummary> = Readonly<Pick<ScanJobSummary, Name>>
export type FoundCounts = Counts<'countedFileCount' | 'countedSupportedFileCount'>
export type ListingCounts = Counts<'processedCount' | 'ignoredCount' | 'failedCount' | 'unnamedCount'>
export type HashCounts = Counts<'thumbnailProcessedCount' | 'failedCount'>

/** What a scan reports, in this order. Of files that are as the library knows them, only the number is told. */
export type ScanWorkerMessage =
  | { readonly type: 'countProgress'; readonly counts: FoundCounts }
  | { readonly type: 'count'; readonly counts: Counts<'totalFileCount' | 'totalSupportedFileCount'> }
  /** What the index held, when the scan began, of the files that are told or gone. */
  | { readonly type: 'knownFiles'; readonly files: readonly FileIndexEntry[] }
  /** Only of a new space: its first screen doesn't wait for the index. */
  | { readonly type: 'stamps'; readonly stampedFiles: readonly StampedFile[] }
  | {
      readonly type: 'batch'
      readonly files: readonly ScannedFile[]
      readonly counts: ListingCounts & Counts<'supportedFileCount'>
    }
  | {
      readonly type: 'indexComplete'
      /** Folders and files that could not be read: what the index knows of them stays. */
      readonly unreadPaths: readonly string[]
      /** Of these, where files moved meanwhile: others may lie there now. */
      readonly doubtfulPaths: ReadonlySet<string>
      readonly movedFiles: readonly MovedFile[]
      readonly returnedFiles: readonly ReturnedFile[]
      /** Where a file of the space has taken the place of another one. */
      readonly takenPaths: readonly string[]
      readonly folderStates: FolderStates
      readonly counts: ListingCounts & HashCounts
    }
  | {
      readonly type: 'thumbnailBatch'
      readonly files: readonly HashedFile[]
      readonly unreadableFiles: readonly UnreadableFile[]
      readonly counts: HashCounts
    }
  | { readonly type: 'places'; readonly places: readonly FilePlace[] }
  /** `hasStraySources`: whether assets are left from before whose files are gone. */
  | { readonly type: 'complete'; readonly hasStraySources: boolean; readonly writtenOn: WrittenOn }
  | { readonly type: 'error'; readonly error: string }
