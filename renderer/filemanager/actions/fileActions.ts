import type { MessageKey } from '../../../contracts/language/english'
import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import type { IconComponent } from '../../shell/kit/createIcon'
import { FolderOpen } from '../../shell/kit/icons'
import { t } from '../../shell/language/t'
import type { FileManagerViewProps } from '../FileManagerViewProps'

/** What can be done with one file. */
export interface FileAction {
  readonly id: string
  readonly label: MessageKey
  readonly icon: IconComponent
  /** The host's part in it. A host that has none does not offer the action. */
  readonly find: (host: FileManagerViewProps) => ((element: CanvasImageElement) => Promise<void>) | undefined
  /** Shown when it fails. */
  readonly failure: MessageKey
}

const openSystemPreview: FileAction = {
  id: 'open-system-preview',
  label: '系统预览',
  icon: FolderOpen,
  find: (host) => host.onOpenSystemPreview,
  failure: '系统预览打开失败',
}

/** In the order of the context menu. */
export const fileActions: readonly FileAction[] = [openSystemPreview]

/** What a click on a file does. */
export const openingAction = openSystemPreview

export async function runFileAction(
  action: FileAction,
  element: CanvasImageElement,
  host: FileManagerViewProps,
): Promise<void> {
  try {
    await action.find(host)?.(element)
  } catch {
    host.onStatus(t(action.failure), 'error')
  }
}
