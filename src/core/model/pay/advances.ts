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
  /** "YYYY-MM" */
  deduct_month?: string | null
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
