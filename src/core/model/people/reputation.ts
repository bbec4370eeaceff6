export interface ReputationRow {
  id: number
  name: string
  factory_role?: string | null
  reputation_level?: string | null
  reputation_score?: number | null
}

/** A change of a person's score: the reason and the new total. */
export interface ReputationLog {
  id: number
  score_change: number
  reason?: string
  created_at?: string
  total_score?: number
}
