/** What a promoter has earned by inviting new users, in yuan. */
export interface PromoterInfo {
  direct_count?: number
  /** Amount that can be withdrawn. */
  balance?: number
  /** The name of `balance` in some responses. */
  withdrawable?: number
}

/** Whether the promoter brings the required number of orders each month. */
export interface PromoterActivityReview {
  current_month: number
  threshold: number
  /** "active", or suspended. */
  status: string
  latest_review?: { review_month: string; outcome: string }
}

/** A user whom the promoter invited. Commissions are in yuan. */
export interface PromoterTeamMember {
  id: number
  name?: string | null
  nickname?: string | null
  username?: string | null
  /** "promoter" for a user who also invites others. */
  relation_type?: string
  created_at?: string
  total_commission?: number
  contributed_commission?: number
}

/** A commission for an order, with amounts in yuan. */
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
  /** In yuan. */
  amount: number
  status?: string
  settled_at?: string | null
}

export interface WithdrawalRequest {
  /** As typed by the user, in yuan. */
  amount: string
  payment_method: 'wechat' | 'alipay'
  account: string
  account_name: string
}
