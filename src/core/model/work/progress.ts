interface Ranked {
  name: string
  qty: number
  /** In percent of the first in the list. */
  pct: number
}

/** A month's output compared with its target. */
export interface ProgressBoard {
  /** The unit of the totals, if products have several units. Each product is ranked in its own. */
  unit?: string
  /** 0 if there is no target. */
  target?: number
  completed?: number
  /** Percentage of the target that is completed. */
  rate?: number
  /** Percentage of the month that has passed. */
  time_progress?: number
  by_product?: Ranked[]
  by_worker?: Ranked[]
  /** The last seven days, oldest first. */
  trend?: { label: string; qty: number }[]
}
