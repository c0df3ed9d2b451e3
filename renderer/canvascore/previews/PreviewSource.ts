import type { CanvasImageElement } from '../model/canvasElement'

/** The file to draw from. */
export interface PreviewSource {
  readonly element: CanvasImageElement
  readonly address: string
}
