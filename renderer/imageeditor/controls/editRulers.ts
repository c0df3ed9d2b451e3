import { getAdjustmentDef } from '../../../contracts/imageedit/adjustments'
import { t } from '../../shell/language/t'
import { changeTilt } from '../crop/cropOperations'
import { commitEdit } from '../editorHistory'
import { type EditorState, editorStore, type TransformParam } from '../editorStore'
import { updateAdjustment } from '../look/adjustmentOperations'
import type { RulerProps } from './TickRuler'

export function getTransformLabel(param: TransformParam): string {
  return { straighten: t('校正'), vertical: t('垂直'), horizontal: t('水平') }[param]
}

/** The ruler of the crop tab, for the tilt that is chosen. */
export function getTransformRuler({ edit, activeTransformParam, savingMode }: EditorState): RulerProps {
  const range =
    activeTransformParam === 'straighten'
      ? { min: -45, max: 45, step: 0.5 }
      : { min: -100, max: 100, step: 1 }
  return {
    ...range,
    value: edit.transform[activeTransformParam],
    label: getTransformLabel(activeTransformParam),
    disabled: savingMode !== null,
    onChange: changeTilt,
    onCommit: commitEdit,
    onHold: (isHeld) => editorStore.setState({ heldRuler: isHeld ? 'transform' : null }),
  }
}

/** The ruler of the adjust tab, for the adjustment that is chosen. */
export function getAdjustmentRuler({ edit, activeAdjustKey, savingMode }: EditorState): RulerProps {
  const { min, max, label } = getAdjustmentDef(activeAdjustKey)
  return {
    min,
    max,
    step: 1,
    value: edit.adjustments[activeAdjustKey],
    label: t(label),
    disabled: savingMode !== null,
    onChange: (value) => updateAdjustment(activeAdjustKey, value),
    onCommit: commitEdit,
    onHold: (isHeld) => editorStore.setState({ heldRuler: isHeld ? 'adjustment' : null }),
  }
}
