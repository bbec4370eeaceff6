import type { Flag } from './user'

/** Usage figures of the platform. Some services send only some of them. */
export interface PlatformStats {
  total_users?: number
  new_users_today?: number
  total_factories?: number
  new_factories_today?: number
  production?: {
    combined_quantity?: number
    combined_records?: number
    independent?: ProductionSum
    factory?: ProductionSum
  }
  purchases?: TradeSum
  sales?: TradeSum
  attendance?: { total_records?: number; today_users?: number }
  warehouse?: { warehouses?: number; materials?: number }
  bom?: { total?: number }
}
interface ProductionSum {
  total_quantity?: number
  total_records?: number
}
interface TradeSum {
  /** In yuan. */
  total_amount?: number
  total?: number
}

export interface PlatformDailyRow {
  date: string
  total_records: number
  new_users: number
  /** Number of sales and purchases. */
  transactions: number
}

export interface BroadcastNotice {
  title: string
  content: string
  target_path: string
  /** "active" means users who signed in within the last 30 days. */
  audience: 'all' | 'active'
}
export interface BroadcastDelivery {
  total_recipients: number
  success_count: number
  failed_count: number
  failures?: string[]
}

export interface AdminUser {
  id: number
  name?: string | null
  phone?: string | null
  created_at?: string | null
}
export interface AdminUserDetail extends AdminUser {
  user_type?: string | null
  /** The code of the person who invited this user. */
  referral_code?: string | null
  independent_record_count?: number
  independent_records?: number
  factory_record_count?: number
  factory_records?: number
  owned_factories?: number
  owned_factory_count?: number
  joined_factories?: number
  joined_factory_count?: number
  last_login_at?: string | null
}

/** An error of the application. Equal errors are counted in one entry. */
export interface ErrorLogEntry {
  id: number
  level?: string
  error_level?: string
  source?: string
  component?: string
  error_type?: string
  error_message?: string
  stack_trace?: string
  url?: string
  occurrence_count?: number
  first_seen?: string
  last_seen?: string
  created_at?: string
  resolved?: Flag
  resolution_note?: string
}

export interface ErrorLogStats {
  today_count?: number
  week_count?: number
  recentHour?: number
  pending?: number
  resolved?: number
  errorCount?: number
  totalOccurrences?: number
  dailyTrend?: { date: string; error_count: number }[]
  byType?: { error_type: string; error_count: number; total_occurrences: number }[]
}

/** A feature that users asked for. Equal requests are counted in one entry. */
export interface FeatureRequest {
  id: number
  category?: string | null
  count: number
  user_count: number
  status: string
  user_input: string
  first_seen?: string
  last_seen?: string
}

export interface SupportTicket {
  id: number
  subject: string
  description: string
  status: string
  priority: string
  sla_due_at?: string | null
  resolution?: string | null
}

/** The terms on which promoters earn commissions. */
export interface PromoterProgrammeSettings {
  activity_active: Flag
  /** Local date and time, such as "2027-01-31T08:00"; empty for no limit. */
  activity_start_at: string
  activity_end_at: string
  /** A fraction: 0.3 means 30 %. */
  commission_rate: number
  monthly_order_threshold: number
}

export interface PromoterRateOverride {
  commission_rate: number
  effective_at: string
}
export interface PromoterRateRow {
  id: number
  user_id: number
  name?: string | null
  phone?: string | null
  status?: string
  override?: PromoterRateOverride | null
}
