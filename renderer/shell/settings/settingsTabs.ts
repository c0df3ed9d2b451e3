import type { MessageKey } from '../../../contracts/language/english'
import type { IconComponent } from '../kit/createIcon'
import { Crop, KeyRound, SlidersHorizontal, Sparkles } from '../kit/icons'

export type SettingsTab = 'basic' | 'editor' | 'shortcuts' | 'about'

export interface SettingsNavItem {
  readonly id: SettingsTab
  readonly labelKey: MessageKey
  readonly subtitleKey: MessageKey
  readonly icon: IconComponent
}

export const SETTINGS_NAV_ITEMS: readonly SettingsNavItem[] = [
  { id: 'basic', labelKey: '基础设置', subtitleKey: '界面与画廊首选项', icon: SlidersHorizontal },
  { id: 'editor', labelKey: '编辑设置', subtitleKey: '图片编辑与保存策略', icon: Crop },
  { id: 'shortcuts', labelKey: '快捷键', subtitleKey: '全局键盘交互速查', icon: KeyRound },
  { id: 'about', labelKey: '关于', subtitleKey: '软件状态与动态', icon: Sparkles },
]

/** The tab that a host asks for; the image editor names its own. */
export function normalizeTab(tab: string | undefined): SettingsTab {
  if (tab === 'image-editor') return 'editor'
  return SETTINGS_NAV_ITEMS.find(({ id }) => id === tab)?.id ?? 'basic'
}
