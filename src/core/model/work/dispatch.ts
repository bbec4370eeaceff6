import type { AmountYuan } from '../independent'

export type DispatchStatus = 'pending' | 'accepted' | 'in_progress' | 'completed' | 'cancelled' | 'rejected'

/** A work order for one worker, or for any worker if it has no assignee. */
export interface DispatchOrder {
  id: number
  product_id: number
  product_name: string
  unit?: string
  target_quantity: number
  completed_quantity?: number
  shortfall_quantity?: number
  unit_price?: AmountYuan
  deadline?: string | null
  priority?: 'normal' | 'urgent'
  assignee_id?: number | null
  assignee_name?: string | null
  issuer_name?: string | null
  remark?: string | null
  status: DispatchStatus
  close_reason?: string | null
  idempotency_key?: string
  created_at?: string
  completed_at?: string | null
}

export type NewDispatchOrder = Pick<
  DispatchOrder,
  'product_name' | 'target_quantity' | 'unit_price' | 'deadline' | 'priority' | 'remark'
> & { product_id: number | null; assignee_id: number | null }

/** The fields of each request that changes a work order. */
export interface OrderChange {
  done: { quantity: number }
  plan: { target_quantity: number; reason: string }
  price: { unit_price: number }
  /** Ends the order before its whole quantity is made. */
  end: { reason: string }
}
