import type {
  ProjectAssetImportConflict,
  ProjectAssetImportFailure,
} from '../../../contracts/assets/importRecords'

/** What has come of an import. Its files are in the space's lists already. */
export interface ProjectImportOutcome {
  readonly importedCount: number
  readonly failures: readonly ProjectAssetImportFailure[]
  readonly skipped: number
  /** Files whose place is taken, by their place in the whole selection. Somebody has to decide about them first. */
  readonly conflicts: readonly ProjectAssetImportConflict[]
  readonly isCancelled: boolean
}
