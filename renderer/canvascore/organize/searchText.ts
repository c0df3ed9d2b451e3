/**
 * A text as searches compare it: without regard to case, and to whether accents are stored apart from their letters. As
 * small letters, a Greek Σ still depends on its place; as capitals, a Turkish İ still has its dot.
 */
export function toSearchText(text: string): string {
  return text.toLowerCase().toUpperCase().normalize('NFC').replaceAll('İ', 'I')
}
