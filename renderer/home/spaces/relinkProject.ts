import { desktopApi } from '../../shell/desktopApi'
import { readErrorText } from '../../shell/language/readErrorText'
import { t } from '../../shell/language/t'
import { appStore, isOpenSpace, showScan } from '../appStore'
import { loadProjectData } from '../data/loadProjectData'
import { dropSnapshots } from '../data/spaceSnapshots'
import { showError, showMessage } from '../messages/showMessage'
import { startScan } from '../scanning/startScan'

/** Binds a space to the folder that the user chooses, after the old one has been moved. */
export async function relinkProject(projectId: string): Promise<void> {
  appStore.setState({ messages: [] })
  try {
    const { canceled, project } = await desktopApi.relinkProject(projectId)
    if (canceled || !project) return
    dropSnapshots(projectId)
    showScan(projectId, true)
    appStore.setState(({ projects }) => ({
      projects: projects.map((known) => (known.id === projectId ? project : known)),
    }))
    if (isOpenSpace(projectId)) {
      appStore.setState({
        activeProject: project,
        isDirectoryMissing: false,
        files: [],
        assets: [],
        isPartial: true,
      })
      await loadProjectData(projectId)
    }
    void startScan(projectId, { force: true })
  } catch (error) {
    showMessage(readErrorText(error, t('目录重定位失败，请重试')), 'error')
  }
}

/** Tries the folder of the open space once more. */
export function retryDirectory(projectId: string): void {
  appStore.setState({ isDirectoryMissing: false, messages: [] })
  showScan(projectId, true)
  void startScan(projectId, { force: true })
}

export async function revealProjectDirectory(projectId: string): Promise<void> {
  try {
    await desktopApi.revealProjectDirectory(projectId)
  } catch (error) {
    const isMissing = /ENOENT|空间绑定目录不存在/.test(String(error))
    showError(isMissing ? '空间绑定目录不存在，请重新定位目录' : '无法打开空间绑定目录，请检查 Finder 权限')
  }
}
