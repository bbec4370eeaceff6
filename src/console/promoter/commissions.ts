import { daysOfPeriod, type Period, periodChoices } from '@/core/format/periods'
import type { PromoterCommissionRow } from '@/core/model/promoter'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

export const COMMISSION_STATES: StatusTable = {
  settled: ['已结算', 'good'],
  pending: ['待结算', 'warn'],
  cancelled: ['已取消', 'bad'],
}

/** The amount of a commission in yuan, for which responses use two names. Returns 0 if it is missing. */
export const commissionOf = ({ commission_amount, amount }: PromoterCommissionRow) =>
  commission_amount ?? amount ?? 0

/** Options to filter commissions by their reason; "all" for no filter. */
export const COMMISSION_KINDS = [
  { value: 'all', label: '全部类型' },
  { value: 'user_order', label: '用户订单' },
  { value: 'factory_onboard', label: '工厂入驻' },
]

/** Options to filter commissions by time. */
export const PERIODS = [
  { value: 'all' as const, label: '全部时间' },
  ...periodChoices('today', 'week', 'month'),
]

/** The first day of a period. Undefined for all time. */
export const startOf = (period: Period | 'all') => (period === 'all' ? undefined : daysOfPeriod(period).start)
