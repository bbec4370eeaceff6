import type { AmountYuan } from './independent'
import type { Flag } from './user'

export type BookkeepingType = 'income' | 'expense'

export interface BookkeepingCategory {
  id: number
  name: string
  type: BookkeepingType
  icon?: string | null
  emoji?: string | null
  color?: string | null
  sort_order?: number
  /** Built in: can't be renamed or deleted. */
  is_system?: Flag
  is_protected?: Flag
}

/** The balance of the user's own ledger, the opening balance, and the wages for marked days. */
export interface BookkeepingBalance {
  current_balance: AmountYuan
  initial_balance: AmountYuan
  attendance_wage: AmountYuan
}

/** An income or expense in the user's own ledger, entered by hand or created from work. */
export interface BookkeepingItem {
  id: number
  type: BookkeepingType
  /** "work_auto" and "salary_paid" for wages, "bonus" for recorded bonuses, "manual" for other entries. */
  source?: string
  amount: AmountYuan
  category_id?: number
  category_name?: string
  category_icon?: string | null
  category_emoji?: string | null
  category_color?: string | null
  note?: string | null
  date?: string
  work_record_id?: number
  record_date?: string
  /** Only of entries made by hand: lets the device recognise an entry whose response was lost. */
  idempotency_key?: string
}

/** An income or expense entered by hand; which of them, depends on the URL. */
export interface PersonalBookkeepingEntry {
  category_id: number
  /** In yuan. */
  amount: string
  record_date: string
  record_time: string
  note: string
  /** The travel group that shares this expense. */
  journey_id?: number
}

/**
 * A month of the user's own ledger: totals, and the entries by day. Wages for marked days aren't included.
 */
export interface BookkeepingMonth {
  month_income: AmountYuan
  month_expense: AmountYuan
  days: Array<{ date: string; day_income?: AmountYuan; day_expense?: AmountYuan; items: BookkeepingItem[] }>
}

/** A month's figures of the user's own ledger; `pie_data` holds the expenses by category. */
export interface BookkeepingStats {
  pie_data?: Array<{ emoji?: string | null; name: string; total: AmountYuan }>
  current_balance?: AmountYuan
  month_attendance_wage?: AmountYuan
  breakdown?: {
    total: AmountYuan
    expense: AmountYuan
    balance: AmountYuan
    side?: AmountYuan
    work?: {
      total: AmountYuan
      record: AmountYuan
      attendance: AmountYuan
      /** The part of `record` that a factory pays. */
      factory?: AmountYuan
    }
  }
}

/** Whether the user has marked a month's wages as received, and the amount still expected if not. */
export interface WagePaidStatus {
  /** The worker has marked the month as paid. */
  paid: boolean
  pending_amount: AmountYuan
}

export interface NewBorrowing {
  type: '借出' | '借入'
  counterparty: string
  amount: AmountYuan
  due_date?: string | null
  note?: string | null
}

/** An entry of the user's book of money lent and borrowed. */
export interface BorrowingEntry extends NewBorrowing {
  id: number
  /** "已结清" once settled. */
  status?: string
  /** Amount not paid back yet. */
  open_amount?: AmountYuan
  /** Lets the device recognise an entry whose response was lost. */
  idempotency_key?: string
}

export interface BookkeepingCategoryFields {
  name: string
  icon: string
  color: string
  type: BookkeepingType
}
/** All categories of one type in their new order. */
export interface BookkeepingCategoryOrder {
  type: BookkeepingType
  items: { id: number; sort_order: number }[]
}
