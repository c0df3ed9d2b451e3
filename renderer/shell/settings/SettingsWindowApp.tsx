import { desktopApi } from '../desktopApi'
import { isCommandKey, useKeyLayer } from '../kit/keyLayers'
import { SettingsLayout } from './SettingsLayout'
import './SettingsWindowApp.css'
import { useSettingsStore } from './settingsStore'

/** The settings in a window of their own. */
export function SettingsWindowApp({ initialTab }: { initialTab?: string }) {
  const store = useSettingsStore(initialTab)
  useKeyLayer(true, {
    last(event) {
      const closes = event.key === 'Escape' || isCommandKey(event, 'w') || isCommandKey(event, 'shift+w')
      if (!closes) return
      event.preventDefault()
      closeWindow()
    },
  })
  return (
    <main className="settings-window">
      <SettingsLayout store={store} onClose={closeWindow} inWindow />
    </main>
  )
}

function closeWindow(): void {
  void desktopApi.closeSettingsWindow()
}
