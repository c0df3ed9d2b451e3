import type { ImageSize } from '../../canvascore/media/pictureCaches'
import type { CanvasEdge } from '../../canvascore/model/canvasEdge'
import type { CanvasElement, CanvasImageElement } from '../../canvascore/model/canvasElement'
import type { ShowMessage } from '../../shell/messages/showMessage'
import type { PreviewContentKind } from '../content/previewStrategy'
import type { VersionControls } from '../versions/VersionControls'

export type InspectorTab = 'info' | 'versions' | 'relations'

/** What the inspector beside the shown file is given. */
export interface PreviewSidebarProps {
  readonly kind: PreviewContentKind
  readonly open: boolean
  readonly projectId: string
  readonly element: CanvasImageElement
  /** Address of a picture of the file, if it has one. */
  readonly pictureSrc: string
  readonly sourceDirectory?: string
  /** The file's own size in pixels, not that of a reduced picture. Absent while it is unknown. */
  readonly imageSize?: ImageSize
  readonly activeTab: InspectorTab
  readonly versionControls: VersionControls
  readonly relations: readonly CanvasEdge[]
  readonly relationElements: readonly CanvasElement[]
  onTabChange(tab: InspectorTab): void
  /** Fails with a text for the user. */
  onRevealInFolder(): Promise<void>
  onSelectRelated?(elementId: string): void
  readonly onStatus: ShowMessage
}
