import type { ImageSpacing } from './userPreferences'

/** The gaps between the cards of the gallery, in pixels, as the settings offer them. */
export const IMAGE_SPACING_CONFIG = [
  { value: 'compact', label: '紧凑', gap: 12 },
  { value: 'standard', label: '标准', gap: 16 },
  { value: 'spacious', label: '宽松', gap: 24 },
] as const satisfies readonly { value: ImageSpacing; label: string; gap: number }[]
