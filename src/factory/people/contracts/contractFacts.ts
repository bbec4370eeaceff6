import { readDate, todayIsoDate } from '@/core/format/dates'
import type { LabourContract } from '@/core/model/people/contracts'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

/** Labels of contract states. */
export const CONTRACT_STATES: StatusTable = {
  active: ['有效', 'good'],
  expired: ['已到期', 'warn'],
  terminated: ['已终止', 'bad'],
}

export const endText = ({ end_date }: Pick<LabourContract, 'end_date'>) => end_date || '长期'

/** Whole days from today to the last day of the contract. */
export function daysUntil(endDate: string, today = todayIsoDate()): number {
  const [end, start] = [readDate(endDate), readDate(today)]
  return end && start ? Math.round((end.getTime() - start.getTime()) / 86_400_000) : Number.NaN
}

/** Whether a contract ends within the next 30 days. */
export function isExpiringSoon(endDate?: string | null, today?: string): boolean {
  if (!endDate) return false
  const days = daysUntil(endDate, today)
  return days >= 0 && days <= 30
}
