import type { BookkeepingType } from '../bookkeeping'
import type { AmountYuan } from '../independent'
import type { Flag } from '../user'

/** An account in the factory's cash book. */
export interface BookkeepingAccount {
  id: number
  name: string
  /** A key of `BookkeepingAccountType`. */
  type: string
  current_balance: AmountYuan
  /** An "archived" account keeps its balance and takes no entries. */
  status: 'active' | 'archived'
  /** Preselected for new entries. */
  is_default: Flag
  /** The key of the last transfer from this account. */
  idempotency_key?: string
}

export interface BookkeepingAccountFields {
  name: string
  type: string
  /** In yuan. For an existing account, its current balance. */
  initial_balance: number
}

export interface AccountTransfer {
  from_account_id: number
  to_account_id: number
  /** In yuan. */
  amount: number
  note: string
}

/** An income or expense that the boss entered by hand. */
export interface BookkeepingTransaction {
  id: number
  type: BookkeepingType
  amount: AmountYuan
  category_id: number
  account_id: number
  /** "YYYY-MM-DD HH:mm:ss"; the service also accepts a date without a time. */
  transaction_date: string
  note: string
  created_at: string
  idempotency_key?: string
}

export type NewBookkeepingTransaction = Omit<
  BookkeepingTransaction,
  'id' | 'created_at' | 'idempotency_key' | 'amount'
> & {
  /** In yuan. */
  amount: number
}

export interface TransactionQuery {
  page?: number
  pageSize?: number
  month?: string
  type?: BookkeepingType
  category_id?: number
  account_id?: number
}

/** The budget of a category for a month or year, and what was spent in the current one. */
export interface BookkeepingBudget {
  id: number
  category_id: number
  category_name: string
  category_icon?: string | null
  category_color?: string | null
  amount: AmountYuan
  spent: AmountYuan
  period: BudgetPeriod
  is_over_budget: boolean
  /** Days left in the period after today. */
  remaining_days: number
}
export type BudgetPeriod = 'monthly' | 'yearly'

export interface BudgetFields {
  category_id: number
  /** In yuan. */
  amount: number
  period: BudgetPeriod
}

/** A type of period, and a day, month or year that selects one: "2027-01-04", "2027-01" or "2027". */
export interface StatisticsQuery {
  period: 'day' | 'week' | 'month' | 'year'
  date: string
}

export interface BookkeepingTotals {
  income: AmountYuan
  expense: AmountYuan
}

/** Services send the label below the chart ("1/4", or "1月" in a year) as `date` or as `label`. */
export type BookkeepingTrendPoint = BookkeepingTotals & { date?: string; label?: string }

/** Expenses in a category. Services differ in the names of the category and the total. */
export interface CategorySpending {
  category_id?: number
  name?: string
  category_name?: string
  total?: AmountYuan
  amount?: AmountYuan
}

/**
 * The start page of the factory's cash book. Services differ in the names of the totals and of the entries.
 */
export interface BookkeepingSummary extends Partial<BookkeepingTotals> {
  total_income?: AmountYuan
  total_expense?: AmountYuan
  budgets?: BookkeepingBudget[]
  accounts?: BookkeepingAccount[]
  recent_transactions?: BookkeepingTransaction[]
  transactions?: BookkeepingTransaction[]
}
