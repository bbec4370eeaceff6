import { serviceNow } from '@/core/clock'
import { readDate } from '@/core/format/dates'
import type { SecondmentRecord } from '@/core/model/people/staff'
import type { Tone } from '@/ui/lists/StatusTag.vue'

/** Days until the end date, rounded up; 0 on that date and later. Undefined without a valid end date. */
export function daysLeft({ end_date }: Pick<SecondmentRecord, 'end_date'>, now = +serviceNow()) {
  const end = readDate(end_date?.split('T')[0])
  return end && Math.max(0, Math.ceil((end.getTime() - now) / 86_400_000))
}

/** For example "剩余 3 天"; "已到期" for 0. */
export const timeLeftText = (days: number) => (days ? `剩余 ${days} 天` : '已到期')
/** Colour for the number of days left. */
export const urgency = (days: number): Tone => (days <= 3 ? 'bad' : days <= 7 ? 'warn' : 'info')
