import { useId } from 'react'
import './Wordmark.css'

/** The product's name, its two o's woven into each other. As large as the text around it. */
export function Wordmark() {
  const id = useId()
  return (
    <span className="wordmark" role="img" aria-label="BriskLoom">
      BriskL
      <svg viewBox="0 0 33.6 20" fill="none" stroke="currentColor" strokeWidth="3.7" aria-hidden="true">
        <mask id={`${id}-left`} maskUnits="userSpaceOnUse" x="-5" y="-5" width="50" height="30">
          <path fill="#fff" stroke="none" d="M-5-5h50v30h-50z" />
          <path stroke="#000" strokeWidth="6.1" d="M16.4 10A8.1 8.1 0 0 0 20.4 17.1" />
        </mask>
        <mask id={`${id}-right`} maskUnits="userSpaceOnUse" x="-5" y="-5" width="50" height="30">
          <path fill="#fff" stroke="none" d="M-5-5h50v30h-50z" />
          <path stroke="#000" strokeWidth="6.1" d="M17.2 10A8.1 8.1 0 0 0 13.2 2.9" />
        </mask>
        <circle cx="9.1" cy="10" r="8.1" mask={`url(#${id}-left)`} />
        <circle cx="24.5" cy="10" r="8.1" mask={`url(#${id}-right)`} />
      </svg>
      m
    </span>
  )
}
