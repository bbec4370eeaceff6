import { formatDate, readDate } from '@/core/format/dates'
import { isRestLeaveType, LEAVE_TYPES, type LeaveRequest } from '@/core/model/people/attendance'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

export const LEAVE_STATES: StatusTable = {
  pending: ['待审批', 'warn'],
  approved: ['已通过', 'good'],
  rejected: ['已驳回', 'bad'],
}

/** Tags for the types of leave, which are stored as their labels. */
export const LEAVE_TAGS: StatusTable = Object.fromEntries(
  LEAVE_TYPES.map(({ type, tone }) => [type, [type, tone]]),
)

/**
 * Number of days off, including the first and the last day. 0 if a date is missing or invalid, 1 if the dates
 * are in the wrong order.
 */
export function leaveDays({ start_date, end_date }: Pick<LeaveRequest, 'start_date' | 'end_date'>): number {
  const [first, last] = [readDate(start_date), readDate(end_date)]
  if (!first || !last) return 0
  return Math.max(1, Math.ceil((last.getTime() - first.getTime()) / 86_400_000) + 1)
}

/** For example "2027-01-05 ~ 2027-01-07", or a single date for one day. */
export const leaveRange = ({ start_date, end_date }: LeaveRequest) =>
  [...new Set([start_date, end_date].map((day) => formatDate(day ?? '')))].filter(Boolean).join(' ~ ')

/** Texts before and after approving a request, which say whether the leave reduces the wage. */
export function approvalOf(leave: LeaveRequest) {
  const type = `「${leave.type?.trim() || '请假'}」`
  return isRestLeaveType(leave.type)
    ? { message: `${type}通过后不扣本月工资，仅作登记。`, done: '已通过（休班不扣工资）' }
    : { message: `${type}通过后按天扣本月工资。`, done: '已通过（请假按天扣月薪）' }
}
