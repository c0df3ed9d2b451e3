import { english, type MessageKey } from './english'

export type AppLanguage = 'zh-CN' | 'en'

/** What fills "{0}", "{1}" and so on; an empty place leaves its placeholder standing. */
export type MessageParameters = readonly (string | number | undefined)[]

export function isAppLanguage(value: unknown): value is AppLanguage {
  return value === 'zh-CN' || value === 'en'
}

export function translate(
  language: AppLanguage,
  key: MessageKey,
  parameters: MessageParameters = [],
): string {
  const text: string = language === 'en' ? english[key] : key
  // A function, because a plain replacement would read "$&" in a file name as an instruction.
  return text.replace(/\{(\d+)\}/g, (placeholder, place) => String(parameters[Number(place)] ?? placeholder))
}
