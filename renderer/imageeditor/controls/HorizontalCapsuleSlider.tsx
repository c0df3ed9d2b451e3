import type { CSSProperties, PointerEvent } from 'react'
import { useAppLanguage } from '../../shell/language/appLanguage'
import { t } from '../../shell/language/t'
import { clamp } from '../crop/cropGeometry'
import { sliderKeys } from './sliderKeys'
import '../../shell/kit/sliderKnob.css'
import './HorizontalCapsuleSlider.css'

export interface HorizontalCapsuleSliderProps {
  /** Percent. */
  readonly value: number
  readonly disabled: boolean
  onChange(value: number): void
  onCommit(): void
}

/** How strong a filter is. */
export function HorizontalCapsuleSlider({
  value,
  disabled,
  onChange,
  onCommit,
}: HorizontalCapsuleSliderProps) {
  useAppLanguage()
  const percent = Math.round(value)
  const follow = (event: PointerEvent<HTMLElement>) => {
    const { left, width } = event.currentTarget.getBoundingClientRect()
    onChange(Math.round(clamp((event.clientX - left) / width, 0, 1) * 100))
  }
  return (
    <div className="capsule-slider">
      {t('滤镜强度')}
      <div
        role="slider"
        tabIndex={disabled ? -1 : 0}
        aria-label={t('滤镜强度')}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={percent}
        aria-disabled={disabled}
        title={t('滤镜强度：{0}{1}（双击重置为 100%）', percent, '%')}
        className="capsule-slider-track"
        style={{ '--at': `${value}%` } as CSSProperties}
        onPointerDown={(event) => {
          if (disabled) return
          event.currentTarget.setPointerCapture(event.pointerId)
          follow(event)
        }}
        onPointerMove={(event) =>
          !disabled && event.currentTarget.hasPointerCapture(event.pointerId) && follow(event)
        }
        onPointerUp={() => !disabled && onCommit()}
        onDoubleClick={() => {
          if (disabled) return
          onChange(100)
          onCommit()
        }}
        {...sliderKeys({ value, disabled, onChange, onCommit, min: 0, max: 100, step: 1 })}
      >
        <b className="slider-knob" />
      </div>
      <output>{percent}%</output>
    </div>
  )
}
