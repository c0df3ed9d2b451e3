import type { AdjustmentKey } from '../../../contracts/imageedit/adjustments'
import type { FilterCategory } from '../../../contracts/imageedit/filterPresets'
import type { IconComponent } from '../../shell/kit/createIcon'
import {
  Aperture,
  CenterFocus,
  Contrast,
  Disc,
  Droplet,
  Feather,
  Film,
  Flame,
  Focus,
  Lightbulb,
  Moon,
  Palette,
  Sparkles,
  Sun,
  SunMedium,
  Thermometer,
  Tv,
  UserRound,
} from '../../shell/kit/icons'

export const ADJUSTMENT_ICONS: Readonly<Record<AdjustmentKey, IconComponent>> = {
  exposure: SunMedium,
  brilliance: Sparkles,
  highlights: Sun,
  shadows: Moon,
  contrast: Contrast,
  brightness: Lightbulb,
  blackPoint: CenterFocus,
  softLight: Feather,
  saturation: Droplet,
  vibrance: Flame,
  temperature: Thermometer,
  tint: Palette,
  sharpness: Focus,
  clarity: Aperture,
  grain: Tv,
  vignette: Disc,
}

export const FILTER_CATEGORY_ICONS: Readonly<Record<FilterCategory, IconComponent>> = {
  basic: Sparkles,
  portrait: UserRound,
  style: Film,
  humanities: Feather,
  landscape: Sun,
  food: Flame,
}
