import { serviceNow } from '../clock'
import { formatTimeShort, readDate } from './dates'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/**
 * The time since a moment, such as "5分钟前", or its date after 48 hours; empty for an invalid moment. "昨天"
 * means 24 to 48 hours ago, even if that was the day before yesterday.
 */
export function formatRelativeTime(moment: string | null | undefined, now = new Date(serviceNow())): string {
  const date = readDate(moment)
  if (!date) return ''
  const elapsed = now.getTime() - date.getTime()
  if (elapsed < MINUTE) return '刚刚'
  if (elapsed < HOUR) return `${Math.floor(elapsed / MINUTE)}分钟前`
  if (elapsed < DAY) return `${Math.floor(elapsed / HOUR)}小时前`
  if (elapsed < 2 * DAY) return `昨天 ${formatTimeShort(date)}`
  const day = `${date.getMonth() + 1}/${date.getDate()}`
  return date.getFullYear() === now.getFullYear()
    ? `${day} ${formatTimeShort(date)}`
    : `${date.getFullYear()}/${day}`
}
