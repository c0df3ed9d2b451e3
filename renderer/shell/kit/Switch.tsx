import type { ComponentPropsWithRef } from 'react'
import { joinClasses } from './joinClasses'
import './Switch.css'

export interface SwitchProps extends Omit<ComponentPropsWithRef<'button'>, 'onChange'> {
  checked: boolean
  onChange(checked: boolean): void
}

export function Switch({ checked, onChange, className, ...others }: SwitchProps) {
  return (
    <button
      type="button"
      role="switch"
      aria-checked={checked}
      className={joinClasses('switch', className)}
      onClick={() => onChange(!checked)}
      {...others}
    />
  )
}
