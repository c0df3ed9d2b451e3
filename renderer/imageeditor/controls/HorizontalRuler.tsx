import { useAppLanguage } from '../../shell/language/appLanguage'
import { t } from '../../shell/language/t'
import { type RulerProps, TickRuler } from './TickRuler'

/** The bottom dock's ruler, with its value above. */
export function HorizontalRuler({ reading, ...ruler }: RulerProps & { readonly reading: string }) {
  useAppLanguage()
  return (
    <>
      <output className="tick-ruler-reading">{reading}</output>
      <TickRuler
        {...ruler}
        direction="horizontal"
        title={t('左右拖拽调节，双击归零')}
        restLength={(tick) => (tick % 10 === 0 ? 11 : 7)}
      />
    </>
  )
}
