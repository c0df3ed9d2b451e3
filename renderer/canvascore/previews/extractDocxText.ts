const entities: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }
const LAST_LETTER = 0x10ffff

/** The words of a document, with its tabs, lines and paragraphs. */
export function extractDocxText(xml: string): string {
  const text = xml
    .replaceAll(/<w:tab\s*\/?>/gi, '\t')
    .replaceAll(/<w:br\s*\/?>|<\/w:p\s*>/gi, '\n')
    .replaceAll(/<[^<>]*>/g, '')
    .replaceAll(/\n{3,}/g, '\n\n')
    .trim()
  return decodeXmlEntities(text)
}

/** Decodes each once, so that a text about entities stays as it was written. */
function decodeXmlEntities(text: string): string {
  return text.replaceAll(
    /&(?:(amp|lt|gt|quot|apos)|#(\d+)|#x([\da-f]+));/gi,
    (entity, name: string | undefined, decimal: string | undefined, hexadecimal: string | undefined) => {
      if (name) return entities[name] ?? entity
      const code = decimal ? Number(decimal) : Number.parseInt(hexadecimal ?? '', 16)
      return code <= LAST_LETTER ? String.fromCodePoint(code) : '\ufffd'
    },
  )
}
