import type { CanvasImageElement } from '../model/canvasElement'

/** What a cell is told of a file: its names and its size. Notes and versions are nobody's business there. */
export function toCellElement({ asset, label }: CanvasImageElement): CanvasImageElement {
  const { originalName, size, sourceRelativePath, title } = asset
  return { label, asset: { originalName, size, sourceRelativePath, title } } as CanvasImageElement
}
