import type { Flag, SalaryType } from './user'

/** An amount in yuan. The service sends numbers, or strings such as "0.00". */
export type AmountYuan = number | string

/** Whole fen, in fields that end in "_cents". */
export type AmountCents = number

export type IndependentRecordType =
  'normal' | 'overtime' | 'penalty' | 'leave' | 'auto_generated' | 'fixed_salary'

export type IndependentSettlementMode = 'piece_quantity' | 'piece_weight' | 'daily' | 'hourly' | 'monthly'

/** Whether the wages for an entry have been received. */
export type SettledView = 'settled' | 'partial' | 'unsettled'

/** A new entry: the work, and the values from which its type of pay is calculated. */
export interface NewWorkRecord {
  record_type?: IndependentRecordType
  settlement_mode?: IndependentSettlementMode
  product_id?: number
  quantity?: number
  gross_weight?: number
  tare_weight?: number
  net_weight?: number
  amount_cents?: AmountCents
  rate_cents?: AmountCents
  input_mode?: 'rate' | 'direct'
  /** 0.01 to 1.00 of a day. */
  day_work_ratio?: number
  /** 10 for a full day, 5 for a half one. */
  day_fraction_tenths?: number
  work_hours?: number | string
  monthly_salary_cents?: AmountCents
  attendance_days?: number
  leave_days?: number
  work_content?: string | null
  work_date?: string
  work_time?: string | null
  shift?: string | null
  place_id?: number | null
  /** The name of a place that isn't in the list, for an entry without `place_id`. */
  temporary_location?: string | null
  paid_on_workday?: Flag
  note?: string | null
  idempotency_key?: string
}

/** One entry of work, pay or deduction of an independent worker. */
export interface IndependentWorkRecord extends NewWorkRecord {
  id: number
  pricing_mode?: 'quantity' | 'weight' | 'fixed'
  product_name?: string
  unit?: string
  unit_price?: AmountYuan
  unit_price_snapshot?: AmountYuan
  price?: AmountYuan
  amount?: AmountYuan
  production_time?: string
  created_at?: string
  place_name?: string | null
  place_kind?: WorkPlace['kind'] | null
  project_name?: string
  settled_view?: SettledView
  paid_cents?: AmountCents
  unpaid_cents?: AmountCents
  /** "pending" until the service has the entry. */
  sync_status?: string
}

export interface NewLeave {
  type: string
  start_date: string
  end_date: string
  reason?: string
  work_date: string
  shift?: string
  work_time?: string
}

/** The fields of a work record that can be changed, with the reason for the change. */
export interface WorkRecordEdit {
  work_date?: string
  note?: string | null
  edit_reason: string
  paid_on_workday?: Flag
  quantity?: number
  gross_weight?: number
  tare_weight?: number
  amount?: AmountYuan
}

/** A deleted work record, and how many days it can still be restored. */
export interface DeletedWorkRecord extends Pick<
  IndependentWorkRecord,
  | 'product_name'
  | 'record_type'
  | 'settlement_mode'
  | 'work_date'
  | 'quantity'
  | 'amount_cents'
  | 'temporary_location'
> {
  receipt_id: number
  record_id: number
  deleted_at: string
  restorable: boolean
  days_left: number
}

/** A work site or an employer that entries belong to. */
export interface WorkPlace {
  id: number
  kind: 'project' | 'factory'
  name: string
  address?: string | null
  contact?: string | null
  /** Without it, the user's own day rate applies. */
  default_daily_rate_cents?: AmountCents | null
  status?: 'active' | 'ended'
  archived_at?: string | null
}

export type NewWorkPlace = Omit<WorkPlace, 'id' | 'status' | 'archived_at'>

export interface IndependentProduct {
  id: number
  product_name?: string
  name?: string
  unit_price?: AmountYuan
  /** The name of `unit_price` in some responses. */
  price?: AmountYuan
  unit?: string
  piece_rate_type?: 'quantity' | 'weight'
}

