/**
 * A text in the form in which searches compare it, regardless of case, of whether accents are stored as separate
 * characters, and of whether brackets, digits and Latin letters are full-width, as Chinese input methods type them.
 * Word processors name files after their titles, with curly apostrophes, which keyboards don't have.
 * Lower case alone would keep two forms of the Greek sigma, and upper case keeps the dot of the Turkish İ.
 */
export function toSearchText(text: string): string {
  return text.toLowerCase().toUpperCase().normalize('NFKC').replaceAll('İ', 'I').replaceAll('’', "'")
}
