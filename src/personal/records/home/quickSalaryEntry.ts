import { centsToYuan, formatAmount2 } from '@/core/format/money'
import type { NewWorkRecord } from '@/core/model/independent'
import { faultIn, type ValidationErrors } from '@/ui/forms/faults'
import { readDecimal, readFen, readWhole } from '@/core/format/typedNumber'

/** Whether wages are typed as an amount or calculated from a rate. */
export type InputMode = 'direct' | 'rate'

export const blankQuickSalary = () => ({
  dailyAmount: '',
  /** Only a note: it doesn't halve the typed amount. */
  halfDay: false,
  daySettled: false,
  dailyRateInput: '',
  dayRatioInput: '',
  workHours: '',
  quickRate: '',
  quickDirectAmount: '',
  workContent: '',
  monthlySalary: '',
  daysDue: '',
  leaveDays: '0',
})
export type QuickSalaryEntry = ReturnType<typeof blankQuickSalary>

/** The fields to be sent, or the validation errors. */
interface Priced {
  wrong?: ValidationErrors<QuickSalaryEntry>
  fields?: NewWorkRecord
}

const RATIO_TEXT = '比例最多两位小数，范围 0.01~1.00'

/** The worked share of a day in hundredths, or the text of a validation error. */
function readDayRatio(text: string): number | string {
  if (!text.trim()) return '请输入出勤比例（0.01~1.00）'
  const ratio = readDecimal(text) ?? 0
  if (ratio > 1) return '超过一天请另记一笔加班，比例范围 0.01~1.00'
  const hundredths = Math.round(ratio * 100)
  return hundredths >= 1 && Math.abs(ratio * 100 - hundredths) <= 1e-9 ? hundredths : RATIO_TEXT
}

/**
 * The fields to send for a daily wage, or its validation errors. The wage is the typed amount, also for half a
 * day, or the share of a day times the daily rate; without a typed rate, the worker's own applies.
 */
export function priceDay(entry: QuickSalaryEntry, mode: InputMode): Priced {
  if (mode === 'direct') {
    const amount_cents = readFen(entry.dailyAmount)
    if (!amount_cents) return { wrong: { dailyAmount: '请输入本日应得工资' } }
    const day = entry.halfDay ? { day_fraction_tenths: 5, day_work_ratio: 0.5 } : { day_fraction_tenths: 10 }
    return { fields: { input_mode: mode, amount_cents, ...day } }
  }
  const hundredths = readDayRatio(entry.dayRatioInput)
  if (typeof hundredths === 'string') return { wrong: { dayRatioInput: hundredths } }
  const fields = { input_mode: mode, day_work_ratio: hundredths / 100 }
  if (!entry.dailyRateInput.trim()) return { fields }
  const rate_cents = readFen(entry.dailyRateInput)
  if (!rate_cents) return { wrong: { dailyRateInput: '天工资格式不正确' } }
  return { fields: { ...fields, rate_cents, amount_cents: Math.round((rate_cents * hundredths) / 100) } }
}

/**
 * The fields to send for an hourly wage, or its validation errors. The wage is the typed amount, or hours times
 * rate; without a typed rate, the worker's own applies.
 */
export function priceHours(entry: QuickSalaryEntry, mode: InputMode): Priced {
  const work_hours = readDecimal(entry.workHours)
  if (!work_hours) return { wrong: { workHours: '请输入工作时长' } }
  const fields = { input_mode: mode, work_hours }
  if (mode === 'direct') {
    const amount_cents = readFen(entry.quickDirectAmount)
    return amount_cents
      ? { fields: { ...fields, amount_cents } }
      : { wrong: { quickDirectAmount: '请输入本次工资' } }
  }
  // An empty rate or 0 stands for the worker's own rate. Any other invalid text is an error.
  if (!entry.quickRate.trim() || readDecimal(entry.quickRate) === 0) return { fields }
  const rate_cents = readFen(entry.quickRate)
  return rate_cents ? { fields: { ...fields, rate_cents } } : { wrong: { quickRate: '时薪格式不正确' } }
}

/** The fields to send for a monthly wage, or its validation errors. The service deducts days of leave. */
export function priceMonth({ monthlySalary, daysDue, leaveDays }: QuickSalaryEntry): Priced {
  const monthly_salary_cents = readFen(monthlySalary)
  if (!monthly_salary_cents) return { wrong: { monthlySalary: '请输入月薪' } }
  const attendance_days = readWhole(daysDue)
  if (!attendance_days) return { wrong: { daysDue: '请输入应出勤天数' } }
  // Unreadable leave days must not be paid as work.
  if (leaveDays.trim() && readDecimal(leaveDays) === undefined)
    return { wrong: { leaveDays: '请假天数格式不正确' } }
  return { fields: { monthly_salary_cents, attendance_days, leave_days: readWhole(leaveDays) } }
}

/** The amount for the typed share of a day, or what is still missing. */
export function dayRateLine(entry: QuickSalaryEntry): { text: string; isReady: boolean } {
  const { wrong, fields } = priceDay(entry, 'rate')
  if (!entry.dayRatioInput.trim()) return { text: '按比例录入需填写出勤比例（0.01~1.00）', isReady: false }
  if (!fields) return { text: faultIn(wrong)?.text ?? '', isReady: false }
  const fen = fields.amount_cents
  const text = fen ? `= ${formatAmount2(centsToYuan(fen))} 元` : '天工资留空，提交后按档案默认天工资折算'
  return { text, isReady: true }
}
