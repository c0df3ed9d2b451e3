import { type RefObject, useLayoutEffect, useRef } from 'react'

/** What a component was given last, for listeners and timers that outlive a render. */
export function useLatest<Value>(value: Value): RefObject<Value> {
  const latest = useRef(value)
  useLayoutEffect(() => {
    latest.current = value
  })
  return latest
}
