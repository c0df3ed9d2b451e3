import { type RefObject, useMemo } from 'react'
import { useInnerSize } from '../../shell/kit/useInnerSize'
import type { ViewportSize } from './viewportGeometry'

/** The size of the canvas area; that of the window while the area has none. */
export function useViewportSize(area: RefObject<HTMLElement | null>): ViewportSize {
  const { width, height } = useInnerSize(area)
  return useMemo(
    () => ({ width: width || window.innerWidth, height: height || window.innerHeight }),
    [width, height],
  )
}
