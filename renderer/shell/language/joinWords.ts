import { getAppLanguage } from './appLanguage'

/** Finished words as one name for those who hear it: Chinese has no spaces between them. */
export function joinWords(...words: readonly string[]): string {
  return words.join(getAppLanguage() === 'en' ? ' ' : '')
}
