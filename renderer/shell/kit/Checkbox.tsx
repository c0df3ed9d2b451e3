import type { ComponentPropsWithRef, ReactNode } from 'react'
import './Checkbox.css'
import { Check } from './icons'
import { joinClasses } from './joinClasses'

export interface CheckboxProps extends Omit<ComponentPropsWithRef<'input'>, 'onChange' | 'type'> {
  checked: boolean
  onChange(checked: boolean): void
  label: ReactNode
}

export function Checkbox({ checked, onChange, label, disabled, className, ...others }: CheckboxProps) {
  return (
    <label className={joinClasses('checkbox', className)} data-disabled={disabled ? '' : undefined}>
      <input
        type="checkbox"
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.target.checked)}
        {...others}
      />
      <span className="checkbox-box" aria-hidden="true">
        <Check size={12} strokeWidth={3} />
      </span>
      <span>{label}</span>
    </label>
  )
}
