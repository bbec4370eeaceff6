import { sumYuan } from '../../format/money'
import type { AmountYuan } from '../independent'

/** A worker's attendance on one day, as assessed by the service. */
export interface AttendanceRecord {
  id: number
  user_id: number
  username?: string | null
  punch_date: string
  /** Times of day, "HH:mm:ss". */
  punch_in?: string | null
  punch_out?: string | null
  /** The end of the shift. Until then, a worker who hasn't clocked out counts as present. */
  shift_end?: string | null
  status: string
  late_minutes: number
  early_minutes: number
  fine_amount: AmountYuan
}

export interface AttendanceStats {
  total: number
  normal_days: number
  late_days: number
  early_days: number
  absent_days: number
  total_fines: AmountYuan
}

export function attendanceStats(rows: { status?: string; fine_amount: AmountYuan }[]): AttendanceStats {
  const days = (status: string) => rows.filter((row) => row.status === status).length
  return {
    total: rows.length,
    normal_days: days('normal'),
    late_days: days('late'),
    early_days: days('early'),
    absent_days: days('absent'),
    total_fines: sumYuan(rows.map((row) => row.fine_amount)),
  }
}

/** Today's attendance of the user, and whether clocking in or out is possible now. */
export interface AttendanceToday {
  record?: AttendanceRecord | null
  can_punch_in: boolean
  can_punch_out: boolean
  /** False while the factory has clocking in switched off. */
  enabled?: boolean
}

/** Monday to Saturday, in the form of `AttendanceRules.work_days`. */
export const USUAL_WORK_DAYS = '123456'
/** Whether a date is a working day. `work_days` lists the weekdays, from 1 for Monday to 7 for Sunday. */
export const isWorkDay = (work_days: string, day: string) =>
  work_days.includes(String(new Date(`${day}T12:00:00`).getDay() || 7))

export interface AttendanceRules {
  work_start: string
  work_end: string
  /** Weekdays, such as "12345" for Monday to Friday. */
  work_days: string
  /** Minutes that a worker may be late, or leave early, without a fine. */
  late_threshold: number
  early_threshold: number
  late_fine: AmountYuan
  early_fine: AmountYuan
  absent_fine: AmountYuan
}

export interface LeaveRequest {
  id: number
  user_id: number
  user_name?: string | null
  type?: string | null
  start_date?: string | null
  end_date?: string | null
  reason?: string | null
  status: string
  created_at: string
}

export type NewLeaveRequest = Partial<Pick<LeaveRequest, 'type' | 'start_date' | 'end_date' | 'reason'>>

/** A worker's overtime; without `work_date`, today's. */
export interface NewOvertime {
  work_date?: string
  hours?: number
  reason?: string
}

/**
 * All types of leave, with the colour in which they are marked. Rest costs nothing; each day of the others is
 * deducted from the monthly salary.
 */
export const LEAVE_TYPES: {
  type: string
  tone: 'good' | 'info' | 'warn' | 'bad' | 'quiet'
  isRest?: true
}[] = [
  { type: '事假', tone: 'warn' },
  { type: '病假', tone: 'bad' },
  { type: '年假', tone: 'good' },
  { type: '婚假', tone: 'bad' },
  { type: '产假', tone: 'bad' },
  { type: '丧假', tone: 'quiet' },
  { type: '其他', tone: 'quiet' },
  { type: '休班', tone: 'info', isRest: true },
  { type: '排休', tone: 'info', isRest: true },
  { type: '调休', tone: 'quiet', isRest: true },
]
/** Including codes that some entries contain for rest. */
const REST_LEAVE_TYPES = new Set([
  'rest',
  'off',
  ...LEAVE_TYPES.flatMap((kind) => (kind.isRest ? kind.type : [])),
])
/**
 * Whether this type of leave is rest, which isn't deducted from the wages. Also knows the codes in older
 * entries.
 */
export const isRestLeaveType = (type?: string | null) => REST_LEAVE_TYPES.has(type?.trim() ?? '')

/** Figures of all requests, not only of the loaded page. */
export interface LeaveStats {
  pendingCount: number
  approvedCount: number
  rejectedCount: number
  monthLeaveDays: number
}
