import type {
  ImportConflictResolution,
  ProjectAssetImportConflict,
} from '../../../contracts/assets/importRecords'

import type { ProjectImportOutcome } from '../../canvascore/importing/ProjectImportOutcome'
import type { DroppedFile } from '../../canvascore/importing/readDroppedFiles'

export type ConflictAction = ImportConflictResolution['action']

/** Says what has come of an import. */
export type ReportImport = (outcome: ProjectImportOutcome) => void

/** A space's running import. It belongs to the space, so it goes on and waits whatever is open. */
export interface ImportState {
  readonly phase: 'preparing' | 'importing'
  readonly done: number
  readonly total: number
  readonly isCancelling: boolean
  readonly files: readonly DroppedFile[]
  /** Files whose place is taken, about which the user has to decide. */
  readonly conflicts: readonly ProjectAssetImportConflict[]
  /** What is chosen so far, by `fileIndex`; the others take the file that is there. */
  readonly choices: ReadonlyMap<number, ConflictAction>
}
