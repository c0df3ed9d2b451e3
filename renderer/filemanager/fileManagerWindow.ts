import type { ImageAppInfo } from '../../contracts/assets/fileActionRecords'
import { desktopApi } from '../shell/desktopApi'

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
