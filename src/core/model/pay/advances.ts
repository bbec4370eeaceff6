import type { AmountYuan } from '../independent'

type AdvanceStatus = 'pending' | 'approved' | 'rejected' | 'deducted'

/** Wages that a worker asks for before pay day. */
export interface Advance {
  id: number
  user_id: number
  user_name?: string | null
  user_phone?: string | null
  amount: AmountYuan
  note?: string | null
  /** "YYYY-MM": the month whose wages take what is left. None: no wage of his will come, and he pays it back by hand. */
  deduct_month?: string | null
  /** What is left after the wages of the months gone by. */
  left_amount?: AmountYuan
  status: AdvanceStatus
  reject_reason?: string | null
  created_at: string
  /** Of the entry that it was made by. */
  idempotency_key?: string
}

export interface NewAdvance {
  amount: number
  note: string | null
  /** "YYYY-MM" */
  deduct_month: string
}

export interface AdvanceStats {
  pendingCount: number
  approvedCount: number
  rejectedCount: number
  pendingAmount: AmountYuan
}

export type { Advance as BorrowingRequest, AdvanceStats as BorrowingStats }
