import type { StatusTable } from '@/ui/lists/StatusTag.vue'
import { readDate } from '@/core/format/dates'

/** Label and tone of each reputation level. */
export const LEVELS: StatusTable = {
  bronze: ['青铜', 'warn'],
  silver: ['白银', 'quiet'],
  gold: ['黄金', 'good'],
  platinum: ['铂金', 'info'],
}
/** The level, or bronze if it is missing or unknown. */
export const levelCode = (level?: string | null) => (level && LEVELS[level] ? level : 'bronze')

/** The score, or 60 for people without a rating (missing or 0). */
export const shownScore = (score?: number | null) => score || 60

/**
 * `low` below 40 and for people without a rating, although they are shown with 60. `high` from 80 on,
 * otherwise undefined.
 */
export const scoreTone = (score?: number | null) =>
  !score || score < 40 ? 'low' : score >= 80 ? 'high' : undefined

/** The change with its sign: "+5", "-5" or "0". */
export const changeText = (change: number) => (change > 0 ? `+${change}` : String(change))

/** For example "1/5 08:05"; empty if the time is missing or invalid. */
export function logTimeText(time?: string): string {
  const date = readDate(time)
  if (!date) return ''
  const two = (part: number) => String(part).padStart(2, '0')
  return `${date.getMonth() + 1}/${date.getDate()} ${two(date.getHours())}:${two(date.getMinutes())}`
}
