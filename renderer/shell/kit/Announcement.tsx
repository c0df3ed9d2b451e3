import { useEffect, useRef, useState } from 'react'

/** Who types or steps on makes a new text before the last one could be said. */
const REST_MILLISECONDS = 700

/** Tells those who hear the screen what has changed, once it rests. What stands there first needs no word. */
export function Announcement({ text }: { readonly text: string }) {
  const last = useRef(text)
  const [said, setSaid] = useState('')
  useEffect(() => {
    if (text === last.current) return
    const timer = setTimeout(() => {
      last.current = text
      setSaid(text)
    }, REST_MILLISECONDS)
    return () => clearTimeout(timer)
  }, [text])
  return (
    <p role="status" className="only-heard">
      {said}
    </p>
  )
}
