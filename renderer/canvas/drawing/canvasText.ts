const ELLIPSIS = '…'
const MOST_TEXTS = 4096

/** How far each text reaches after each of its characters, by font and text. */
const reaches = new Map<string, readonly number[]>()

/** As much of a text as fits, in the context's font. Texts are measured once: the board is drawn in each frame. */
export function fitText(context: CanvasRenderingContext2D, text: string, width: number): string {
  const reach = measure(context, text)
  if ((reach.at(-1) ?? 0) <= width) return text
  const room = width - (measure(context, ELLIPSIS)[0] ?? 0)
  const characters = [...text]
  let count = 0
  while (count < characters.length && (reach[count] ?? 0) <= room) count += 1
  return characters.slice(0, count).join('').trimEnd() + ELLIPSIS
}

export function measureText(context: CanvasRenderingContext2D, text: string): number {
  return measure(context, text).at(-1) ?? 0
}

function measure(context: CanvasRenderingContext2D, text: string): readonly number[] {
  const key = `${context.font}/${text}`
  let reach = reaches.get(key)
  if (!reach) {
    if (reaches.size >= MOST_TEXTS) reaches.clear()
    let end = 0
    reach = [...text].map((character) => {
      end += context.measureText(character).width
      return end
    })
    reaches.set(key, reach)
  }
  return reach
}
