import { useAppLanguage } from '../../shell/language/appLanguage'
import { t } from '../../shell/language/t'
import { type RulerProps, TickRuler } from './TickRuler'

/** The right panel's ruler; its upper end is the highest value. */
export function VerticalRuler(props: RulerProps) {
  useAppLanguage()
  return (
    <TickRuler {...props} direction="vertical" title={t('上下滑动调节，双击归零')} restLength={() => 10} />
  )
}
