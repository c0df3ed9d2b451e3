import type { MessageKey } from '../../../contracts/language/english'
import type { CanvasImageLayoutMode, CanvasSortPreference } from '../../canvascore/organize/sortPreference'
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

type Layout = Required<Pick<CanvasSortPreference, 'layoutMode' | 'layoutSize'>>

export function LayoutMenu() {
  const preference = useStore(fileManagerStore, (state) => state.preference)
  return (
    <ToolbarMenu name="layout" icon={LayoutGrid} label={t('布局')}>
      <LayoutChoices {...preference} modes={LAYOUT_MODES} onChange={updatePreference} />
    </ToolbarMenu>
  )
}

export interface LayoutChoicesProps extends Layout {
  readonly modes: readonly { readonly value: CanvasImageLayoutMode; readonly label: MessageKey }[]
  onChange(change: Partial<Layout>): void
}

/** How pictures are arranged, and how large they are. */
export function LayoutChoices({ layoutMode, layoutSize, modes, onChange }: LayoutChoicesProps) {
  return (
    <>
      <h3>{t('排列方式')}</h3>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a frame and a legend. */}
      <div role="group" aria-label={t('图片排列方式')} className="layout-menu-modes">
        {modes.map(({ value, label }) => (
          <button
            key={value}
            type="button"
            aria-pressed={value === layoutMode}
            onClick={() => onChange({ layoutMode: value })}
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
        onChange={(layoutSize) => onChange({ layoutSize })}
      />
    </>
  )
}
