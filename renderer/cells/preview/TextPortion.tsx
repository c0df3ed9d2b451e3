import { type ReactNode, useEffect, useRef, useState } from 'react'

const LINE_HEIGHT = 24
const LINE_LENGTH = 80

export interface TextPortionProps {
  readonly text: string
  /** Takes the text's place when it comes near the view. */
  readonly build?: () => ReactNode
  readonly isFirst?: boolean
}

/** A part of a long text. The browser lays it out only where it is seen. */
export function TextPortion({ text, build, isFirst = false }: TextPortionProps) {
  const portion = useRef<HTMLDivElement>(null)
  const [isNear, setNear] = useState(isFirst)
  const isWaiting = build !== undefined && !isNear
  useEffect(() => {
    if (!isWaiting || !portion.current) return
    const options = { root: portion.current.closest('[role=document]'), rootMargin: '100%' }
    const watching = new IntersectionObserver((changes) => {
      if (changes.some(({ isIntersecting }) => isIntersecting)) setNear(true)
    }, options)
    watching.observe(portion.current)
    return () => watching.disconnect()
  }, [isWaiting])
  return (
    <div
      ref={portion}
      className="preview-text-portion"
      style={{ containIntrinsicBlockSize: `auto ${LINE_HEIGHT * countLines(text)}px` }}
    >
      {build && isNear ? build() : text}
    </div>
  )
}

function countLines(text: string): number {
  return text
    .split('\n')
    .reduce((count, line) => count + Math.max(1, Math.ceil(line.length / LINE_LENGTH)), 0)
}
