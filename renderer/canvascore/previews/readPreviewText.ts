import { UserError } from '../../../contracts/language/UserError'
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
  if (response.status !== 200) throw new UserError('文本读取失败')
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
  // The mark at the beginning is left out by the decoder.
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes)
  try {
    // As part of a stream, the beginning of a text may end within a character.
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes, { stream: true })
  } catch {
    return decodeOldText(bytes)
  }
}

/** Older Chinese programs write two bytes for a character, Western ones a single byte among plain letters. */
function decodeOldText(bytes: Uint8Array): string {
  const western = new TextDecoder('windows-1252').decode(bytes)
  const isWestern = /(?:^|[\0-\x7f])[^\0-\x7f](?:[\0-\x7f]|$)/.test(western)
  return isWestern ? western : new TextDecoder('gb18030').decode(bytes)
}
