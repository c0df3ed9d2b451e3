import { nameForSystem } from '../../../contracts/language/nameForSystem'
import { canvasCamera } from '../../canvas/camera/viewportMotion'
import { setCanvasScale } from '../../canvas/interaction/canvasInteraction'
import { ChevronDown } from '../../shell/kit/icons'
import { MenuRow } from '../../shell/kit/MenuRow'
import { Popover } from '../../shell/kit/Popover'
import { t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import { fitAllVisibleElements, stepZoom } from '../camera/zoomCommands'
import { useVisibleElements } from '../visibleElements'
import { workspaceStore } from '../workspaceStore'
import './ZoomMenu.css'

const PRESETS = [0.5, 1, 2]
/** The scale may be this far from a preset. */
const PRESET_TOLERANCE = 0.005

/** Shows how far the board is enlarged, and changes that. */
export function ZoomMenu() {
  const isOpen = useStore(workspaceStore, (state) => state.openMenu === 'zoom')
  const scale = useStore(canvasCamera, (camera) => camera.rendered.scale)
  const hasElements = useVisibleElements().length > 0
  return (
    <Popover
      open={isOpen}
      onOpenChange={(open) => workspaceStore.setState({ openMenu: open ? 'zoom' : null })}
      trigger={
        <button type="button" className="zoom-menu-button even-figures" aria-label={t('缩放')}>
          {toPercent(scale)}
          <ChevronDown size={13} aria-hidden="true" />
        </button>
      }
    >
      <MenuRow end={nameForSystem('⌘ +')} onClick={() => stepZoom(1)}>
        {t('放大')}
      </MenuRow>
      <MenuRow end={nameForSystem('⌘ -')} onClick={() => stepZoom(-1)}>
        {t('缩小')}
      </MenuRow>
      <MenuRow end={nameForSystem('⇧ 1')} disabled={!hasElements} onClick={fitAllVisibleElements}>
        {t('显示画布所有元素')}
      </MenuRow>
      <hr />
      {PRESETS.map((preset) => (
        <MenuRow
          key={preset}
          chosen={Math.abs(scale - preset) <= PRESET_TOLERANCE}
          onClick={() => {
            workspaceStore.setState({ openMenu: null })
            setCanvasScale(preset, { animate: false })
          }}
        >
          {t('缩放至')} {toPercent(preset)}
        </MenuRow>
      ))}
    </Popover>
  )
}

function toPercent(scale: number): string {
  return `${Math.round(scale * 100)}%`
}
