import type { MessageKey } from '../../../contracts/language/english'
import { useAppLanguage } from '../language/appLanguage'
import { t } from '../language/t'
import './ShortcutSettings.css'

interface Shortcut {
  readonly action: MessageKey
  readonly keys: readonly string[]
  /** Left out in the settings' own window. */
  readonly dialogOnly?: true
}

const SHORTCUT_GROUPS: readonly { readonly title: MessageKey; readonly shortcuts: readonly Shortcut[] }[] = [
  {
    title: '画廊与浏览',
    shortcuts: [
      { action: '快速大图预览', keys: ['Space / 单击'] },
      { action: '全局搜索素材', keys: ['⌘ F'] },
      { action: '全选素材', keys: ['⌘ A'] },
      { action: '切换网格视图', keys: ['1', '2', '3'] },
      { action: '方向键导航', keys: ['↑ ↓ ← →'] },
    ],
  },
  {
    title: '通用与窗口',
    shortcuts: [
      { action: '偏好设置', keys: ['⌘ ,'] },
      { action: '关闭弹窗 / 收起侧栏', keys: ['Esc'] },
    ],
  },
  {
    title: '图片编辑',
    shortcuts: [
      { action: '保存编辑结果', keys: ['⌘ S'] },
      { action: '撤销修改', keys: ['⌘ Z'] },
      { action: '重做修改', keys: ['⌘ ⇧ Z'], dialogOnly: true },
      { action: '100% 原始比例', keys: ['O'], dialogOnly: true },
    ],
  },
]

/** For reference: the views themselves hear the keys. */
export function ShortcutSettings({ inWindow }: { inWindow: boolean }) {
  useAppLanguage()
  return SHORTCUT_GROUPS.map(({ title, shortcuts }) => (
    <section key={title} className="shortcut-settings">
      <h3>{t(title)}</h3>
      <ul>
        {shortcuts
          .filter(({ dialogOnly }) => !(dialogOnly && inWindow))
          .map(({ action, keys }) => (
            <li key={action}>
              {t(action)}
              <span>
                {keys.map((key) => (
                  <kbd key={key}>{key === 'Space / 单击' ? t(key) : key}</kbd>
                ))}
              </span>
            </li>
          ))}
      </ul>
    </section>
  ))
}
