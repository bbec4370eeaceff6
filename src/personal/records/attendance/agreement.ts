import { centsToYuan, formatAmount2 } from '@/core/format/money'
import type { AttendanceAgreement } from '@/core/model/independent'
import { readFen, readWhole } from '@/core/format/typedNumber'

/** Fields of the form: the salary for a full month, and the number of days that make one. */
export const blankAgreement = () => ({ salary: '', days: '' })
type TypedAgreement = ReturnType<typeof blankAgreement>

/** Fills the form from a stored agreement. */
export const agreementFields = (agreed: AttendanceAgreement): TypedAgreement => ({
  salary: formatAmount2(centsToYuan(agreed.monthly_salary_cents)),
  days: String(agreed.full_attendance_days),
})

export const wrongInAgreement = ({ salary, days }: TypedAgreement) => ({
  salary: !readFen(salary) && '请输入约定月薪',
  days: !readWhole(days) && '请输入满勤天数',
})

/** The agreement to send for a month. */
export const agreementOf = (typed: TypedAgreement, month: string): AttendanceAgreement => ({
  salary_month: month,
  monthly_salary_cents: readFen(typed.salary) ?? 0,
  full_attendance_days: readWhole(typed.days),
})
