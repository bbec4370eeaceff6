import type { SupplierGoods } from './supplierBook'

/** The subject of a tutorial: the user's own account, a factory, or a supplier's customer. */
export interface TutorialScope {
  scope_type: string
  scope_id: string
  role: string
  tutorial_available: boolean
  /** The customer's name, for a supplier with several customers. */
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

/** The tutorials that the service offers for a scope. */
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
  /** "live": the steps create real entries. */
  mode: string
  status: string
  current_step: string
}

export interface TutorialStepProgress {
  step_key: string
  status: string
}

/** The delivery that a tutorial creates for its customer. */
export interface TutorialDelivery {
  tutorial_session_id: number
  relation_id: string
  items: SupplierGoods[]
}
