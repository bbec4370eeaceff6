import type { AmountYuan } from '../independent'

export type DebtDirection = 'receivable' | 'payable'

/** A receivable or payable with its due date, from a sale or purchase or entered by hand. */
export interface AccountPeriodItem {
  /** "manual:12" for items entered by hand. */
  id: number | string
  /** "trade" for items that come from a sale or purchase. */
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
  /**
   * The key of the last payment, for items entered by hand. Lets the device recognise a payment whose
   * response was lost.
   */
  idempotency_key?: string
}

/** A payment for an item that was entered by hand. */
export interface NewNotedPayment {
  amount: string
}

/** Totals of all receivables or all payables. */
export interface AccountPeriodSummaryRow {
  type: DebtDirection
  total_amount?: AmountYuan
  total_paid?: AmountYuan
  unpaid_amount?: AmountYuan
  overdue_amount?: AmountYuan
}

/** A receivable or payable that is overdue or due soon. */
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
