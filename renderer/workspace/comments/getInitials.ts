import { t } from '../../shell/language/t'

/** What stands for a person without a picture. */
export function getInitials(name: string): string {
  const words = name.trim().split(/\s+/)
  const first = [...(words[0] ?? '')]
  const last = words.length > 1 ? [...(words.at(-1) ?? '')].slice(0, 1) : first.slice(1, 2)
  return [...first.slice(0, 1), ...last].join('').toUpperCase() || t('我')
}
