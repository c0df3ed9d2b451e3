import { t } from '../../shell/language/t'
import type { CanvasImageElement } from '../model/canvasElement'
import type { DocumentText } from './readDocumentWorker'
import { drawTextPreview } from './textPreview'

const DOCX_PREVIEW_MAX_BYTES = 8 * 1024 * 1024

/** The beginning of a letter. */
export async function renderDocumentPreview(
  { asset }: CanvasImageElement,
  address: string,
  signal: AbortSignal,
): Promise<HTMLCanvasElement | null> {
  const isLarge = (asset.size ?? 0) > DOCX_PREVIEW_MAX_BYTES
  const text = isLarge ? { isLarge } : await readDocument(address, signal)
  if (!text) return null
  return drawTextPreview('isLarge' in text ? t('文档较大，打开后查看全文') : text.text, 'docx')
}

/** Unpacked where it holds nobody up: a few kilobytes can become very many. */
async function readDocument(address: string, signal: AbortSignal): Promise<DocumentText | null> {
  const worker = new Worker(new URL('./readDocumentWorker.ts', import.meta.url), { type: 'module' })
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }) => resolve(data)
      worker.onerror = reject
      signal.addEventListener('abort', reject)
      worker.postMessage({ address, maxBytes: DOCX_PREVIEW_MAX_BYTES })
    })
  } finally {
    worker.terminate()
  }
}
