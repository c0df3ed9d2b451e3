import { isUtf8 } from 'node:buffer'

/** The XML declaration stands in these first bytes. */
const DECLARATION_BYTES = 200
const DECLARATION = /^(<\?xml[^>]*)\sencoding=["']([\w-]+)["']/i

/** Rewrites an SVG drawing in UTF-8 if it has another encoding: sharp knows only Latin-1 besides. */
export function toUtf8(drawing: Buffer): Buffer {
  if (isUtf8(drawing)) return drawing
  const start = drawing.toString('latin1', 0, DECLARATION_BYTES)
  const encoding = start.startsWith('ÿþ') ? 'utf-16le' : DECLARATION.exec(start)?.[2]
  if (!encoding) return drawing
  return Buffer.from(new TextDecoder(encoding).decode(drawing).replace(DECLARATION, '$1'))
}
