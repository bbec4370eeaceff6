import type { SalarySettings } from '@/core/model/independent'
import type { SalaryType } from '@/core/model/user'
import type { ValidationErrors } from '@/ui/forms/faults'
import { readDecimal, readTyped } from '@/core/format/typedNumber'

/** Fields of the form for a person's own pay. */
export interface SalaryForm {
  salary_type: SalaryType
  daily_salary: string
  monthly_salary: string
  hourly_rate: string
  full_attendance_enabled: boolean
  full_attendance_days: string
  full_attendance_bonus: string
}

interface TypeChoice {
  value: SalaryType
  label: string
  description: string
  /** The field for this type's amount; piece work has none. */
  amount?: {
    field: 'daily_salary' | 'monthly_salary' | 'hourly_rate'
    label: string
    placeholder: string
    missing: string
  }
}

/** Types of pay, each with the form field for its amount. */
export const SALARY_TYPES: TypeChoice[] = [
  { value: 'piece', label: '计件', description: '按产品单价 × 数量计算工资' },
  {
    value: 'daily',
    label: '日薪',
    description: '按天计算固定工资',
    amount: { field: 'daily_salary', label: '日薪(元)', placeholder: '如：300', missing: '请输入日薪金额' },
  },
  {
    value: 'monthly',
    label: '月薪',
    description: '按月计算固定工资',
    amount: {
      field: 'monthly_salary',
      label: '月薪(元)',
      placeholder: '如：8000',
      missing: '请输入月薪金额',
    },
  },
  {
    value: 'hourly',
    label: '小时工',
    description: '按小时计算工资',
    amount: { field: 'hourly_rate', label: '时薪(元)', placeholder: '如：25', missing: '请输入时薪金额' },
  },
]

/** The option for a type of pay; piece work if the type is unknown. */
export const choiceOf = (type?: string | null) =>
  SALARY_TYPES.find(({ value }) => value === type) ?? SALARY_TYPES[0]!
/** The label for a type of pay; 计件 if the type is unknown. */
export const salaryTypeLabel = (type?: string | null) => choiceOf(type).label

const text = (value: unknown) => (value == null ? '' : String(value))

/** Fills the form from stored settings. `type` is used if they contain no type of pay. */
export const formOf = (stored: Partial<SalarySettings>, type?: SalaryType | null): SalaryForm => ({
  salary_type: stored.salary_type || type || 'piece',
  daily_salary: text(stored.daily_salary),
  monthly_salary: text(stored.monthly_salary),
  hourly_rate: text(stored.hourly_rate),
  full_attendance_enabled: ['1', 'true'].includes(text(stored.full_attendance_enabled)),
  full_attendance_days: text(stored.full_attendance_days || 26),
  full_attendance_bonus: text(stored.full_attendance_bonus ?? 0),
})

const attendanceDays = ({ full_attendance_days }: SalaryForm) => Number.parseInt(full_attendance_days, 10)
const attendanceBonus = ({ full_attendance_bonus }: SalaryForm) => readTyped(full_attendance_bonus)

/** Independent workers have a full-attendance rule of their own; in a factory, the factory's rule applies. */
const hasOwnAttendance = ({ salary_type }: SalaryForm, hasFactory: boolean) =>
  salary_type === 'monthly' && !hasFactory

/** Validation errors of the form. The attendance rule only applies to monthly pay outside a factory. */
export function wrongInSalary(form: SalaryForm, hasFactory: boolean): ValidationErrors<SalaryForm> {
  const { amount } = choiceOf(form.salary_type)
  const days = attendanceDays(form)
  return {
    ...(amount && { [amount.field]: !readDecimal(form[amount.field]) && amount.missing }),
    ...(hasOwnAttendance(form, hasFactory) &&
      form.full_attendance_enabled && {
        full_attendance_days: !(days >= 1 && days <= 31) && '满勤天数须为1～31的正整数',
        full_attendance_bonus: !(attendanceBonus(form) >= 0) && '满勤奖须为≥0的数字，填0表示不奖',
      }),
  }
}

/** The settings to send: only the amount and rule that belong to the chosen type of pay. */
export function bodyOfSalary(form: SalaryForm, hasFactory: boolean): SalarySettings {
  const { salary_type, full_attendance_enabled } = form
  const { amount } = choiceOf(salary_type)
  const hasRule = hasOwnAttendance(form, hasFactory)
  const isPaidExtra = hasRule && full_attendance_enabled
  return {
    salary_type,
    ...(amount && { [amount.field]: readDecimal(form[amount.field]) }),
    full_attendance_enabled: hasRule ? (full_attendance_enabled ? 1 : 0) : undefined,
    full_attendance_days: isPaidExtra ? attendanceDays(form) : undefined,
    full_attendance_bonus: isPaidExtra ? attendanceBonus(form) : undefined,
  }
}
