import { getAppLanguage } from './appLanguage'
import { t } from './t'

const dayAndMinute = {
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
} as const satisfies Intl.DateTimeFormatOptions

const dateAndMinute = { year: 'numeric', ...dayAndMinute } as const

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** Day and minute, for lists. */
export function formatFileTime(value: string | undefined): string {
  return formatTime(value, dayAndMinute) ?? t('时间未知')
}

/** Year, day and minute. */
export function formatVersionTime(value: string | undefined): string {
  return formatTime(value, dateAndMinute) ?? t('时间未知')
}

/** Year, day and minute for tables of properties: a dash when there is no time. */
export function formatDateTime(value: string | undefined): string {
  return formatTime(value, dateAndMinute) ?? '—'
}

/** A month with its year, as a heading. */
export function formatMonth(time: Date): string {
  return time.toLocaleDateString(getAppLanguage(), { year: 'numeric', month: 'long' })
}

/** How long ago something was written. */
export function formatCommentTime(createdAt: string): string {
  const age = Date.now() - Date.parse(createdAt)
  if (age >= DAY) return t('{0} 天前', Math.floor(age / DAY))
  if (age >= HOUR) return t('{0} 小时前', Math.floor(age / HOUR))
  if (age >= MINUTE) return t('{0} 分钟前', Math.floor(age / MINUTE))
  return t('刚刚')
}

/** Creating a formatter takes far longer than using it, and a file can have thousands of versions. */
const formats = new Map<string, Intl.DateTimeFormat>()

function formatTime(value: string | undefined, options: Intl.DateTimeFormatOptions): string | undefined {
  const time = Date.parse(value ?? '')
  if (Number.isNaN(time)) return undefined
  const language = getAppLanguage()
  // A formatter keeps the time zone in which it was created, and people travel.
  const key = [language, options.year, new Date().getTimezoneOffset()].join()
  const format = formats.get(key) ?? new Intl.DateTimeFormat(language, options)
  formats.set(key, format)
  return format.format(time)
}
