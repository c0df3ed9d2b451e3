import { useEffect } from 'react'
import { desktopApi } from '../desktopApi'
import { useKeyLayer } from '../kit/keyLayers'
import { useAppLanguage } from '../language/appLanguage'
import { t } from '../language/t'
import { SettingsLayout } from './SettingsLayout'
import './SettingsWindowApp.css'
import { useSettingsStore } from './settingsStore'

export function SettingsWindowApp({ initialTab }: { initialTab?: string }) {
  const store = useSettingsStore(initialTab)
  useAppLanguage()
  const title = t('偏好设置')
  useEffect(() => {
    document.title = title
  }, [title])
  useKeyLayer(true, { last: { escape: closeWindow, 'mod+w': closeWindow, 'mod+shift+w': closeWindow } })
  return (
    <main className="settings-window">
      <SettingsLayout store={store} onClose={closeWindow} inWindow />
    </main>
  )
}

function closeWindow(): void {
  void desktopApi.closeSettingsWindow()
}
