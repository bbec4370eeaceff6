export type ChainState = 'verified' | 'pending' | 'blocked' | 'needs_review'
export type ChainStage = 'organization' | 'material' | 'product' | 'production' | 'business'

/** One thing that has to be there before a product can be made and sold. */
export interface ProductionChainNode {
  key: string
  stage: ChainStage
  stage_label: string
  title: string
  status: ChainState
  /** What was found, by name. */
  facts?: Record<string, unknown>
  /** Each one thing that is still missing. */
  missing?: string[]
  /** What proves it. */
  source_records?: { type: string; id: number; label: string; route: string }[]
  /** Where it can be put right, and what the button to there says. */
  repair_route?: string | null
  next_step?: string | null
}

export interface ProductionChainStatus {
  status: ChainState
  product: { name: string }
  progress?: { verified?: number; total?: number }
  /** None when everything is there. */
  next_step?: { title: string; action?: string | null; route: string } | null
  nodes?: ProductionChainNode[]
}
