interface Ranked {
  name: string
  qty: number
  /** Beside the first. */
  pct: number
}

/** A month's output against what was planned. */
export interface ProgressBoard {
  /** What is counted, where the factory makes things in several units; products are ranked in their own. */
  unit?: string
  /** 0 when none is set. */
  target?: number
  completed?: number
  /** Of the target, in percent. */
  rate?: number
  /** Of the month, in percent. */
  time_progress?: number
  by_product?: Ranked[]
  by_worker?: Ranked[]
  /** The last seven days, oldest first. */
  trend?: { label: string; qty: number }[]
}
