/** Tools that were lent and have to be returned. */
export interface ToolLoan {
  id: number
  product_id: number
  product_name?: string | null
  borrower: string
  /** The person who uses them, if not the borrower. */
  user_name?: string | null
  machine_name?: string | null
  quantity: number
  returned_quantity?: number | null
  /** "borrowed" until the first of them are returned. */
  status: string
  overdue_days?: number | null
  idempotency_key?: string
}

/** Tools that were handed out and needn't be returned. */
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

/** Tools that were handed out for a machine, with the days since the previous time. */
export interface ToolMachineUse {
  id: number
  happened_at?: string | null
  actor: string
  quantity: number
  interval_days?: number | null
}

/** Tools that are lent to a `borrower`, or handed out for good to a `recipient`. */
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
/** A return of tools, with their condition. */
export interface ToolReturn {
  quantity?: number
  return_time?: string
  condition?: string
  idempotency_key?: string
}
