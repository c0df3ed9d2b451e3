import type { ImageAppInfo } from '../../../contracts/assets/fileActionRecords'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import type { SpaceRecords } from '../../canvascore/projection/recordChange'
import type { AppMessage } from '../../shell/kit/MessageToasts'
import { createStore } from '../../shell/store/createStore'

/** Everything that a preview window knows. */
export interface PreviewWindowState extends SpaceRecords {
  readonly projectId: string
  /** The file to show, and then the one that the user has stepped to. */
  readonly elementId: string
  /** Counts how often this window has been opened. A close that is still under way names its own. */
  readonly generation: number
  /** Set from the user's wish to close until the window is opened for another file. */
  readonly isClosing: boolean
  /** Nothing has been read yet. */
  readonly isLoading: boolean
  readonly error: string
  readonly messages: readonly AppMessage[]
  readonly deleteTarget: CanvasImageElement | null
  readonly isDeleting: boolean
  readonly sourceDirectory: string | undefined
  readonly imageApps: readonly ImageAppInfo[]
  readonly isFullScreen: boolean
}

export const previewWindowStore = createStore<PreviewWindowState>({
  projectId: '',
  elementId: '',
  generation: 0,
  isClosing: false,
  isLoading: true,
  files: [],
  assets: [],
  error: '',
  messages: [],
  deleteTarget: null,
  isDeleting: false,
  sourceDirectory: undefined,
  imageApps: [],
  isFullScreen: false,
})
