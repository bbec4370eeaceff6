import type { AmountYuan } from '../independent'

type AdvanceStatus = 'pending' | 'approved' | 'rejected' | 'deducted'

/** An advance on a worker's wages. */
export interface Advance {
  id: number
  user_id: number
  user_name?: string | null
  user_phone?: string | null
  amount: AmountYuan
  note?: string | null
  /**
   * "YYYY-MM": the next month whose wages repay the advance. Missing if the worker gets no more wages here,
   * and repays it by hand.
   */
  deduct_month?: string | null
  /** The amount still owed after past months' wages. */
  left_amount?: AmountYuan
  status: AdvanceStatus
  reject_reason?: string | null
  created_at: string
  /** The idempotency key of the request that created it. */
  idempotency_key?: string
}

export interface NewAdvance {
  /** In yuan. */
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
