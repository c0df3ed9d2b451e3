import { useEffect } from 'react'
import { GlassButton } from '../kit/GlassButton'
import { HardDrive, Trash2 } from '../kit/icons'
import { useAppLanguage } from '../language/appLanguage'
import { formatFileSize } from '../language/fileSizeText'
import { localizeSystemText, t } from '../language/t'
import { useStore } from '../store/createStore'
import type { SettingsPanelProps } from './SettingsPanelProps'
import {
  SettingsBackgroundChoices,
  SettingsLanguageSelect,
  SettingsSpacingChoices,
  SettingsThemeSelect,
} from './settingsChoices'
import { clearCache, measureCache, type SettingsStore } from './settingsStore'

export function BasicSettings({ store, preferences, update }: SettingsPanelProps) {
  useAppLanguage()
  return (
    <>
      <SettingsThemeSelect value={preferences.theme} onChange={(theme) => update({ theme })} />
      <SettingsLanguageSelect value={preferences.language} onChange={(language) => update({ language })} />
      <hr />
      <h3>{t('素材间距')}</h3>
      <SettingsSpacingChoices
        value={preferences.imageSpacing}
        onChange={(imageSpacing) => update({ imageSpacing })}
      />
      <hr />
      <h3>{t('画布底纹')}</h3>
      <SettingsBackgroundChoices
        value={preferences.canvasBackground}
        onChange={(canvasBackground) => update({ canvasBackground })}
      />
      <hr />
      <CacheCard store={store} />
    </>
  )
}

function CacheCard({ store }: { store: SettingsStore }) {
  const { isClearing, cacheMessage, cacheSize } = useStore(store, (state) => state)
  useEffect(() => {
    void measureCache(store)
  }, [store])

  const size = cacheSize === null ? '' : t('已占用约 {0}', formatFileSize(cacheSize))
  return (
    <section className="settings-card">
      <HardDrive size={16} aria-hidden="true" />
      <div>
        <b>{t('缩略图与索引缓存')}</b>
        <small className="even-figures" role="status">
          {(cacheMessage && localizeSystemText(cacheMessage.text)) || size || '\u00a0'}
        </small>
      </div>
      <GlassButton size="sm" disabled={isClearing} onClick={() => void clearCache(store)}>
        <Trash2 size={14} aria-hidden="true" />
        {isClearing ? t('清理中...') : t('释放缓存')}
      </GlassButton>
    </section>
  )
}
