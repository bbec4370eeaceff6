/*
 * Sends punches, leave, overtime and decisions on leave through the outbox, each under its own
 * action name. Attendance records are read through the mirror, which gets a function that makes
 * the request. Today's state, the rules, the on/off setting and the leave list use the HTTP client
 * directly.
 */
import { factoryToday } from '../format/dates'
import { httpClient as http, path, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import * as mirror from '../mirror/presenceReads'
import type {
  AttendanceRecord,
  AttendanceRules,
  AttendanceToday,
  LeaveRequest,
  LeaveStats,
} from '../model/people/attendance'
import { outbox } from '../outbox/outbox'
import type { Body, Id, PageAsked } from './types'

/**
 * The type lets a rejection go without a reason.
 */
interface LeaveDecision {
  status: 'approved' | 'rejected'
  reason?: string
}

/** Who is at work and who is off. A punch carries no time: the service dates it by when it was made. */
export const attendanceApi = {
  punchIn: (options?: WriteOptions) =>
    outbox.post<{ message?: string }>('attendance.punch-in', '/attendance/punch-in', {}, options),
  punchOut: (options?: WriteOptions) =>
    outbox.post<{ message?: string }>('attendance.punch-out', '/attendance/punch-out', {}, options),
  // The factory's current day is computed at each call and sent along as a parameter.
  today: () => http.get<AttendanceToday>('/attendance/today', { params: { today: factoryToday() } }),
  // The month goes to the mirror as well as into the request, so both must describe the same
  // records.
  records: (month?: string) =>
    mirror.ownAttendance(month, () =>
      http.get<ListReply<AttendanceRecord>>('/attendance/records', { params: { month } }),
    ),
  allRecords: (query: PageAsked & { month?: string }) =>
    mirror.allAttendance(query, () =>
      http.get<mirror.AttendanceMonth>('/attendance/all-records', { params: query }),
    ),

  getRules: () => http.get<AttendanceRules>('/attendance/rules'),
  // Settings are written directly and not through the outbox, unlike punches and leave.
  updateRules: (rules: AttendanceRules, options?: WriteOptions) =>
    http.put<AttendanceRules>('/attendance/rules', rules, options),
  getEnabled: () => http.get<{ enabled?: boolean }>('/attendance/settings/enabled'),
  setEnabled: (enabled: boolean, options?: WriteOptions) =>
    http.put('/attendance/settings/enabled', { enabled }, options),

  createLeave: (body: Body = {}, options?: WriteOptions) =>
    outbox.post('attendance.leave', '/attendance/leave', body, options),
  createOvertime: (body: Body = {}, options?: WriteOptions) =>
    outbox.post('attendance.overtime', '/attendance/overtime', body, options),
  leaveList: (query: PageAsked & { status?: string }) =>
    http.get<ListReply<LeaveRequest> & { stats?: LeaveStats }>('/attendance/leave/list', { params: query }),
  // Approvals and rejections share the URL that ends in `/approve`; the status in the body tells
  // them apart. For example, `rejected` for leave 7 is queued as `attendance.leave.reject` but
  // posts to `/attendance/leave/7/approve`.
  approveLeave: (id: Id, body: LeaveDecision, options?: WriteOptions) =>
    outbox.post(
      body.status === 'approved' ? 'attendance.leave.approve' : 'attendance.leave.reject',
      path`/attendance/leave/${id}/approve`,
      body,
      options,
    ),
}
