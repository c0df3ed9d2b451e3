import { pathName } from '../../contracts/assets/pathParts'
import type { PictureSize } from '../../contracts/imageedit/editGeometry'
import type { ImageEditorGetSourceResult } from '../../contracts/imageedit/imageEditorRecords'
import { t } from '../shell/language/t'

export function displayName({ asset, source }: ImageEditorGetSourceResult): string {
  return asset.title || pathName(source.sourceRelativePath) || t('图片')
}

export function formatDimensions({ width, height }: PictureSize): string {
  return `${Math.max(1, Math.round(width))} × ${Math.max(1, Math.round(height))}`
}

export function formatDimensionsSummary(canvas: PictureSize, crop: PictureSize): string {
  const [whole, kept] = [formatDimensions(canvas), formatDimensions(crop)]
  return whole === kept ? whole : `${whole} → ${kept}`
}

export function formatAngle(value: number): string {
  const tenths = Math.abs(value) < 0.05 ? 0 : Math.round(value * 10)
  return `${tenths / 10}°`
}

/** "+12", "-5" or "0". */
export function formatSigned(value: number): string {
  const whole = Math.round(value) + 0
  return whole > 0 ? `+${whole}` : `${whole}`
}
