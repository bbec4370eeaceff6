import { monthText } from '@/core/format/dates'
import { formatMoney, sumYuan } from '@/core/format/money'
import type { Advance } from '@/core/model/pay/advances'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

export const ADVANCE_STATES: StatusTable = {
  pending: ['待审批', 'warn'],
  approved: ['待扣款', 'info'],
  rejected: ['已驳回', 'bad'],
  deducted: ['已扣款', 'good'],
}

/** The same, told to whoever asked. */
export const OWN_ADVANCE_STATES: StatusTable = {
  ...ADVANCE_STATES,
  approved: ['已通过·待扣款', 'info'],
  deducted: ['已从工资扣除', 'good'],
  waiting: ['待同步', 'warn'],
}

/** What is still owed of an advance: of one that no wage has touched, all of it. */
export const owedOf = ({ left_amount, amount }: Advance) => Number(left_amount) || amount

/** Whoever asked has left, and no wage could take it back: it can only be refused. */
export const cannotBeRepaid = ({ status, deduct_month }: Advance) =>
  status === 'pending' && deduct_month === null

/** What was paid back already, and which wages take the rest. */
export function repaymentText(advance: Advance) {
  const { amount, left_amount, deduct_month, status } = advance
  const left = Number(left_amount) || 0
  const paid = left ? sumYuan([amount, -left]) : 0
  return [
    paid && `借 ${formatMoney(amount)}，已扣 ${formatMoney(paid)}`,
    deduct_month && `扣款月：${monthText(deduct_month)}`,
    cannotBeRepaid(advance) && '已离职，没有工资可以扣还，不能再借支',
    status === 'approved' && !deduct_month && '已离职，没有工资可扣了，余款请当面收回',
  ]
    .filter(Boolean)
    .join(' · ')
}
