import { dayAfter, formatDate, readDate, todayIsoDate } from '@/core/format/dates'
import type { PromoterCommissionRow } from '@/core/model/promoter'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

export const COMMISSION_STATES: StatusTable = {
  settled: ['已结算', 'good'],
  pending: ['待结算', 'warn'],
  cancelled: ['已取消', 'bad'],
}

/** Some answers name what was earned differently. */
export const commissionOf = ({ commission_amount, amount }: PromoterCommissionRow) =>
  commission_amount ?? amount ?? 0

export const COMMISSION_KINDS = [
  { value: 'all', label: '全部类型' },
  { value: 'user_order', label: '用户订单' },
  { value: 'factory_onboard', label: '工厂入驻' },
]

/** The same day of the month before; one that it lacks runs on into this one. */
function monthBefore(day: string) {
  const date = readDate(day)!
  date.setMonth(date.getMonth() - 1)
  return formatDate(date)
}

export const PERIODS = [
  { value: 'all', label: '全部时间' },
  { value: 'today', label: '今天' },
  { value: 'week', label: '本周' },
  { value: 'month', label: '本月' },
]

/** From which day on a period reaches; nothing for all time. */
export function startOf(period: string, today = todayIsoDate()): string | undefined {
  if (period === 'today') return today
  if (period === 'week') return dayAfter(today, -7)
  if (period === 'month') return monthBefore(today)
  return undefined
}
