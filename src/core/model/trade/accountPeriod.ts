import type { AmountYuan } from '../independent'

export type DebtDirection = 'receivable' | 'payable'

/** Money to come in or to go out by a day, for a sale or purchase or noted down by hand. */
export interface AccountPeriodItem {
  /** "manual:12" of what was noted by hand. */
  id: number | string
  /** "trade" with a document behind it. */
  origin: string
  type: DebtDirection
  trade_id?: number
  counterparty?: string | null
  description?: string | null
  total_amount?: AmountYuan
  paid_amount?: AmountYuan
  due_date?: string | null
  overdue_days?: number
  /** "pending", "overdue", "partially_paid" or "settled". */
  status: string
  remark?: string | null
  /** Of the last payment for what was noted by hand: by this a phone knows what it could not hear the answer to. */
  idempotency_key?: string
}

/** Money for what was noted by hand. */
export interface NewNotedPayment {
  amount: string
}

/** What one direction comes to. */
export interface AccountPeriodSummaryRow {
  type: DebtDirection
  total_amount?: AmountYuan
  total_paid?: AmountYuan
  unpaid_amount?: AmountYuan
  overdue_amount?: AmountYuan
}

/** Something that is late, or due within days. */
export interface SettlementReminder {
  id: number | string
  direction: string
  category: 'overdue' | 'upcoming'
  counterparty_name?: string | null
  settlement_label?: string | null
  remaining_amount?: AmountYuan
  due_date?: string | null
}

export interface SettlementReminders {
  overdue?: SettlementReminder[]
  upcoming?: SettlementReminder[]
}
