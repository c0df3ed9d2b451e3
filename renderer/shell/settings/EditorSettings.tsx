import type { MessageKey } from '../../../contracts/language/english'
import { Check } from '../kit/icons'
import { Switch } from '../kit/Switch'
import { useAppLanguage } from '../language/appLanguage'
import { t } from '../language/t'
import type { ImageEditorSaveStrategy } from '../preferences/userPreferences'
import type { SettingsPanelProps } from './SettingsPanelProps'
import { SettingsLayoutChoices } from './settingsChoices'

interface SaveStrategy {
  readonly id: ImageEditorSaveStrategy
  readonly title: MessageKey
  readonly tag?: MessageKey
  readonly description: MessageKey
}

const SAVE_STRATEGIES: readonly SaveStrategy[] = [
  {
    id: 'new-version',
    title: '生成新版本并保留原图',
    tag: '推荐',
    description: '自动递增 V2/V3，随时回退',
  },
  { id: 'overwrite', title: '直接覆盖源文件', description: '原地更新源图' },
  { id: 'copy', title: '另存为副本文件', description: '保存在原图旁边，原图不变' },
]

export function EditorSettings({ preferences, update }: SettingsPanelProps) {
  useAppLanguage()
  return (
    <>
      <h3>{t('工作区布局')}</h3>
      <SettingsLayoutChoices
        value={preferences.imageEditorLayout}
        onChange={(imageEditorLayout) => update({ imageEditorLayout })}
      />
      <hr />
      <h3>{t('保存与版本策略')}</h3>
      {/* Not a `SettingsChoiceGroup`: there, an arrow key alone would choose to overwrite originals. */}
      <div
        role="radiogroup"
        aria-label={t('保存与版本策略')}
        className="settings-choice-group settings-choice-group-rows"
      >
        {SAVE_STRATEGIES.map(({ id, title, tag, description }) => (
          // biome-ignore lint/a11y/useSemanticElements: a native radio button cannot hold a tag and a description.
          <button
            key={id}
            type="button"
            role="radio"
            aria-checked={preferences.imageEditorSaveStrategy === id}
            className="settings-choice settings-strategy"
            onClick={() => update({ imageEditorSaveStrategy: id })}
          >
            <span className="settings-choice-text">
              {t(title)} {tag && <span className="settings-tag">{t(tag)}</span>}
              <small>{t(description)}</small>
            </span>
            <Check className="settings-choice-mark" size={16} aria-hidden="true" />
          </button>
        ))}
      </div>
      <hr />
      <section className="settings-card">
        <div>
          <b>{t('纵向机械刻度标尺')}</b>
          <small>{t('在边缘展示像素标尺与对齐尺寸')}</small>
        </div>
        <Switch
          aria-label={t('纵向机械刻度标尺')}
          checked={preferences.imageEditorShowRuler}
          onChange={(imageEditorShowRuler) => update({ imageEditorShowRuler })}
        />
      </section>
    </>
  )
}
