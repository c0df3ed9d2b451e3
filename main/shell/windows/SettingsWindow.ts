import { SETTINGS_WINDOW_SIZE } from '../../../contracts/application/settingsWindowSize'
import type { DesktopWindow } from '../../desktop/DesktopShell'
import type { AnswerChannel } from '../answerChannel'
import { getWindowBackground } from '../application/applicationTheme'
import type { MainWindow } from './MainWindow'
import {
  bringForward,
  loadRendererWindow,
  type RendererWindowQuery,
  type WindowSurroundings,
} from './rendererWindow'
import { keepTrafficLightsHidden } from './trafficLights'

/** There is at most one, opened from the pages or the menu. */
export class SettingsWindow {
  readonly #surroundings: WindowSurroundings
  #window: DesktopWindow | null = null

  constructor(surroundings: WindowSurroundings) {
    this.#surroundings = surroundings
  }

  /** An open window keeps the tab that it shows. */
  createSettingsWindow(initialTab?: string): DesktopWindow {
    if (this.#window && !this.#window.isDestroyed()) {
      bringForward(this.#window)
      return this.#window
    }
    const { shell } = this.#surroundings
    const window = shell.createWindow({
      ...SETTINGS_WINDOW_SIZE,
      isContentSize: true,
      isResizable: false,
      frame: 'none',
      hasShadow: true,
      ...(shell.platform === 'darwin'
        ? { isTransparent: true, backgroundColor: '#00000000', vibrancy: 'under-window' }
        : { backgroundColor: getWindowBackground() }),
    })
    this.#window = window
    keepTrafficLightsHidden(window)
    window.once('painted', () => {
      // The first frame can paint over the material that the window was made with.
      window.setVibrancy('under-window')
      bringForward(window)
    })
    window.on('closed', () => {
      if (this.#window === window) this.#window = null
    })
    const query: RendererWindowQuery = initialTab
      ? { view: 'settings', tab: initialTab }
      : { view: 'settings' }
    loadRendererWindow(window, query, this.#surroundings, 'settings.renderer')
    return window
  }

  registerIpcHandlers(answerChannel: AnswerChannel, mainWindow: MainWindow): void {
    answerChannel('settingsOpenWindow', (request) => {
      this.createSettingsWindow(request?.tab)
      return { opened: true }
    })
    answerChannel('settingsCloseWindow', (_request, sender) => {
      if (!mainWindow.isShownBy(sender)) sender.window.close()
    })
  }
}
