import type { CanvasImageElement } from '../../canvascore/model/canvasElement'

/** The file to draw from. */
export interface PreviewSource {
  readonly element: CanvasImageElement
  readonly address: string
}
