import { FolderTree } from '../../shell/kit/icons'
import { MenuRow } from '../../shell/kit/MenuRow'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import { fileManagerStore } from '../fileManagerStore'
import { updatePreference } from '../viewMemory'
import { GROUP_OPTIONS } from '../viewOptions'
import { ToolbarMenu } from './ToolbarMenu'

export function GroupMenu() {
  const groupKey = useStore(fileManagerStore, ({ preference }) => preference.groupKey)
  return (
    <ToolbarMenu name="group" icon={FolderTree} label={t('分组')} active={groupKey !== 'none'}>
      <h3>{t('分组方式')}</h3>
      {GROUP_OPTIONS.map(({ value, label }) => (
        <MenuRow
          key={value}
          chosen={value === groupKey}
          onClick={() => updatePreference({ groupKey: value })}
        >
          {t(label)}
        </MenuRow>
      ))}
    </ToolbarMenu>
  )
}
