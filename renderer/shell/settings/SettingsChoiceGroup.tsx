import type { KeyboardEvent, ReactNode } from 'react'
import { Check } from '../kit/icons'
import { joinClasses } from '../kit/joinClasses'
import './SettingsChoiceGroup.css'

export interface SettingsChoiceOption<Value extends string> {
  readonly value: Value
  /** Already translated. */
  readonly label: string
  readonly detail?: ReactNode
  /** A small picture of the choice. */
  readonly preview?: ReactNode
  /** Language of the label, where it is not that of the page. */
  readonly lang?: string
}

export interface SettingsChoiceGroupProps<Value extends string> {
  label: string
  value: Value
  onChange(value: Value): void
  options: readonly SettingsChoiceOption<Value>[]
  /** One below the other, instead of side by side. */
  rows?: boolean
  /** Id of the text that says what went wrong. */
  errorId?: string
}

/** One choice of several. Arrow keys choose at once, and the whole group is one stop of the Tab key. */
export function SettingsChoiceGroup<Value extends string>({
  label,
  value,
  onChange,
  options,
  rows = false,
  errorId,
}: SettingsChoiceGroupProps<Value>) {
  const chooseByKey = (event: KeyboardEvent<HTMLElement>, index: number) => {
    const target = findTarget(event.key, index, options.length)
    const option = options[target ?? -1]
    if (target === undefined || !option) return
    event.preventDefault()
    const buttons = event.currentTarget.parentElement?.children
    onChange(option.value)
    ;(buttons?.[target] as HTMLElement | undefined)?.focus()
  }

  return (
    <div
      role="radiogroup"
      aria-label={label}
      aria-invalid={errorId ? true : undefined}
      aria-describedby={errorId}
      className={joinClasses('settings-choice-group', rows && 'settings-choice-group-rows')}
    >
      {options.map((option, index) => (
        // biome-ignore lint/a11y/useSemanticElements: a native radio button cannot hold a picture and a detail.
        <button
          key={option.value}
          type="button"
          role="radio"
          aria-label={option.label}
          aria-checked={option.value === value}
          tabIndex={option.value === value ? 0 : -1}
          className="settings-choice"
          onClick={() => onChange(option.value)}
          onKeyDown={(event) => chooseByKey(event, index)}
        >
          {option.preview && (
            <span className="settings-choice-preview" aria-hidden="true">
              {option.preview}
            </span>
          )}
          <span className="settings-choice-text">
            <span lang={option.lang}>{option.label}</span>
            {option.detail && <small>{option.detail}</small>}
          </span>
          {rows && <Check className="settings-choice-mark" size={16} aria-hidden="true" />}
        </button>
      ))}
    </div>
  )
}

function findTarget(key: string, index: number, count: number): number | undefined {
  switch (key) {
    case 'ArrowRight':
    case 'ArrowDown':
      return (index + 1) % count
    case 'ArrowLeft':
    case 'ArrowUp':
      return (index + count - 1) % count
    case 'Home':
      return 0
    case 'End':
      return count - 1
    default:
      return undefined
  }
}
