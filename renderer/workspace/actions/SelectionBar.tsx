import { canvasDocument, selectElements } from '../../canvas/document/canvasDocument'
import { GlassSurface } from '../../shell/kit/GlassSurface'
import { MenuRow } from '../../shell/kit/MenuRow'
import { Popover } from '../../shell/kit/Popover'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import type { AssetCanvasRuntime } from '../AssetCanvasRuntime'
import { ALIGNMENTS, type Alignment } from '../arranging/alignElements'
import { alignSelected, distributeSelected, organizeSelected } from '../arranging/arrangeSelection'
import { workspaceStore } from '../workspaceStore'
import { exportSelected } from './canvasActions'
import '../boardBar.css'
import './SelectionBar.css'

const alignments = Object.keys(ALIGNMENTS) as Alignment[]

/** What can be done with several chosen images. */
export function SelectionBar({ host }: { readonly host: AssetCanvasRuntime }) {
  const { onStatus } = host
  const count = useStore(canvasDocument, ({ selectedIds }) => selectedIds.length)
  const isMenuOpen = useStore(workspaceStore, ({ openMenu }) => openMenu === 'align')
  if (count < 2) return null
  return (
    <GlassSurface className="board-bar" shape="capsule">
      <span>
        {t('已选')} <b className="even-figures">{count}</b> {t('个素材')}
      </span>
      <button type="button" onClick={() => organizeSelected(onStatus)}>
        {t('整理布局')}
      </button>
      <button type="button" onClick={() => exportSelected(host)}>
        {t('导出')}
      </button>
      <Popover
        open={isMenuOpen}
        onOpenChange={(open) => workspaceStore.setState({ openMenu: open ? 'align' : null })}
        trigger={<button type="button">{t('对齐')}</button>}
      >
        <h3>{t('对齐')}</h3>
        <div className="selection-bar-alignments">
          {alignments.map((alignment) => (
            <MenuRow key={alignment} onClick={() => alignSelected(alignment, onStatus)}>
              {t(ALIGNMENTS[alignment].label)}
            </MenuRow>
          ))}
        </div>
        <h3>{t('均分')}</h3>
        <MenuRow onClick={() => distributeSelected('horizontal', onStatus)}>{t('水平均分')}</MenuRow>
        <MenuRow onClick={() => distributeSelected('vertical', onStatus)}>{t('垂直均分')}</MenuRow>
      </Popover>
      <button type="button" onClick={() => selectElements([])}>
        {t('取消选择')}
      </button>
    </GlassSurface>
  )
}
