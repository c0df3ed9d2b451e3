import { readSidebarOpen } from '../canvascore/sidebar/sidebarWidth'
import { FIRST_FILE_MANAGER_STATE, fileManagerStore } from './fileManagerStore'
import { forgetPointer } from './selection/pointerTarget'
import { readPreference, readViewMode, writePreference } from './viewMemory'

/** Begins afresh with a space: all that was chosen, searched or opened in the one before is forgotten. */
export function resetForSpace(projectId: string): void {
  const preference = readPreference(projectId)
  // From now on the board shows the space in the same order.
  writePreference(projectId, preference)
  fileManagerStore.setState({
    ...FIRST_FILE_MANAGER_STATE,
    projectId,
    preference,
    viewMode: readViewMode(projectId),
    sidebarOpen: readSidebarOpen(),
  })
}

export function leaveSpace(): void {
  forgetPointer()
  fileManagerStore.setState(FIRST_FILE_MANAGER_STATE)
}
