/** A comparison of figures that the factory has recorded in two places. */
export interface ConsistencyCheck {
  label: string
  /** "PASS" or "FAIL". */
  status: string
  detail?: string
  diff?: string | number | null
}

export interface ConsistencyReport {
  checks?: ConsistencyCheck[]
  /** Descriptions of the differences. */
  issues?: string[]
}
