import type { CanvasImageElement } from '../model/canvasElement'
import { foundKinds } from './foundKinds'
import type { CanvasNodePreviewKind } from './nodePreviewKind'

/**
 * Draws the picture of a file that has none of its own, of 640 × 440 pixels. Fails, or answers null, when there is
 * nothing to show; answers another kind when the file's content turns out to be of that. The signal comes when nobody
 * waits any longer.
 */
export type DrawPreview = (
  element: CanvasImageElement,
  address: string,
  signal: AbortSignal,
) => Promise<HTMLCanvasElement | CanvasNodePreviewKind | null>

/** Who draws which kind. Each comes with the libraries it needs, and only when the first file of its kind is shown. */
const drawings: Partial<Record<CanvasNodePreviewKind, () => Promise<DrawPreview>>> = {
  text: async () => (await import('./textPreview')).renderTextOrGamePreview,
  docx: async () => (await import('./documentPreview')).renderDocumentPreview,
  audio: async () => (await import('./audioPreview')).renderAudioPreview,
  pdf: async () => (await import('./pdfPreview')).renderPdfPreview,
  spine: async () => (await import('./figurePreview')).renderSpinePreview,
  dragonbones: async () => (await import('./dragonBonesPreview')).renderDragonBonesPreview,
  fbx: async () => (await import('./modelPreview')).renderModelPreview,
  model: async () => (await import('./modelPreview')).renderModelPreview,
}

export async function drawNodePreview(
  kind: CanvasNodePreviewKind,
  element: CanvasImageElement,
  address: string,
  signal: AbortSignal,
): Promise<HTMLCanvasElement | null> {
  const draw = await drawings[kind]?.()
  const drawn = (await draw?.(element, address, signal)) ?? null
  if (typeof drawn !== 'string') return drawn
  const picture = await drawNodePreview(drawn, element, address, signal)
  // Without its pictures, a figure can only be read as a text.
  if (picture) foundKinds.setState({ [address]: drawn })
  return picture
}
