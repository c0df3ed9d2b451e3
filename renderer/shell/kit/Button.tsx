import type { ComponentPropsWithRef } from 'react'
import './Button.css'
import { joinClasses } from './joinClasses'

export interface ButtonProps extends ComponentPropsWithRef<'button'> {
  variant?: 'primary' | 'secondary' | 'ghost' | 'danger' | 'accent'
  size?: 'sm' | 'md' | 'lg'
  loading?: boolean
}

/** A plain button. Every caller passes its `type`. */
export function Button({
  variant = 'secondary',
  size = 'md',
  loading = false,
  disabled,
  className,
  children,
  ...others
}: ButtonProps) {
  return (
    <button
      disabled={disabled || loading}
      className={joinClasses('button', `button-${variant}`, `button-${size}`, className)}
      {...others}
    >
      {loading && <Spinner />}
      {children}
    </button>
  )
}

export function Spinner() {
  return (
    <svg className="spinner" width="16" height="16" viewBox="0 0 24 24" fill="none" aria-hidden="true">
      <circle cx="12" cy="12" r="10" stroke="currentColor" strokeWidth="4" opacity="0.25" />
      <path d="M12 2a10 10 0 0 1 10 10h-4a6 6 0 0 0-6-6Z" fill="currentColor" opacity="0.75" />
    </svg>
  )
}
