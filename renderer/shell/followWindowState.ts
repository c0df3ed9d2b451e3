import type { WindowState } from '../../contracts/application/windowRecords'
import { desktopApi } from './desktopApi'

/**
 * Marks the page while its window is maximised or fills the screen: the system's window buttons are gone then, and
 * the view takes their place. Answers the function that ends this.
 */
export function followWindowState(showFullScreen: (isFullScreen: boolean) => void): () => void {
  const marks = document.documentElement.dataset
  const mark = ({ maximized, fullScreen }: WindowState) => {
    marks.windowMaximized = String(maximized || fullScreen)
    marks.windowFullscreen = String(fullScreen)
    showFullScreen(fullScreen)
  }
  // Without an answer the marks stay as they are until the window changes.
  desktopApi.getWindowState().then(mark, () => {})
  return desktopApi.onWindowStateChange(mark)
}
