export type ChainState = 'verified' | 'pending' | 'blocked' | 'needs_review'
export type ChainStage = 'organization' | 'material' | 'product' | 'production' | 'business'

/** A condition for making and selling a product. */
export interface ProductionChainNode {
  key: string
  stage: ChainStage
  stage_label: string
  title: string
  status: ChainState
  /** The data found, by name. */
  facts?: Record<string, unknown>
  /** Data that are still missing. */
  missing?: string[]
  /** The records that fulfil the condition. */
  source_records?: { type: string; id: number; label: string; route: string }[]
  /** The page on which the user can fulfil the condition, and the text of the button that leads there. */
  repair_route?: string | null
  next_step?: string | null
}

/** Whether a product can be made and sold, with each condition and the next one to fulfil. */
export interface ProductionChainStatus {
  status: ChainState
  product: { name: string }
  progress?: { verified?: number; total?: number }
  /** Null if all conditions are fulfilled. */
  next_step?: { title: string; action?: string | null; route: string } | null
  nodes?: ProductionChainNode[]
}
