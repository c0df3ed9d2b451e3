import { ADJUSTMENT_DEFINITIONS } from '../../../contracts/imageedit/adjustments'
import { localizeSystemText, t } from '../../shell/language/t'
import { useStore } from '../../shell/store/createStore'
import { selectRatio } from '../crop/cropOperations'
import { ALL_RATIO_OPTIONS, ratioValue } from '../crop/ratioOptions'
import { editorStore, getCanvas } from '../editorStore'
import { formatSigned } from '../editorTexts'
import { resetAdjustment } from '../look/adjustmentOperations'
import { ADJUSTMENT_ICONS } from '../look/lookIcons'
import { CircularToolButton } from './CircularToolButton'

const SHAPE_SIZE = 15

// The dials that both layouts show.

export function RatioDials() {
  const state = useStore(editorStore, (state) => state)
  const { crop, ratioKey } = state.edit
  const canvas = getCanvas(state)
  return ALL_RATIO_OPTIONS.map(({ key, label }) => {
    const name = localizeSystemText(label)
    const ratio = ratioValue(key, canvas)
    return (
      <CircularToolButton
        key={key}
        icon={<RatioShapeIcon ratio={ratio ?? crop.width / crop.height} isFree={!ratio} />}
        label={name}
        title={t('比例：{0}', name)}
        active={key === ratioKey}
        disabled={state.savingMode !== null}
        onClick={() => selectRatio(key)}
      />
    )
  })
}

/** In focus mode, `dimsOthers` leaves only the dial whose ruler is held. */
export function AdjustmentDials({ dimsOthers = false }: { readonly dimsOthers?: boolean }) {
  const { edit, activeAdjustKey, heldRuler, savingMode } = useStore(editorStore, (state) => state)
  return ADJUSTMENT_DEFINITIONS.map(({ key, label, min, max }) => {
    const Icon = ADJUSTMENT_ICONS[key]
    const name = t(label)
    const value = edit.adjustments[key]
    return (
      <CircularToolButton
        key={key}
        icon={<Icon aria-hidden="true" />}
        label={name}
        title={t('{0} (右键重置为0)', name)}
        active={key === activeAdjustKey}
        dimmed={dimsOthers && heldRuler !== null && key !== activeAdjustKey}
        disabled={savingMode !== null}
        badge={formatSigned(value)}
        progress={{ value, min, max }}
        onClick={() => editorStore.setState({ activeAdjustKey: key })}
        onReset={() => resetAdjustment(key)}
      />
    )
  })
}

function RatioShapeIcon({ ratio, isFree }: { readonly ratio: number; readonly isFree: boolean }) {
  const width = SHAPE_SIZE * Math.min(1, ratio)
  const height = SHAPE_SIZE * Math.min(1, 1 / ratio)
  return (
    <i
      className={isFree ? 'ratio-shape ratio-shape-free' : 'ratio-shape'}
      style={{ width: Math.max(4, width), height: Math.max(4, height) }}
    />
  )
}
