import { LayoutGrid } from '../../shell/kit/icons'
import { Segments } from '../../shell/kit/Segments'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import { fileManagerStore } from '../fileManagerStore'
import { updatePreference } from '../viewMemory'
import { LAYOUT_MODES, LAYOUT_SIZES } from '../viewOptions'
import { FileManagerLayoutIcon } from './LayoutIcon'
import './LayoutMenu.css'
import { ToolbarMenu } from './ToolbarMenu'

export function LayoutMenu() {
  const { layoutMode, layoutSize } = useStore(fileManagerStore, (state) => state.preference)
  return (
    <ToolbarMenu name="layout" icon={LayoutGrid} label={t('布局')}>
      <h3>{t('排列方式')}</h3>
      <div className="layout-menu-modes">
        {LAYOUT_MODES.map(({ value, label }) => (
          <button
            key={value}
            type="button"
            aria-pressed={value === layoutMode}
            onClick={() => updatePreference({ layoutMode: value })}
          >
            <FileManagerLayoutIcon mode={value} />
            {t(label)}
          </button>
        ))}
      </div>
      <h3>{t('缩略图大小')}</h3>
      <Segments
        className="layout-menu-sizes"
        label={t('缩略图大小')}
        value={layoutSize}
        options={LAYOUT_SIZES.map(({ value, label }) => ({ value, label: t(label) }))}
        onChange={(layoutSize) => updatePreference({ layoutSize })}
      />
    </ToolbarMenu>
  )
}
