import {
  type AdjustmentKey,
  DEFAULT_IMAGE_EDITOR_ADJUSTMENTS,
} from '../../../contracts/imageedit/adjustments'
import type { ImageEditorAdjustments } from '../../../contracts/imageedit/imageEditorRecords'
import { changeEdit, commitEdit } from '../editorHistory'
import { editorStore } from '../editorStore'

const ENHANCED: Partial<ImageEditorAdjustments> = {
  exposure: 4,
  brilliance: 12,
  highlights: -8,
  shadows: 10,
  contrast: 6,
  brightness: 2,
  saturation: 4,
  vibrance: 14,
  clarity: 8,
}

export function updateAdjustment(key: AdjustmentKey, value: number): void {
  changeEdit({ adjustments: { ...editorStore.getState().edit.adjustments, [key]: value } })
}

export function resetAdjustment(key: AdjustmentKey): void {
  updateAdjustment(key, 0)
  commitEdit()
}

export function resetAdjustments(): void {
  changeEdit({ adjustments: DEFAULT_IMAGE_EDITOR_ADJUSTMENTS })
  commitEdit()
}

export function autoEnhance(): void {
  changeEdit({ adjustments: { ...editorStore.getState().edit.adjustments, ...ENHANCED } })
  commitEdit()
}
