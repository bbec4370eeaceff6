import type { AmountYuan } from '../independent'
import type { QuantityInUnit } from '../pay/wages'
import type { LowStockRow } from '../stock/stock'

/** The factory's switches ("1" is on) and choices, as one flat record. */
export type FactoryConfig = Partial<Record<string, string | number | boolean>>

/** Whether a switch of the settings is on. A missing setting counts as off. */
export const isOn = (config: FactoryConfig, key: string) => ['1', 1, true].includes(config[key] ?? '')

export interface FactoryProfile {
  name?: string
  industry?: string
  scale?: string
  address?: string
  phone?: string
  contact_person?: string
}

/** The service expects another name for the contact person when the profile is saved. */
export type FactoryProfileChanges = Omit<FactoryProfile, 'contact_person'> & { contactPerson?: string }

/** A row as the client last loaded it. The service rejects a change if the row differs by now. */
export type ExpectedSnapshot = Record<string, unknown>

/** One hit of the search through the whole factory; `url` is the page that shows it. */
export interface SearchResult {
  type: string
  id: number
  title: string
  subtitle?: string
  url: string
}

/** A day in the output chart: total output, good output (`g`) and the rest (`s`). */
export interface OutputDay {
  /** YYYY-MM-DD */
  date: string
  quantity: number
  g: number
  s: number
}

/** Today's figures of a factory, and the number of tasks that wait for the user. */
export interface DashboardSummary {
  factory_name?: string
  /** People who have reported output today. */
  today_workers?: number
  total_staff?: number
  /** Workers who still have to report today's output. */
  unrecorded_count?: number
  /** Null when it is counted in several units. */
  today_quantity?: number | null
  today_unit?: string
  /** Today's output, one figure per unit. */
  today_quantities?: QuantityInUnit[]
  /** Today's wages. */
  today_value?: AmountYuan
  /** Null if it can't be compared with today's quantity. */
  yesterday_quantity?: number | null
  yesterday_value?: AmountYuan
  /** The last 14 days, today last, counted in one unit. */
  trend14?: OutputDay[]
  trend14_unit?: string | null
  unchecked_attendance_count?: number
  /** People with unpaid wages. */
  unpaid_salary_count?: number
  /** Output records of the last two weeks that pay nothing, because their product has no price. */
  unpriced_work_count?: number
  /** Requests on which the user can decide. */
  pending_advance_count?: number
  pending_leave_count?: number
  pending_report_count?: number
  low_stock_items?: LowStockRow[]
  overdue_receivable?: AmountYuan
  overdue_payable?: AmountYuan
  meta?: { state: 'ready' | 'partial'; domains?: Record<string, { state: string }> }
}

/** An extra amount per shift for work between two times of day, such as at night. */
export interface Allowance {
  id: number
  name: string
  start_time?: string
  end_time?: string
  amount?: number | string
  enabled?: boolean | 0 | 1
}
