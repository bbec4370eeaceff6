import type { StatusTable } from '@/ui/lists/StatusTag.vue'
import { readDate } from '@/core/format/dates'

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

/** People without a rating get the same tone as low scores. */
export const scoreTone = (score?: number | null) =>
  !score || score < 40 ? 'low' : score >= 80 ? 'high' : undefined

export const changeText = (change: number) => (change > 0 ? `+${change}` : String(change))

/** For example "1/5 08:05". */
export function logTimeText(time?: string): string {
  const date = readDate(time)
  if (!date) return ''
  const two = (part: number) => String(part).padStart(2, '0')
  return `${date.getMonth() + 1}/${date.getDate()} ${two(date.getHours())}:${two(date.getMinutes())}`
}
