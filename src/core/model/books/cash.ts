import type { BookkeepingType } from '../bookkeeping'
import type { AmountYuan } from '../independent'
import type { Flag } from '../user'

/** Where a factory's small cash is. */
export interface BookkeepingAccount {
  id: number
  name: string
  /** A key of `BookkeepingAccountType`. */
  type: string
  current_balance: AmountYuan
  /** An "archived" one keeps its balance and takes no entries. */
  status: 'active' | 'archived'
  /** Chosen first for a new entry. */
  is_default: Flag
  /** Of the last transfer out of it. */
  idempotency_key?: string
}

export interface BookkeepingAccountFields {
  name: string
  type: string
  /** Yuan. Of an account that exists: what is in it now. */
  initial_balance: number
}

export interface AccountTransfer {
  from_account_id: number
  to_account_id: number
  amount: number
  note: string
}

/** An income or expense that the boss noted down by hand. */
export interface BookkeepingTransaction {
  id: number
  type: BookkeepingType
  amount: AmountYuan
  category_id: number
  account_id: number
  /** "YYYY-MM-DD HH:mm:ss"; the service takes a day alone as well. */
  transaction_date: string
  note: string
  created_at: string
  idempotency_key?: string
}

export type NewBookkeepingTransaction = Omit<
  BookkeepingTransaction,
  'id' | 'created_at' | 'idempotency_key' | 'amount'
> & {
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

/** What a category may cost in a month or a year, and what it has cost in this one. */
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
  /** After today. */
  remaining_days: number
}
export type BudgetPeriod = 'monthly' | 'yearly'

export interface BudgetFields {
  category_id: number
  amount: number
  period: BudgetPeriod
}

/** The period and a day, month or year in it: "2027-01-04", "2027-01" or "2027". */
export interface StatisticsQuery {
  period: 'day' | 'week' | 'month' | 'year'
  date: string
}

export interface BookkeepingTotals {
  income: AmountYuan
  expense: AmountYuan
}

/** `date` is written as it stands under the chart: "1/4", for a year "1月". */
export type BookkeepingTrendPoint = BookkeepingTotals & { date?: string; label?: string }

/** What a category has cost; either of its names, and of its sum's, may be the one that is there. */
export interface CategorySpending {
  category_id?: number
  name?: string
  category_name?: string
  total?: AmountYuan
  amount?: AmountYuan
}

export interface BookkeepingSummary extends Partial<BookkeepingTotals> {
  total_income?: AmountYuan
  total_expense?: AmountYuan
  budgets?: BookkeepingBudget[]
  accounts?: BookkeepingAccount[]
  recent_transactions?: BookkeepingTransaction[]
  transactions?: BookkeepingTransaction[]
}