export interface NewIndependentProduct {
  product_name: string
  unit?: string
  /** In yuan. */
  price: number
  piece_rate_type?: IndependentProduct['piece_rate_type']
}

export type PaymentMethod = 'cash' | 'wechat' | 'bank' | 'other'

/** Wages received from one work place, and the entries that they settle. */
export interface IndependentPayment {
  id: number
  payment_date: string
  payment_time?: string
  amount_cents: AmountCents
  method: PaymentMethod
  note?: string | null
  /** The work place that paid. */
  place_name?: string | null
  allocations?: Array<{ record_id: number; amount_cents: AmountCents; voided?: boolean }>
  voided?: boolean
  void_reason?: string | null
  idempotency_key?: string
}

/** The part of a payment that settles one work record. */
export interface PaymentShare {
  record_id: number
  amount_cents: AmountCents
}

/**
 * An amount received for a month's work at one place. Without `allocations`, the oldest unpaid records are
 * settled first.
 */
export interface PaymentSelection {
  amount_cents: AmountCents
  month: string
  place_id?: number
  allocations?: PaymentShare[]
}

export interface NewPayment extends PaymentSelection {
  payment_date: string
  payment_time: string
  method: PaymentMethod
  note?: string
  idempotency_key: string
}

/** How a payment would be divided among the work records. The service refuses more than the unpaid amount. */
export interface PaymentPreview {
  allocations: Array<{
    record_id: number
    work_date: string
    allocate_cents: AmountCents
    /** In fen. */
    unpaid_after: number
  }>
}

export interface SettlementSummary {
  earned_cents: AmountCents
  paid_cents: AmountCents
  unpaid_cents: AmountCents
  settled_view: SettledView
  record_count: number
  /** Wages for marked days, until their month is marked as paid. No payment is recorded for them. */
  marked_cents?: AmountCents
  /** All months with unpaid wages, including those for marked days, the newest first. */
  open_months?: { month: string; unpaid_cents: AmountCents }[]
}

/** The user's figures for today and for one month. */
export interface IndependentStats {
  /** The figures may be incomplete: the response is an old copy, or one of its sources failed. */
  degraded?: boolean
  today_amount: AmountYuan
  yesterday_amount: AmountYuan
  month_amount: AmountYuan
  avg_daily: AmountYuan
  month_bonus: AmountYuan
  work_days: number
  today_count?: number
  today_records?: number
  today_products?: string
  today_qty?: number
  today_quantity?: number
  today_unit?: string
  breakdown?: Partial<
    Record<
      | 'attendance'
      | 'piece'
      | 'dailyHourly'
      | 'overtime'
      | 'fixed'
      | 'monthlyReported'
      | 'bonus'
      | 'factory'
      | 'total'
      | 'side_income',
      number
    >
  >
  /** The month's wages for work records, received or not. */
  pending_amount?: AmountYuan
  piece_amount?: AmountYuan
  fixed_amount?: AmountYuan
  /** Unpaid wages from factories that the user has left, of all months. */
  factory_owed?: AmountYuan
}

/** How the user is paid for their own work, outside a factory's payroll. */
export interface SalarySettings {
  salary_type: SalaryType
  daily_salary?: AmountYuan | null
  monthly_salary?: AmountYuan | null
  hourly_rate?: AmountYuan | null
  full_attendance_enabled?: Flag
  full_attendance_days?: number
  full_attendance_bonus?: AmountYuan | null
}

/** A factory that the worker has left, with the work and the wages there. */
export interface FactoryHistoryEntry {
  exit_id: number
  factory_name: string
  start_date?: string
  end_date?: string
  position?: string | null
  total_output?: number
  output_unit?: string
  attendance_rate?: number
  monthly_avg_salary?: AmountYuan
  products?: Array<{ name: string; quantity: number; unit: string }>
  yearly_output?: Array<{ year: number; quantity: number; unit: string }>
  rewards?: Array<{ type: 'reward' | 'penalty'; description: string; date: string }>
  reward_count?: number
  penalty_count?: number
  salary_summary?: {
    total: AmountYuan
    max_monthly: AmountYuan
    min_monthly: AmountYuan
    work_months: number
  } | null
}

