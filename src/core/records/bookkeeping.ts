import type { Yuan } from './independent'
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
  current_balance: Yuan
  initial_balance: Yuan
  attendance_wage: Yuan
}

export interface BookkeepingItem {
  id: number
  type: BookkeepingType
  /** "work_auto" and "salary_paid" come from work, the others were typed. */
  source?: string
  amount: Yuan
  category_id?: number
  category_name?: string
  category_icon?: string | null
  category_emoji?: string | null
  category_color?: string | null
  note?: string | null
  date?: string
  work_record_id?: number
  record_date?: string
}

export interface BookkeepingMonth {
  month_income: Yuan
  month_expense: Yuan
  days: Array<{ date: string; day_income?: Yuan; day_expense?: Yuan; items: BookkeepingItem[] }>
}

export interface BookkeepingStats {
  pie_data?: Array<{ emoji?: string; name: string; total: Yuan }>
  current_balance?: Yuan
  month_attendance_wage?: Yuan
  breakdown?: {
    total: Yuan
    expense: Yuan
    balance: Yuan
    side?: Yuan
    work?: { total: Yuan; record: Yuan; attendance: Yuan }
  }
}

export interface WagePaidStatus {
  /** The worker has marked the month as paid. */
  paid: boolean
  pending_amount: Yuan
}

/** An entry of the personal lend-and-borrow book. */
export interface BorrowingEntry {
  id: number
  type: '借出' | '借入'
  counterparty: string
  amount: Yuan
  due_date?: string | null
  note?: string | null
  /** "已结清" once settled. */
  status?: string
}
