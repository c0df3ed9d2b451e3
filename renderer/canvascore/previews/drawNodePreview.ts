import type { CanvasImageElement } from '../model/canvasElement'
import type { CanvasNodePreviewKind } from './nodePreviewKind'

/**
 * Draws the picture of a file that has none of its own, of 640 × 440 pixels. Fails, or answers null, when there is
 * nothing to show. The signal comes when nobody waits any longer.
 */
export type DrawPreview = (
  element: CanvasImageElement,
  address: string,
  signal: AbortSignal,
) => Promise<HTMLCanvasElement | null>

/** Who draws which kind. Each comes with the libraries it needs, and only when the first file of its kind is shown. */
const drawings: Partial<Record<CanvasNodePreviewKind, () => Promise<DrawPreview>>> = {}

export async function drawNodePreview(
  kind: CanvasNodePreviewKind,
  element: CanvasImageElement,
  address: string,
  signal: AbortSignal,
): Promise<HTMLCanvasElement | null> {
  const draw = await drawings[kind]?.()
  return draw ? draw(element, address, signal) : null
}
