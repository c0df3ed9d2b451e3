import type {
  ProjectFile,
  ProjectFilePageRequest,
  ProjectFilePageResult,
  ProjectIndexSummary,
} from '../../../contracts/spaces/fileIndexRecords'
import type { ProjectDatabase } from '../database/openProjectDatabase'
import type { HashedFile, ScannedFile } from './ScannedFile'

/** What scans and imports need to know of an indexed file. */
export interface FileIndexEntry {
  readonly relativePath: string
  readonly size: number
  readonly modifiedAt: string
  readonly contentHash: string | null
  readonly width: number | null
  readonly height: number | null
}

/** The index of the supported files in each space's folder. */
export class ProjectFileRepository {
  /** `isScanning` tells whether a scan of the space runs; page reads then go on although the index moves. */
  constructor(
    readonly database: ProjectDatabase,
    readonly isScanning: (projectId: string) => boolean,
  ) {}

  /** Runs several writes, of this and of the other repositories, as one: all are kept or none. */
  writeTogether<Result>(_write: () => Result): Result {
    throw new Error('Not built yet')
  }

  list(_projectId: string, _limit?: number): ProjectFile[] {
    throw new Error('Not built yet')
  }

  /** Most recently modified first. */
  listInitial(_projectId: string, _limit?: number): ProjectFile[] {
    throw new Error('Not built yet')
  }

  listPage(_request: ProjectFilePageRequest): ProjectFilePageResult {
    throw new Error('Not built yet')
  }

  /** By path. A large index can be read in parts: at most `limit` entries, those after `afterPath`. */
  listIndex(_projectId: string, _afterPath?: string, _limit?: number): FileIndexEntry[] {
    throw new Error('Not built yet')
  }

  getByRelativePath(_projectId: string, _relativePath: string): ProjectFile | null {
    throw new Error('Not built yet')
  }

  listByRelativePaths(_projectId: string, _relativePaths: readonly string[]): ProjectFile[] {
    throw new Error('Not built yet')
  }

  getSummary(_projectId: string): ProjectIndexSummary {
    throw new Error('Not built yet')
  }

  /** Records listed files. An unchanged file costs no write and keeps its hash; a changed one loses it. */
  upsertBatch(_projectId: string, _scanToken: string, _files: readonly ScannedFile[]): void {
    throw new Error('Not built yet')
  }

  /** Answers the accepted records: those whose file has not changed in the index since it was hashed. */
  updateContentHashes<File extends HashedFile>(_projectId: string, _files: readonly File[]): File[] {
    throw new Error('Not built yet')
  }

  /**
   * Removes the files that a completed scan has not listed. Files below `unreadFolders` (relative paths of
   * folders that could not be opened) stay.
   */
  finishScan(
    _projectId: string,
    _listedPaths: ReadonlySet<string>,
    _unreadFolders?: readonly string[],
  ): void {
    throw new Error('Not built yet')
  }
}
