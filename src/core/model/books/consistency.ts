/** One comparison of what the factory has written down in two places. */
export interface ConsistencyCheck {
  label: string
  /** "PASS" or "FAIL". */
  status: string
  detail?: string
  diff?: string | number | null
}

export interface ConsistencyReport {
  checks?: ConsistencyCheck[]
  /** What is wrong, in words. */
  issues?: string[]
}
