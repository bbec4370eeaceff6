import { isRestLeaveType, LEAVE_TYPES } from '@/core/model/people/attendance'

/** Kinds of entries in the attendance form, other than a plain day of work. */
export type AttendanceType = 'overtime' | 'penalty' | 'leave'

export const blankAttendance = () => ({
  /** Undefined for a plain day of attendance. */
  record_type: undefined as AttendanceType | undefined,
  record_amount: '',
  leave_type: '',
  note: '',
})
export type AttendanceEntry = ReturnType<typeof blankAttendance>

export const attendanceTypes: { value: AttendanceType; title: string; subtitle: string }[] = [
  { value: 'overtime', title: '加班', subtitle: '录入加班费（正数）' },
  { value: 'penalty', title: '罚款', subtitle: '录入罚款（正数，只做记录，不抵扣工资）' },
  { value: 'leave', title: '请假/休班', subtitle: '请假按天扣本月工资；休班不扣' },
]

export const leaveTypeOptions = LEAVE_TYPES.map(({ type }) => ({
  value: type,
  title: type,
  subtitle: isRestLeaveType(type) ? '休班类：不扣本月工资' : '请假类：按天扣本月工资',
}))

/** Explains whether this type of leave reduces the monthly salary. Without a type, asks to choose one. */
export function leaveSalaryTip(type: string): string {
  if (!type) return '请先选假种：事假/病假等请假会按天扣本月工资；休班/排休/调休不扣。'
  return isRestLeaveType(type)
    ? `已选「${type}」：休班不扣本月工资，只作登记区分。`
    : `已选「${type}」：请假会按天扣本月工资（月薪÷折算天数×请假天）。`
}

/** The confirmation before leave is saved. */
export const leaveQuestion = (type: string) =>
  isRestLeaveType(type)
    ? { title: '确认登记休班？', message: `「${type}」不扣本月工资，仅作登记。` }
    : {
        title: '确认登记请假？',
        message: `「${type}」会按天扣本月工资。病假、事假等请假都按天算，休班才不扣。`,
      }
