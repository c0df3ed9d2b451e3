import { sendEvent } from '../../../contracts/channels'
import type { ImageEditorOpenWindowRequest } from '../../../contracts/imageedit/imageEditorRecords'
import { UserError } from '../../../contracts/language/UserError'
import type { DesktopWindow } from '../../desktop/DesktopShell'
import type { AssetVersionRepository } from '../../library/versions/AssetVersionRepository'
import type { AnswerChannel } from '../answerChannel'
import { getWindowBackground } from '../application/applicationTheme'
import type { MainWindow } from './MainWindow'
import { bringForward, loadRendererWindow, logPageProblems, type WindowSurroundings } from './rendererWindow'
import { keepTrafficLightsHidden } from './trafficLights'

interface ImageEditorWindowRecord extends ImageEditorOpenWindowRequest {
  readonly window: DesktopWindow
  /** The page has loaded and can be asked. */
  isReady: boolean
  /** The page has agreed to the next close. */
  mayClose: boolean
}

/** One editor for each asset. Its page alone decides whether it closes, since only that knows of unsaved changes. */
export class ImageEditorWindows {
  readonly #surroundings: WindowSurroundings
  #records: ImageEditorWindowRecord[] = []

  constructor(surroundings: WindowSurroundings) {
    this.#surroundings = surroundings
  }

  createImageEditorWindow({ projectId, assetId }: ImageEditorOpenWindowRequest): DesktopWindow {
    const open = this.#records.find(
      (record) =>
        record.projectId === projectId && record.assetId === assetId && !record.window.isDestroyed(),
    )
    if (open) {
      bringForward(open.window)
      return open.window
    }

    const { shell, logger } = this.#surroundings
    const window = shell.createWindow({
      width: 1280,
      height: 840,
      minWidth: 960,
      minHeight: 640,
      hasShadow: true,
      backgroundColor: getWindowBackground(),
      frame: shell.platform === 'darwin' ? 'none' : 'system',
    })
    const record = { window, projectId, assetId, isReady: false, mayClose: false }
    this.#records.push(record)
    keepTrafficLightsHidden(window)
    logPageProblems(window, logger, 'image-editor.renderer')
    window.page.on('loaded', () => {
      record.isReady = true
    })
    // A page that can't answer must not keep its window open.
    window.page.on('loadFailed', () => {
      record.isReady = false
    })
    window.once('painted', () => bringForward(window))
    window.on('closing', (event) => {
      if (record.mayClose || !record.isReady) return
      event.refuse()
      sendEvent(window.page, 'imageEditorCloseRequest')
    })
    window.on('closed', () => {
      this.#records = this.#records.filter((other) => other !== record)
    })
    loadRendererWindow(window, { view: 'image-editor', projectId, assetId }, logger, 'image-editor.renderer')
    return window
  }

  registerIpcHandlers(
    answerChannel: AnswerChannel,
    mainWindow: MainWindow,
    assetVersionRepository: AssetVersionRepository,
  ): void {
    answerChannel('imageEditorOpenWindow', (request) => {
      const asset = assetVersionRepository.getById(request.assetId)
      if (asset?.projectId !== request.projectId) throw new UserError('素材不存在')
      this.createImageEditorWindow(request)
      return { opened: true }
    })
    answerChannel('imageEditorCloseWindow', (_request, sender) => {
      if (mainWindow.isShownBy(sender)) return
      const record = this.#records.find(({ window }) => window === sender.window)
      if (record) record.mayClose = true
      sender.window.close()
    })
    // The page asks by itself before it closes, so nothing here needs the answer.
    answerChannel('imageEditorSetDirty', () => {})
  }

  /** Quitting asks no editor. */
  closeForQuit(): void {
    for (const { window } of this.#records) window.destroy()
  }
}
