import { readDate, todayIsoDate } from '@/core/format/dates'
import type { LabourContract } from '@/core/model/people/contracts'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

export const CONTRACT_STATES: StatusTable = {
  active: ['有效', 'good'],
  expired: ['已到期', 'warn'],
  terminated: ['已终止', 'bad'],
}

/** The last day, or "长期" for contracts without one. */
export const endText = ({ end_date }: Pick<LabourContract, 'end_date'>) => end_date || '长期'

/**
 * Whole days from today to the last day of the contract: negative after that day, NaN for an invalid date.
 */
export function daysUntil(endDate: string, today = todayIsoDate()): number {
  const [end, start] = [readDate(endDate), readDate(today)]
  return end && start ? Math.round((end.getTime() - start.getTime()) / 86_400_000) : Number.NaN
}

/** Whether a contract ends today or within the next 30 days. False without an end date. */
export function isExpiringSoon(endDate?: string | null, today?: string): boolean {
  if (!endDate) return false
  const days = daysUntil(endDate, today)
  return days >= 0 && days <= 30
}