/** A product that the worker has made in factories, with its total output and quality. */
export interface WorkSkill {
  skill_name: string
  total_output: number
  unit: string
  /** Per cent. */
  quality_rate: number
}

/** A worker's wages: month by month since the first entry, and for one year. */
export interface SalaryStats {
  monthly?: Array<{ year: number; month: number; amount: AmountYuan; work_days?: number }>
  yearly?: {
    year: number
    total: AmountYuan
    work_days?: number
    months?: Array<{ month: number; work_days?: number; amount: AmountYuan }>
  } | null
}

/** The user's profile with the factories, products and wages so far. */
export interface WorkProfile {
  profile?: {
    username?: string
    permanent_id?: string | null
    id_level?: number | null
    id_type?: string
    work_type?: string | null
    entry_date?: string | null
    status?: string
  }
  factory_history?: FactoryHistoryEntry[]
  skills?: WorkSkill[]
  salary_stats?: SalaryStats
  isInFactory?: boolean
  salary_settings?: SalarySettings
}

export interface WorkProfileStats {
  total_work_days: number
  rating_avg: number
  order_count: number
  factory_history: Array<{ factory_name: string; days: number; orders: number }>
  /** A JSON array of strings. */
  skill_tags: string
}

/** A factory's rating of a worker for one month. */
export interface NewRating {
  factory_id?: number | null
  worker_id: number
  /** 0.5 to 5. */
  rating: number
  comment: string
  /** "YYYY-MM" */
  work_month: string
}

/** The user's own mark for a day of attendance. */
export type DayMark = 'work' | 'rest' | 'leave'

export interface NewDayMark {
  work_date: string
  status: DayMark
  note?: string
}

/** The monthly salary and the number of working days that earn it in full, for one month. */
export interface AttendanceAgreement {
  salary_month: string
  monthly_salary_cents: AmountCents
  full_attendance_days: number
}

/** A month's marked days, and the wages calculated from them. */
export interface AttendanceMonth {
  /** "attendance" if a monthly salary is agreed and paid by marked days; otherwise "legacy". */
  engine?: 'attendance' | 'legacy'
  agreement?: AttendanceAgreement | null
  logs?: Array<{ work_date: string; status: DayMark }>
  summary?: { workDays?: number; restDays?: number; leaveDays?: number; unmarkedDays?: number }
  pay?: {
    amount_cents: AmountCents
    work_days: number
    daily_average_cents: AmountCents
    capped: boolean
  } | null
}

export interface WorkbenchSummary {
  today_quantity: number
  today_amount: AmountYuan
  today_hours: number
  recent_records: Array<{ id: number; type: string; content: string; time: string }>
}

/** The user's wages for each day of a month. */
export interface DailyWages {
  year: number
  month: number
  days: Array<{ day: number; weekday: string; is_weekend: boolean; amount: AmountYuan }>
}

/** The user's wages for each month of a year. */
export interface MonthlyWages {
  year: number
  months: Array<{ month: number; month_name: string; work_days: number; amount: AmountYuan }>
  year_total: AmountYuan
  year_days: number
}

export interface AccountSecurity {
  phone?: string | null
  phone_bound: Flag
  wechat_bound: Flag
  has_usable_password: Flag
  id_changed_count: number
}

/** A bonus that the worker recorded in addition to the month's wages. */
export interface BonusRecord {
  id: number
  bonus_type: 'monthly' | 'yearly'
  year: number
  month: number | null
  amount: AmountYuan
  note: string | null
  idempotency_key?: string
}
