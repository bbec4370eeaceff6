/**
 * Describes quality checks of batches, the defects found in them and statistics over many checks.
 * Defects point to their check through `check_id`. The types for new checks, outcomes and new
 * defects are picked from the two record types, so a changed field type carries over to them.
 */
export type QualityCheckType = 'incoming' | 'in_process' | 'outgoing'
export type QualityResult = 'pending' | 'pass' | 'fail'

export interface QualityCheck {
  id: number
  batch_no: string
  product_id: number
  product_name?: string
  check_type: QualityCheckType
  total_qty: number
  pass_qty?: number | null
  defect_qty?: number | null
  /** In percent. */
  pass_rate?: number | null
  result: QualityResult
  idempotency_key?: string
  created_at?: string
}

export interface QualityDefect {
  id: number
  check_id: number
  defect_type: string
  qty: number
  idempotency_key?: string
}

/** All rates in percent. */
export interface QualityStats {
  avg_pass_rate?: number | null
  total_checks?: number
  by_type?: { check_type: string; avg_rate?: number | null; total_checks?: number }[]
  top_defects?: { defect_name: string; count: number }[]
  by_month?: { month: string; avg_rate?: number | null }[]
}

/**
 * Unlike in a stored check, the product may still be null and the check type absent.
 */
export type NewQualityCheck = Pick<QualityCheck, 'total_qty' | 'product_name'> & {
  factory_id?: number
  product_id: number | null
  check_type?: QualityCheckType
}
/**
 * The counts keep their optional, nullable types; only `result` is required.
 */
export type QualityOutcome = Pick<QualityCheck, 'pass_qty' | 'defect_qty' | 'result'>
export type NewDefect = Pick<QualityDefect, 'check_id' | 'defect_type' | 'qty'> & { factory_id?: number }
