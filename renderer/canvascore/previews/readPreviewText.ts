import { loadableAddress } from '../../../contracts/wire/loadableAddress'

/** What a reader of whole texts gets at most. */
export const TEXT_PREVIEW_MAX_BYTES = 512 * 1024

export interface TextPreview {
  readonly text: string
  /** The file holds more, or may hold more. */
  readonly truncated: boolean
}

export interface TextPreviewOptions {
  readonly maxBytes?: number
  readonly signal?: AbortSignal
}

/** Reads the beginning of a text file. */
export async function fetchTextPreview(
  source: string,
  { maxBytes = TEXT_PREVIEW_MAX_BYTES, signal }: TextPreviewOptions = {},
): Promise<TextPreview> {
  const response = await fetch(loadableAddress(source), { signal })
  // A companion that isn't there has an empty answer.
  if (response.status !== 200) throw new Error('文本读取失败')
  const { bytes, truncated } = await readPreviewResponseBytes(response, maxBytes)
  return { text: decodeText(bytes), truncated }
}

/** A body of exactly the limit counts as cut only where its length was not told. */
export async function readPreviewResponseBytes(
  response: Response,
  maxBytes: number,
): Promise<{ bytes: Uint8Array; truncated: boolean }> {
  const length = response.headers.get('content-length')
  const isTooLong = Number(length ?? 0) > maxBytes
  const reader = response.body?.getReader()
  const chunks: Uint8Array[] = []
  let total = 0
  let truncated = isTooLong
  while (reader) {
    const { value, done } = await reader.read()
    if (done) break
    const kept = value.subarray(0, maxBytes - total)
    chunks.push(kept)
    total += kept.length
    if (total < maxBytes) continue
    truncated ||= kept.length < value.length || length === null
    break
  }
  reader?.cancel().catch(() => {})
  return { bytes: new Uint8Array(await new Blob(chunks as BlobPart[]).arrayBuffer()), truncated }
}

export function decodeText(bytes: Uint8Array): string {
  const [first, second] = bytes
  const encoding =
    first === 0xff && second === 0xfe ? 'utf-16le' : first === 0xfe && second === 0xff ? 'utf-16be' : 'utf-8'
  // The mark at the beginning is left out by the decoder.
  return new TextDecoder(encoding).decode(bytes)
}
