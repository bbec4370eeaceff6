/** Tools that somebody has and is to bring back. */
export interface ToolLoan {
  id: number
  product_id: number
  product_name?: string | null
  borrower: string
  /** Who works with them, where that is somebody else. */
  user_name?: string | null
  machine_name?: string | null
  quantity: number
  returned_quantity?: number | null
  /** "borrowed" until something has come back. */
  status: string
  overdue_days?: number | null
  idempotency_key?: string
}

/** Tools that were handed out for good. */
export interface ToolIssue {
  id: number
  product_id: number
  product_name?: string | null
  recipient: string
  user_name?: string | null
  machine_name?: string | null
  quantity: number
  issue_time?: string | null
  idempotency_key?: string
}

export interface ToolMachine {
  id: number
  name: string
  code?: string | null
}

/** Tools that were handed out for a machine, and how long after those before. */
export interface ToolMachineUse {
  id: number
  happened_at?: string | null
  actor: string
  quantity: number
  interval_days?: number | null
}

/** Tools that leave their warehouse: lent to a borrower, or for good to a recipient. */
export interface NewHandOut {
  product_id: number
  warehouse_id: number
  quantity?: number
  user_name?: string
  machine_id?: number
  borrower?: string
  loan_time?: string
  expected_return?: string
  recipient?: string
  issue_time?: string
  idempotency_key?: string
}

export interface NewToolMachine {
  name: string
  code?: string
  idempotency_key?: string
}
/** Tools that come back, and in what state. */
export interface ToolReturn {
  quantity?: number
  return_time?: string
  condition?: string
  idempotency_key?: string
}
