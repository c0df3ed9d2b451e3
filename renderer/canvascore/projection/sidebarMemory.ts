import { readStoredText, writeStoredText } from '../../shell/store/storedValue'

/** One sidebar for all spaces, shared by the file manager and the board. */
const SIDEBAR_OPEN_STORAGE_KEY = 'briskloom.canvas.sidebarOpen.v1'

/** The sidebar is open until somebody closes it. */
export function readSidebarOpen(): boolean {
  return (readStoredText(SIDEBAR_OPEN_STORAGE_KEY) ?? 'true') === 'true'
}

export function writeSidebarOpen(isOpen: boolean) {
  writeStoredText(SIDEBAR_OPEN_STORAGE_KEY, String(isOpen))
}
