import { readStoredText, writeStoredText } from '../../shell/store/storedValue'

/** One sidebar for all spaces, shared by the file manager and the board. */
const SIDEBAR_OPEN_STORAGE_KEY = 'briskloom.canvas.sidebarOpen.v1'
/** Width on the board, in pixels. */
const SIDEBAR_WIDTH_STORAGE_KEY = 'briskloom.canvas.sidebarWidth.v5'

const SIDEBAR_MIN_WIDTH = 104
export const SIDEBAR_MAX_WIDTH = 360
/** On the board, until somebody moves its edge. */
export const DEFAULT_SIDEBAR_WIDTH = 200
/** In the gallery, for each space anew. */
export const GALLERY_SIDEBAR_WIDTH = 240

/** The sidebar is open until somebody closes it. */
export function readSidebarOpen(): boolean {
  return (readStoredText(SIDEBAR_OPEN_STORAGE_KEY) ?? 'true') === 'true'
}

export function writeSidebarOpen(isOpen: boolean) {
  writeStoredText(SIDEBAR_OPEN_STORAGE_KEY, String(isOpen))
}

export function limitSidebarWidth(width: number): number {
  return Math.min(SIDEBAR_MAX_WIDTH, Math.max(SIDEBAR_MIN_WIDTH, width))
}

/** Width of the board's sidebar while it is open. */
export function readSidebarWidth(): number {
  const width = Number.parseFloat(readStoredText(SIDEBAR_WIDTH_STORAGE_KEY) ?? '')
  return Number.isFinite(width) ? limitSidebarWidth(width) : DEFAULT_SIDEBAR_WIDTH
}

export function writeSidebarWidth(width: number) {
  writeStoredText(SIDEBAR_WIDTH_STORAGE_KEY, String(width))
}

/** The width that the sidebar takes from the board, nothing while it is closed. */
export function readCanvasSidebarWidth(): number {
  return readSidebarOpen() ? readSidebarWidth() : 0
}
