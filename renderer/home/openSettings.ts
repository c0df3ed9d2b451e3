import { desktopApi } from '../shell/desktopApi'
import { appStore } from './appStore'

/** Shows the settings in their window, or inside this one when that cannot be opened. */
export function openSettings(): void {
  desktopApi.openSettingsWindow().catch(() => appStore.setState({ isSettingsOpen: true }))
}
