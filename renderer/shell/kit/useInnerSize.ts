import { type RefObject, useLayoutEffect, useState } from 'react'

/** Whole pixels inside the borders of an element, known before the first paint. */
export function useInnerSize(element: RefObject<HTMLElement | null>) {
  const [size, setSize] = useState({ width: 0, height: 0 })
  useLayoutEffect(() => {
    const measured = element.current
    if (!measured) return
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = measured
      setSize((known) => (known.width === width && known.height === height ? known : { width, height }))
    }
    measure()
    const resizes = new ResizeObserver(measure)
    resizes.observe(measured)
    return () => resizes.disconnect()
  }, [element])
  return size
}
