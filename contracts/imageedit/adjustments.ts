import type { ImageEditorAdjustments } from './imageEditorRecords'

export type AdjustmentKey = keyof ImageEditorAdjustments

export interface AdjustmentDefinition {
  readonly key: AdjustmentKey
  readonly label: string
  readonly group: 'light' | 'color' | 'texture'
  readonly min: number
  readonly max: number
  readonly step: number
  readonly resetValue: number
}

const EXPOSURE = twoWay('exposure', '曝光', 'light')

/** In the order in which they are shown. */
export const ADJUSTMENT_DEFINITIONS: readonly AdjustmentDefinition[] = [
  EXPOSURE,
  twoWay('brilliance', '鲜明', 'light'),
  twoWay('highlights', '高光', 'light'),
  twoWay('shadows', '阴影', 'light'),
  twoWay('contrast', '对比度', 'light'),
  twoWay('brightness', '亮度', 'light'),
  twoWay('blackPoint', '黑点', 'light'),
  oneWay('softLight', '柔光', 'light'),
  twoWay('saturation', '饱和度', 'color'),
  twoWay('vibrance', '自然度', 'color'),
  twoWay('temperature', '色温', 'color'),
  twoWay('tint', '色调', 'color'),
  oneWay('sharpness', '锐度', 'texture'),
  twoWay('clarity', '清晰度', 'texture'),
  oneWay('grain', '颗粒', 'texture'),
  twoWay('vignette', '暗角', 'texture'),
]

export const DEFAULT_IMAGE_EDITOR_ADJUSTMENTS: ImageEditorAdjustments = {
  exposure: 0,
  brilliance: 0,
  highlights: 0,
  shadows: 0,
  contrast: 0,
  brightness: 0,
  blackPoint: 0,
  saturation: 0,
  vibrance: 0,
  temperature: 0,
  tint: 0,
  sharpness: 0,
  clarity: 0,
  softLight: 0,
  grain: 0,
  vignette: 0,
}

/** The exposure for a key that nobody knows. */
export function getAdjustmentDef(key: string): AdjustmentDefinition {
  return ADJUSTMENT_DEFINITIONS.find((definition) => definition.key === key) ?? EXPOSURE
}

/** Whether any adjustment counts as an edit. */
export function isAdjustmentsDirty(adjustments?: ImageEditorAdjustments | null): boolean {
  return ADJUSTMENT_DEFINITIONS.some(({ key }) => Math.abs(adjustments?.[key] ?? 0) > 0.001)
}

function twoWay(
  key: AdjustmentKey,
  label: string,
  group: AdjustmentDefinition['group'],
): AdjustmentDefinition {
  return { key, label, group, min: -100, max: 100, step: 1, resetValue: 0 }
}

function oneWay(
  key: AdjustmentKey,
  label: string,
  group: AdjustmentDefinition['group'],
): AdjustmentDefinition {
  return { ...twoWay(key, label, group), min: 0 }
}
