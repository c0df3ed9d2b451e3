/** How much text is built, and laid out, in one go. */
const PORTION_LENGTH = 8192

/** The browser's time for a line of several scripts grows with the square of its length, so long ones are broken. */
export function breakLongLines(text: string): string {
  return text.replace(/^[^\n]{4097,}/gm, (line) =>
    line.replace(/.{3000,4095}\s(?=.)|.{4096}(?=.)/gsu, '$&\n'),
  )
}

/** Gathers what follows each other into portions. */
export function gatherPortions<Item>(
  items: readonly Item[],
  measure: (item: Item) => number,
): readonly (readonly Item[])[] {
  const portions: Item[][] = []
  let room = 0
  for (const item of items) {
    const length = measure(item)
    if (length > room) {
      portions.push([])
      room = PORTION_LENGTH
    }
    portions.at(-1)?.push(item)
    room -= length
  }
  return portions
}

/** Cuts a text at the ends of its lines, which stay. */
export function cutText(text: string): readonly string[] {
  if (text.length <= PORTION_LENGTH) return [text]
  return gatherPortions(text.split(/(?<=\n)/), (line) => line.length).map((lines) => lines.join(''))
}
