import type { AppUpdateState } from '../../../contracts/application/updateRecords'
import { desktopApi } from '../../shell/desktopApi'
import { showError } from '../../shell/messages/showMessage'
import { appStore } from '../appStore'

export function hasUpdate(state: AppUpdateState | null): boolean {
  return state !== null && ['available', 'downloading', 'downloaded'].includes(state.status)
}

/** Keeps the window in step with the update service; the function that comes back ends it. */
export function followUpdates(): () => void {
  // The dialog opens by itself once for each of them: the second says that a restart installs the update.
  const news = new Set<AppUpdateState['status']>(['available', 'downloaded'])
  const show = (updateState: AppUpdateState) => {
    appStore.setState({ updateState })
    if (news.delete(updateState.status)) appStore.setState({ isUpdateOpen: true })
  }
  const endings = [
    desktopApi.onAppUpdateStateChange(show),
    desktopApi.onAppUpdateOpenModal(() => appStore.setState({ isUpdateOpen: true })),
  ]
  // Without an answer the next change tells the state.
  desktopApi.getAppUpdateState().then(show, () => {})
  return () => {
    for (const end of endings) end()
  }
}

export function downloadUpdate(): void {
  desktopApi.downloadAppUpdate().catch(() => showError('下载更新失败，请检查网络'))
}

export function installUpdate(): void {
  desktopApi.installAppUpdate().catch(() => showError('更新安装失败，请重新启动应用'))
}
