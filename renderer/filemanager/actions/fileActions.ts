import type { MessageKey } from '../../../contracts/language/english'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import type { ElementActions } from '../../canvascore/projection/elementActions'
import type { IconComponent } from '../../shell/kit/createIcon'
import { FolderOpen, MaximizeScreen } from '../../shell/kit/icons'
import { t } from '../../shell/language/t'
import type { FileManagerViewProps } from '../FileManagerViewProps'

/** What can be done with one file. */
export interface FileAction {
  readonly id: string
  readonly label: MessageKey
  readonly icon: IconComponent
  readonly run: (actions: ElementActions, element: CanvasImageElement) => Promise<void>
  /** Shown when it fails. */
  readonly failure: MessageKey
}

/** In the order of the context menu. */
export const fileActions: readonly FileAction[] = [
  {
    id: 'open-preview-window',
    label: '窗口打开',
    icon: MaximizeScreen,
    run: (actions, element) => actions.openPreviewWindow(element),
    failure: '窗口打开失败',
  },
  {
    id: 'open-system-preview',
    label: '系统预览',
    icon: FolderOpen,
    run: (actions, element) => actions.openSystemPreview(element),
    failure: '系统预览打开失败',
  },
]

export async function runFileAction(
  action: FileAction,
  element: CanvasImageElement,
  host: FileManagerViewProps,
): Promise<void> {
  try {
    await action.run(host.actions, element)
  } catch {
    host.onStatus(t(action.failure), 'error')
  }
}
