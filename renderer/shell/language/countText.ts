import { getAppLanguage } from './appLanguage'

/** For numbers of files, which can be large: English parts their thousands ("1,284"), Chinese texts do not. */
export function formatCount(count: number): string {
  return getAppLanguage() === 'en' ? count.toLocaleString('en') : String(count)
}
