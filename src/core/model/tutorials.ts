import type { SupplierGoods } from './supplierBook'

/** Where somebody can learn: the own account, a factory, or the relation to a customer. */
export interface TutorialScope {
  scope_type: string
  scope_id: string
  role: string
  tutorial_available: boolean
  /** Whose goods it is about, where a supplier has several customers. */
  partner?: string
}

export interface TutorialStep {
  key: string
  order?: number
  action?: string
  prerequisites?: string[]
}

export interface TutorialCatalog {
  tutorial_key: string
  scope_type: string
  scope_id?: string | number | null
  role: string
  steps: TutorialStep[]
}

/** The catalogue as the service resolved it for a scope. */
export interface ScopedCatalog {
  resolved?: Partial<TutorialScope>
  catalog?: Partial<TutorialCatalog>
  catalogs?: Partial<TutorialCatalog>[]
}

export interface TutorialSession {
  id: number
  role: string
  scope_type: string
  scope_id: string
  /** "live": what is entered is written to the real books. */
  mode: string
  status: string
  current_step: string
}

export interface TutorialStepProgress {
  step_key: string
  status: string
}

/** The first delivery to the customer whom the tutorial is about. */
export interface TutorialDelivery {
  tutorial_session_id: number
  relation_id: string
  items: SupplierGoods[]
}
