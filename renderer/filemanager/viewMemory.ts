import {
  canvasSortPreferenceStorageKey,
  readCanvasSortPreference,
} from '../canvascore/organize/sortPreference'
import { writeStoredValue } from '../shell/store/storedValue'
import { FIRST_FILE_MANAGER_STATE } from './fileManagerStore'
import type { FileManagerPreference } from './viewOptions'

/** How a space was shown last. The board shares the record, and may have left parts of it out. */
export function readPreference(projectId: string): FileManagerPreference {
  return { ...FIRST_FILE_MANAGER_STATE.preference, ...readCanvasSortPreference(projectId) }
}

export function writePreference(projectId: string, preference: FileManagerPreference): void {
  writeStoredValue(canvasSortPreferenceStorageKey(projectId), preference)
}
