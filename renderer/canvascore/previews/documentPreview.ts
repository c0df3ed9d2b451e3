import { t } from '../../shell/language/t'
import { runBeside } from '../beside/runBeside'
import type { CanvasImageElement } from '../model/canvasElement'
import { drawTextPreview } from './textPreview'

const DOCX_PREVIEW_MAX_BYTES = 8 * 1024 * 1024

/** The beginning of a letter. */
export async function renderDocumentPreview(
  { asset }: CanvasImageElement,
  address: string,
  signal: AbortSignal,
): Promise<HTMLCanvasElement | null> {
  const isLarge = (asset.size ?? 0) > DOCX_PREVIEW_MAX_BYTES
  const order = { address, maxBytes: DOCX_PREVIEW_MAX_BYTES }
  const text = isLarge ? { isLarge } : await runBeside('readDocument', order, signal)
  if (!text) return null
  return drawTextPreview('isLarge' in text ? t('文档较大，打开后查看全文') : text.text, 'docx')
}
