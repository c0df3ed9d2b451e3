import type { WindowState } from '../../contracts/application/windowRecords'
import type { ImageAppInfo } from '../../contracts/assets/fileActionRecords'
import { desktopApi } from '../shell/desktopApi'
import { fileManagerStore } from './fileManagerStore'

/**
 * Marks the page while its window is maximised or fills the screen: the system's window buttons are gone then, and
 * the view takes their place. Answers the function that ends this.
 */
export function followWindowState(): () => void {
  const marks = document.documentElement.dataset
  const mark = ({ maximized, fullScreen }: WindowState) => {
    marks.windowMaximized = String(maximized || fullScreen)
    marks.windowFullscreen = String(fullScreen)
    fileManagerStore.setState({ isFullScreen: fullScreen })
  }
  // Without an answer the marks stay as they are until the window changes.
  desktopApi.getWindowState().then(mark, () => {})
  return desktopApi.onWindowStateChange(mark)
}

export async function setFullScreen(isFullScreen: boolean): Promise<void> {
  await desktopApi.setFullScreen(isFullScreen)
}

/** Installed applications for pictures; none when they can't be found. */
export function listImageApps(): Promise<readonly ImageAppInfo[]> {
  return desktopApi.listImageApps().catch(() => [])
}

/** While a preview is open, closing the window closes the preview, and its buttons make room on macOS. */
export function tellPreviewOpen(isOpen: boolean): void {
  desktopApi.setPreviewOpen(isOpen).catch(() => {})
}

export function showWindowButtons(): void {
  desktopApi.setPreviewTrafficLightVisible(true).catch(() => {})
}

export function followPreviewCloseRequests(close: () => void): () => void {
  return desktopApi.onPreviewCloseRequest(close)
}
