import { ArrowUpDown } from '../../shell/kit/icons'
import { Segments } from '../../shell/kit/Segments'
import { joinWords } from '../../shell/language/joinWords'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import { fileManagerStore } from '../fileManagerStore'
import { updatePreference } from '../viewMemory'
import { getSortPreferenceLabel, SORT_OPTIONS } from '../viewOptions'
import './SortMenu.css'
import { ToolbarMenu } from './ToolbarMenu'

const directions = ['asc', 'desc'] as const

export function SortMenu() {
  const { key, direction } = useStore(fileManagerStore, (state) => state.preference)
  const choice = getSortPreferenceLabel(key, direction)
  return (
    <ToolbarMenu name="sort" icon={ArrowUpDown} label={t('排序：{0}', choice)} tooltip={choice}>
      <h3>{t('排序方式')}</h3>
      {SORT_OPTIONS.map((option) => {
        const label = t(option.label)
        return (
          <div key={option.value} className="sort-menu-row">
            {label}
            <Segments
              label={t('{0}排序方向', label)}
              value={option.value === key ? direction : null}
              options={directions.map((value) => {
                const text = option.directions[value]()
                return { value, label: text, name: joinWords(label, text) }
              })}
              onChange={(direction) => updatePreference({ key: option.value, direction })}
            />
          </div>
        )
      })}
    </ToolbarMenu>
  )
}
