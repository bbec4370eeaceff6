export type AnomalyStatus = 'open' | 'in_progress' | 'resolved' | 'ignored'
export type AnomalyPriority = 'critical' | 'high' | 'normal' | 'low'

/** The roles that handle an anomaly, besides the boss, by the type of its source. */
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

/** Whether a person with this role may handle anomalies of this type. The boss may handle all. */
export const handlesAnomaly = (role: string | null | undefined, type: string | undefined) =>
  role === 'boss' ||
  Boolean(
    role &&
    type &&
    Object.hasOwn(ANOMALY_HANDLER_ROLES, type) &&
    ANOMALY_HANDLER_ROLES[type as AnomalySourceType].includes(role),
  )

/** Progress on an anomaly: its new status and the next action. */
export interface AnomalyStep {
  status: string
  next_action: string
}

/** A problem in the factory that needs attention, such as low stock or overdue debts. */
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
