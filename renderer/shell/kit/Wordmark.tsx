import { useId } from 'react'
import './Wordmark.css'

/** The product's name, its two o's woven into each other. As large as the text around it. */
export function Wordmark() {
  const id = useId()
  return (
    <span className="wordmark" role="img" aria-label="BriskLoom">
      BriskL
      <svg viewBox="0 0 33.6 20" fill="none" stroke="currentColor" strokeWidth="3.7" aria-hidden="true">
        {/* The thread passes under itself once: a gap is cut where it does. */}
        <mask id={id} maskUnits="userSpaceOnUse" x="-5" y="-5" width="50" height="30">
          <path fill="#fff" stroke="none" d="M-5-5h50v30h-50z" />
          <path
            stroke="#000"
            strokeWidth="6.1"
            d="M12.75 2.985A8.1 8.1 0 0 1 16.8 10A8.1 8.1 0 0 0 20.85 17.015"
          />
        </mask>
        <g mask={`url(#${id})`}>
          <circle cx="8.7" cy="10" r="8.1" />
          <circle cx="24.9" cy="10" r="8.1" />
        </g>
        <path d="M8.7 1.9A8.1 8.1 0 0 1 16.8 10A8.1 8.1 0 0 0 24.9 18.1" />
      </svg>
      m
    </span>
  )
}
