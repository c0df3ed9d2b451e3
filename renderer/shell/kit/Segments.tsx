import type { ReactNode } from 'react'
import { joinClasses } from './joinClasses'
import './Segments.css'

export interface SegmentsProps<Value extends string> {
  /** `null`: none is chosen. */
  value: Value | null
  options: readonly { readonly value: NoInfer<Value>; readonly label: ReactNode; readonly name?: string }[]
  onChange(value: Value): void
  label: string
  className?: string
}

/** A few short choices side by side, one of them chosen. */
export function Segments<Value extends string>({
  value,
  options,
  onChange,
  label,
  className,
}: SegmentsProps<Value>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a frame and a legend.
    <div role="group" aria-label={label} className={joinClasses('segments', className)}>
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          aria-label={option.name}
          aria-pressed={option.value === value}
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  )
}
