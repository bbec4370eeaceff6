/** What somebody earns by bringing new users. Amounts are yuan. */
export interface PromoterInfo {
  direct_count?: number
  /** What can be paid out. */
  balance?: number
  /** The same, where `balance` is missing. */
  withdrawable?: number
}

/** Whether enough orders come in each month. */
export interface PromoterActivityReview {
  current_month: number
  threshold: number
  /** "active", or suspended. */
  status: string
  latest_review?: { review_month: string; outcome: string }
}

export interface PromoterTeamMember {
  id: number
  name?: string | null
  nickname?: string | null
  username?: string | null
  /** "promoter" for whoever brings others in turn. */
  relation_type?: string
  created_at?: string
  total_commission?: number
  contributed_commission?: number
}

export interface PromoterCommissionRow {
  id: number
  created_at?: string
  status?: string
  order_type?: string
  order_amount?: number
  commission_amount?: number
  amount?: number
  note?: string
  description?: string
}

export interface PromoterWithdrawal {
  id: number
  created_at?: string
  amount: number
  status?: string
  settled_at?: string | null
}

export interface WithdrawalRequest {
  /** As it was typed. */
  amount: string
  payment_method: 'wechat' | 'alipay'
  account: string
  account_name: string
}
