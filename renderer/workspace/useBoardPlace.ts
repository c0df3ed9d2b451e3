import { type RefObject, useLayoutEffect, useRef } from 'react'
import type { Point } from '../canvas/camera/viewportGeometry'
import { type CanvasCamera, canvasCamera } from '../canvas/camera/viewportMotion'
import { useLatest } from '../shell/kit/useLatest'

/** Keeps an element of the page at its place on the board, in every frame in which the camera moves. */
export function useBoardPlace<Element extends HTMLElement>(
  findPlace: (camera: CanvasCamera) => Point,
): RefObject<Element | null> {
  const element = useRef<Element>(null)
  const latest = useLatest(findPlace)
  useLayoutEffect(() => {
    const place = (camera: CanvasCamera) => {
      const { x, y } = latest.current(camera)
      if (element.current) element.current.style.transform = `translate(${x}px, ${y}px)`
    }
    place(canvasCamera.getState())
    return canvasCamera.subscribe(place)
  })
  return element
}
