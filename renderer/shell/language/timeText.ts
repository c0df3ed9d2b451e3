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

function formatTime(value: string | undefined, options: Intl.DateTimeFormatOptions): string | undefined {
  const time = Date.parse(value ?? '')
  return Number.isNaN(time) ? undefined : new Date(time).toLocaleString(getAppLanguage(), options)
}
