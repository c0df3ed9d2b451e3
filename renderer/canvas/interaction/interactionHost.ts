import type { CanvasEdge } from '../../canvascore/model/canvasEdge'
import type { CanvasElement, CanvasImageElement } from '../../canvascore/model/canvasElement'
import type { PreviewOpenOrigin } from '../../preview/PreviewOpenOrigin'
import type { ScreenBounds } from '../camera/getCanvasScaleTarget'
import type { Point } from '../camera/viewportGeometry'

/** What the gestures need to know of the board that is open. */
export interface InteractionHost extends InteractionEvents {
  /** The page's element that holds the stage. */
  readonly area: HTMLElement
  /** What is displayed: neither hidden nor outside the folder that is being looked at. */
  readonly elements: readonly CanvasElement[]
  /** The part of the canvas area that nothing covers; all of it when absent. */
  readonly bounds?: ScreenBounds
}

/** What the board tells its view. */
export interface InteractionEvents {
  onPreview?(element: CanvasImageElement, origin: PreviewOpenOrigin): void
  onCommentHover?(elementId: string): void
  onCommentLeave?(elementId: string): void
  onCommentClick?(elementId: string): void
  /** The pointer is on a pile of versions, or has left it. */
  onStackHover?(stackId: string): void
  onStackLeave?(stackId: string): void
  onStackOpen?(stackId: string): void
  onMinimumScaleReached?(): void
  onRelationCreated?(edge: CanvasEdge): void
}

let host: InteractionHost | undefined

export function connectInteraction(next: InteractionHost): void {
  host = next
}

export function disconnectInteraction(): void {
  host = undefined
}

/** Nothing while no board is open. */
export function interactionHost(): InteractionHost | undefined {
  return host
}

/** Where an event happened in the canvas area. */
export function toScreenPoint({ area }: InteractionHost, { clientX, clientY }: MouseEvent): Point {
  const { left, top } = area.getBoundingClientRect()
  return { x: clientX - left, y: clientY - top }
}
