import type { PictureSize } from '../../../contracts/imageedit/editGeometry'

export interface CropRatioOption {
  readonly key: string
  readonly label: string
  /** Width by height; "free" and "original" have none of their own. */
  readonly ratio?: number
}

export const ALL_RATIO_OPTIONS: readonly CropRatioOption[] = [
  { key: 'free', label: '自由' },
  { key: 'original', label: '原始' },
  { key: 'square', label: '1:1', ratio: 1 },
  ...[
    [16, 9],
    [4, 3],
    [3, 2],
    [5, 4],
    [7, 5],
    [5, 3],
  ].flatMap(([long = 1, short = 1]) => [toOption(long, short), toOption(short, long)]),
]

/** Undefined leaves the crop free. */
export function ratioValue(key: string, canvas: PictureSize): number | undefined {
  if (key === 'original') return canvas.width / canvas.height
  return ALL_RATIO_OPTIONS.find((option) => option.key === key)?.ratio
}

/** The ratio that a quarter turn makes of this one. */
export function invertRatio(key: string): string {
  return key.split(':').reverse().join(':')
}

function toOption(width: number, height: number): CropRatioOption {
  const key = `${width}:${height}`
  return { key, label: key, ratio: width / height }
}
