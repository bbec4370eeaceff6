import { monthText } from '@/core/format/dates'
import { formatMoney, sumYuan } from '@/core/format/money'
import type { Advance } from '@/core/model/pay/advances'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

/** Advance states as shown to the boss. */
export const ADVANCE_STATES: StatusTable = {
  pending: ['待审批', 'warn'],
  approved: ['待扣款', 'info'],
  rejected: ['已驳回', 'bad'],
  deducted: ['已扣款', 'good'],
}

/** Advance states as shown to the worker who requested it; `waiting` is for requests not sent yet. */
export const OWN_ADVANCE_STATES: StatusTable = {
  ...ADVANCE_STATES,
  approved: ['已通过·待扣款', 'info'],
  deducted: ['已从工资扣除', 'good'],
  waiting: ['待同步', 'warn'],
}

/** The amount left to repay; the original amount if nothing has been deducted yet, or nothing is left. */
export const remainingAmount = ({ left_amount, amount }: Advance) => Number(left_amount) || amount

/**
 * Whether a pending request can only be rejected: the worker has left, so no wage could repay the advance.
 */
export const cannotBeRepaid = ({ status, deduct_month }: Advance) =>
  status === 'pending' && deduct_month === null

/**
 * One line about the repayment: the amount deducted so far, the month whose wages repay the rest, and whether
 * the worker has left. Empty if none of these applies.
 */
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
