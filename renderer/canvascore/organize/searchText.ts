/** A text as searches compare it: without regard to case, and to whether accents are stored apart from their letters. */
export function toSearchText(text: string): string {
  return text.normalize('NFC').toLowerCase()
}
