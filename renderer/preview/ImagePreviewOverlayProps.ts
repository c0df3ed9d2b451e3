import type { ImageAppInfo } from '../../contracts/assets/fileActionRecords'
import type { ElementActions } from '../canvascore/actions/elementActions'
import type { CanvasEdge } from '../canvascore/model/canvasEdge'
import type { CanvasElement, CanvasImageElement } from '../canvascore/model/canvasElement'
import type { ShowMessage } from '../shell/messages/showMessage'
import type { PreviewOpenOrigin } from './PreviewOpenOrigin'

/** All that the preview asks of its host, which owns the shown file and its neighbours. */
export interface ImagePreviewOverlayProps {
  /** The file to show. `null` closes the preview, which takes a moment to leave. */
  readonly element: CanvasImageElement | null
  /** The file is gone, and shown as it was. */
  readonly isMissing?: boolean
  /** The files to step through, in their order. */
  readonly siblings: readonly CanvasImageElement[]
  /** Where the file's thumbnail is on the screen, if it is. */
  readonly openOrigin?: PreviewOpenOrigin | null
  /** The space's folder. */
  readonly sourceDirectory?: string
  /** Applications that open pictures; the last one is offered first. */
  readonly imageApps?: readonly ImageAppInfo[]
  /** The host is asking the user something about the shown file. */
  readonly keyboardDisabled?: boolean
  readonly fullScreen?: boolean
  readonly relations?: readonly CanvasEdge[]
  readonly relationElements?: readonly CanvasElement[]

  /** What can be done with the space's files. Its records bring a changed file back as a new `element`. */
  readonly actions: ElementActions
  /** Shows another of the siblings. */
  onNavigate(elementId: string): void
  onClose(): void
  /** The key leaves full screen first, when that began here. */
  onEscape(): void
  /** Once after each close, as soon as nothing of the preview but a flying picture can be seen. */
  onChromeHidden?(): void
  /**
   * Moves the file to the trash, after the host's own question, which people may have answered for good unless this is
   * uncertain to come from them. Without it, the preview offers no delete.
   */
  onDelete?(element: CanvasImageElement, isCertain?: boolean): void
  onOpenPreviewWindow?(element: CanvasImageElement): Promise<void>
  onToggleFullScreen(): Promise<void>
  onSelectRelated?(elementId: string): void
  readonly onStatus: ShowMessage
}
