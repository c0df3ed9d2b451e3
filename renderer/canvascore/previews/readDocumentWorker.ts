import { unzipSync } from 'fflate'
import { loadableAddress } from '../../../contracts/wire/loadableAddress'
import { extractDocxText } from './extractDocxText'
import { readPreviewResponseBytes } from './readPreviewText'

export type DocumentText = { readonly text: string } | { readonly isLarge: true }

interface DocumentRequest {
  readonly address: string
  readonly maxBytes: number
}

const TEXT_FILE = 'word/document.xml'
const MOST_TEXT_BYTES = 16 * 1024 * 1024
/** Beyond it, no card shows any. */
const MOST_TEXT_LENGTH = 256 * 1024

/** Reads the text of a document where it holds nobody up. Answers null for one that can't be read. */
self.onmessage = async ({ data }: MessageEvent<DocumentRequest>) => {
  self.postMessage(await readDocument(data).catch(() => null))
}

async function readDocument({ address, maxBytes }: DocumentRequest): Promise<DocumentText | null> {
  const response = await fetch(loadableAddress(address))
  if (!response.ok) return null
  const { bytes } = await readPreviewResponseBytes(response, maxBytes)
  if (bytes.length >= maxBytes) return { isLarge: true }
  let isLarge = false
  const files = unzipSync(bytes, {
    filter({ name, originalSize }) {
      if (name !== TEXT_FILE) return false
      isLarge = originalSize > MOST_TEXT_BYTES
      return !isLarge
    },
  })
  if (isLarge) return { isLarge }
  const text = files[TEXT_FILE]
  return text ? { text: extractDocxText(new TextDecoder().decode(text)).slice(0, MOST_TEXT_LENGTH) } : null
}
