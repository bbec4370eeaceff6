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

export interface BookkeepingBalance {
  current_balance: AmountYuan
  initial_balance: AmountYuan
  attendance_wage: AmountYuan
}

export interface BookkeepingItem {
  id: number
  type: BookkeepingType
  /** "work_auto" and "salary_paid" come from work, the others were typed. */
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
  /** Of an entry typed in: by this a phone knows what it could not hear the answer to. */
  idempotency_key?: string
}

/** An income or expense typed in by hand; its address tells which. */
export interface PersonalBookkeepingEntry {
  category_id: number
  /** Yuan, as text. */
  amount: string
  record_date: string
  record_time: string
  note: string
  /** The group that travels together and shares this expense. */
  journey_id?: number
}

export interface BookkeepingMonth {
  month_income: AmountYuan
  month_expense: AmountYuan
  days: Array<{ date: string; day_income?: AmountYuan; day_expense?: AmountYuan; items: BookkeepingItem[] }>
}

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
      /** What of the recorded work a factory pays. */
      factory?: AmountYuan
    }
  }
}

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

/** An entry of the personal lend-and-borrow book. */
export interface BorrowingEntry extends NewBorrowing {
  id: number
  /** "已结清" once settled. */
  status?: string
  /** What of it is still to be paid back. */
  open_amount?: AmountYuan
  /** By it the phone knows the entry whose answer got lost. */
  idempotency_key?: string
}

/** A category as it is written down. */
export interface BookkeepingCategoryFields {
  name: string
  icon: string
  color: string
  type: BookkeepingType
}
/** The categories of one kind in their new order. */
export interface BookkeepingCategoryOrder {
  type: BookkeepingType
  items: { id: number; sort_order: number }[]
}
