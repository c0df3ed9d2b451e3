import type { CanvasImageElement } from '../../canvascore/model/canvasElement'
import { desktopApi } from '../../shell/desktopApi'
import { appStore } from '../appStore'

/** Opens a file in the application that the system has for it. */
export async function openSystemPreview({ asset }: CanvasImageElement): Promise<void> {
  const projectId = appStore.getState().activeProject?.id
  if (!projectId || !asset.sourceRelativePath) return
  await desktopApi.openSystemPreview({ projectId, sourceRelativePath: asset.sourceRelativePath })
}
