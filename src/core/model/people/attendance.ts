import { sumYuan } from '../../format/money'
import type { AmountYuan } from '../independent'

/** One worker's day, as the service judged it. */
export interface AttendanceRecord {
  id: number
  user_id: number
  username?: string | null
  punch_date: string
  /** Times of day, "HH:mm:ss". */
  punch_in?: string | null
  punch_out?: string | null
  /** Until this moment whoever doesn't punch out counts as there. */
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

/** What some days come to. */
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

export interface AttendanceToday {
  record?: AttendanceRecord | null
  can_punch_in: boolean
  can_punch_out: boolean
  /** False while the factory has punching switched off. */
  enabled?: boolean
}

/** Monday to Saturday. */
export const USUAL_WORK_DAYS = '123456'
/** Days of the week on which nobody is free to stay away, Monday as 1 and Sunday as 7. */
export const isWorkDay = (work_days: string, day: string) =>
  work_days.includes(String(new Date(`${day}T12:00:00`).getDay() || 7))

export interface AttendanceRules {
  work_start: string
  work_end: string
  /** As in "12345". */
  work_days: string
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

/** What somebody tells of his overtime; without a day it was today's. */
export interface NewOvertime {
  work_date?: string
  hours?: number
  reason?: string
}

/** Every kind of leave, as it is offered and marked. Rest costs nothing; the others come off the month's pay, day by day. */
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
/** With the codes by which some entries name rest. */
const REST_LEAVE_TYPES = new Set([
  'rest',
  'off',
  ...LEAVE_TYPES.flatMap((kind) => (kind.isRest ? kind.type : [])),
])
export const isRestLeaveType = (type?: string | null) => REST_LEAVE_TYPES.has(type?.trim() ?? '')

/** Of all requests, whichever page of them is asked for. */
export interface LeaveStats {
  pendingCount: number
  approvedCount: number
  rejectedCount: number
  monthLeaveDays: number
}
