import { useCallback, useLayoutEffect, useRef } from 'react'

/** The latest callback under one identity, so that rows stay as they are when only their host was drawn anew. */
export function useStableCallback<Arguments extends unknown[]>(
  callback: (...values: Arguments) => void,
): (...values: Arguments) => void {
  const latest = useRef(callback)
  useLayoutEffect(() => {
    latest.current = callback
  })
  return useCallback((...values: Arguments) => latest.current(...values), [])
}
