import type { ComponentPropsWithRef, ReactNode } from 'react'
import './Input.css'
import { joinClasses } from './joinClasses'

export interface InputProps extends ComponentPropsWithRef<'input'> {
  label?: string
  error?: ReactNode
  hint?: ReactNode
}

/** A labelled field of one line. */
export function Input({ label, error, hint, required, id, className, ...others }: InputProps) {
  const fieldId = id ?? label?.toLowerCase().replace(/\s+/g, '-')
  const note = error || hint
  const noteId = note && fieldId ? `${fieldId}-note` : undefined
  return (
    <div className="input">
      {label && (
        <label htmlFor={fieldId}>
          {label}
          {required && <span className="input-required"> *</span>}
        </label>
      )}
      <input
        id={fieldId}
        className={joinClasses('input-field', Boolean(error) && 'input-field-wrong', className)}
        aria-invalid={error ? true : undefined}
        aria-describedby={noteId}
        {...others}
      />
      {note && (
        <span id={noteId} className={error ? 'input-error' : 'input-hint'}>
          {note}
        </span>
      )}
    </div>
  )
}
