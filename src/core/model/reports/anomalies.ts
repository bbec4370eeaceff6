export type AnomalyStatus = 'open' | 'in_progress' | 'resolved' | 'ignored'
export type AnomalyPriority = 'critical' | 'high' | 'normal' | 'low'

/** Who besides the boss decides about what went wrong, by the kind of record that it is about. */
export const ANOMALY_HANDLER_ROLES = {
  quality_check: ['manager', 'inspector'],
  inventory_low_stock: ['manager', 'warehouse'],
  salary_review: ['manager', 'finance'],
  purchase_payable_overdue: ['manager', 'finance'],
  sales_receivable_overdue: ['manager', 'finance'],
  production_delivery_overdue: ['manager'],
  unreported_work: ['manager'],
  public_api_error: ['manager'],
}
export type AnomalySourceType = keyof typeof ANOMALY_HANDLER_ROLES

export const handlesAnomaly = (role: string | null | undefined, type: string | undefined) =>
  role === 'boss' ||
  Boolean(
    role &&
    type &&
    Object.hasOwn(ANOMALY_HANDLER_ROLES, type) &&
    ANOMALY_HANDLER_ROLES[type as AnomalySourceType].includes(role),
  )

/** How far somebody has come with it, and what is next. */
export interface AnomalyStep {
  status: string
  next_action: string
}

/** Something in a factory that somebody has to see to. */
export interface ProductionAnomaly {
  id: string
  title?: string
  impact?: { description?: string }
  occurred_at?: string | null
  priority?: string
  status?: string
  owner_name?: string | null
  owner?: { name?: string } | string | null
  due_at?: string | null
  next_action?: string | null
  source?: { type?: string; id?: number | string } | null
}
