import type { StoredForm } from '../../../database'
import type { Advance as AdvanceResponse, NewAdvance } from '../../../../src/core/model/pay/advances'
import type { NewOtherIncome } from '../../../../src/core/model/pay/wages'
import type {
  AttendanceRecord,
  LeaveRequest,
  NewLeaveRequest,
} from '../../../../src/core/model/people/attendance'

declare module '../../../database' {
  interface Kinds {
    attendance: StoredForm<Omit<AttendanceRecord, 'id'>, Attendance>
    leave_request: StoredForm<NewLeaveRequest & Omit<LeaveRequest, 'id' | 'created_at'>, Leave>
    other_income: StoredForm<Omit<NewOtherIncome, 'user_ids' | 'year'>, OtherIncome>
    advance: StoredForm<NewAdvance & Omit<AdvanceResponse, 'id' | 'created_at' | 'left_amount'>, Advance>
  }
}

/** Types of people's rows that several subjects of a factory read. */

/** Fields of a request that are set when it is decided. */
type DecisionFields = {
  reject_reason?: string | null
  decided_by?: number | null
  decided_at?: string | null
}

export type Attendance = {
  user_id: number
  punch_date: string
  punch_in: string | null
  punch_out: string | null
  /** "absent" if the worker neither came nor was on leave. */
  status: string
  late_minutes: number
  early_minutes: number
  /** All fines of the day, in yuan. */
  fine_amount: number
  /** Date and time at which the shift ends by that day's rules; null if the worker punched in after it. */
  shift_end: string | null
  early_fine?: number
  late_fine?: number
  username: string
}
export type Leave = DecisionFields & {
  user_id: number
  type: string
  start_date: string
  end_date: string
  status: string
  user_name: string
  reason: string | null
}
export type OtherIncome = {
  user_id: number
  month: string
  /** In yuan. */
  amount: number
  description: string
  idempotency_key?: string
}
export type Advance = DecisionFields & {
  user_id: number
  user_name: string
  user_phone: string | null
  /** In yuan. */
  amount: number
  note: string | null
  deduct_month: string
  status: string
  reject_reason: string | null
  /** Amount already deducted by approved wage statements, in fen. */
  deducted_fen?: number
  idempotency_key: string
}
