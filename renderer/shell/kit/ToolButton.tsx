import type { ComponentPropsWithRef } from 'react'
import type { IconComponent } from './createIcon'
import { joinClasses } from './joinClasses'
import './ToolButton.css'

export interface ToolButtonProps extends ComponentPropsWithRef<'button'> {
  icon: IconComponent
  /** Its name for assistive technology; a `Tooltip` around it shows it to the eye. */
  'aria-label': string
  /** A blue dot: what the button controls is at work. */
  active?: boolean
  size?: 'sm' | 'md'
}

/** A round button of a toolbar. Lit while its menu is open. */
export function ToolButton({ icon: Icon, active, size = 'md', className, ...others }: ToolButtonProps) {
  return (
    <button
      type="button"
      className={joinClasses('tool-button', `tool-button-${size}`, active && 'tool-button-active', className)}
      {...others}
    >
      <Icon size={size === 'sm' ? 15 : 16} aria-hidden="true" />
    </button>
  )
}
