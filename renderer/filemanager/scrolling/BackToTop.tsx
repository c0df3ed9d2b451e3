import { useEffect, useRef, useState } from 'react'
import { GlassButton } from '../../shell/kit/GlassButton'
import { ArrowUp } from '../../shell/kit/icons'
import { Tooltip } from '../../shell/kit/Tooltip'
import { t } from '../../shell/language/t'
import './BackToTop.css'
import { scrollSource } from './scrollSource'

const THRESHOLD = 32
/** The arrow nudges upwards for this long, and the button with it. */
const FEEDBACK_DURATION = 180

/** A round button that appears once the files have been scrolled. */
export function BackToTop() {
  const [isScrolled, setScrolled] = useState(false)
  const [isReturning, setReturning] = useState(false)
  const feedback = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => {
    const follow = () => setScrolled((scrollSource.read()?.scrollTop ?? 0) > THRESHOLD)
    follow()
    const unsubscribe = scrollSource.subscribe(follow)
    return () => {
      unsubscribe()
      clearTimeout(feedback.current)
    }
  }, [])

  const returnToTop = () => {
    if (!scrollSource.read()?.scrollTop) return
    setReturning(true)
    scrollSource.scrollTo(0)
    clearTimeout(feedback.current)
    feedback.current = setTimeout(() => setReturning(false), FEEDBACK_DURATION)
  }
  const isShown = isScrolled || isReturning
  return (
    <div className={isShown ? 'back-to-top back-to-top-shown' : 'back-to-top'} inert={!isShown}>
      <Tooltip content={t('回到顶部')} position="left">
        <GlassButton
          shape="circle"
          aria-label={t('回到顶部')}
          className={isReturning ? 'back-to-top-returning' : undefined}
          onPointerDown={(event) => event.stopPropagation()}
          onClick={returnToTop}
        >
          <ArrowUp size={17} aria-hidden="true" />
        </GlassButton>
      </Tooltip>
    </div>
  )
}
