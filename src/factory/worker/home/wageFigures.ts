import { centsToYuan, fenOfYuan } from '@/core/format/money'
import { formatQuantity, workedDaysText } from '@/core/format/quantity'
import type { OutputToday } from '@/core/model/work/production'
import type { SalaryPreview } from '@/core/model/pay/wages'
import { latePayText } from '../salary/payTexts'

/**
 * Quantities by unit, such as "120件 · 35千克", because different units can't be added up; "--" while unknown.
 */
export function quantityText(output?: Omit<OutputToday, 'total_amount'>): string {
  if (!output) return '--'
  const { total_quantity, unit = '个', quantities } = output
  const parts = quantities?.length ? quantities : [{ quantity: total_quantity ?? 0, unit }]
  return parts.map((part) => `${formatQuantity(part.quantity)}${part.unit}`).join(' · ')
}

const numberOf = (...values: unknown[]) => Number(values.find((value) => value != null)) || 0

/**
 * Wages and days of the month so far, and the average earned per day, which is "--" for a monthly salary.
 * Without a preview, `amount` is undefined.
 */
export function monthFigures(preview?: SalaryPreview) {
  const { salary_type: salaryType } = preview ?? {}
  const amount = numberOf(preview?.month_amount, preview?.total_amount, preview?.estimated_amount)
  const days = Math.max(0, Math.trunc(numberOf(preview?.work_days, preview?.attendance_days)))
  const isByTime = ['daily', 'monthly', 'hourly'].includes(salaryType ?? '')
  // Bonuses don't count for the rate per day. A monthly salary has no such rate, because it also pays for
  // days to come.
  const worked = isByTime ? numberOf(preview?.daily_income, amount) : amount
  const perDay = days > 0 ? centsToYuan(Math.round(fenOfYuan(worked) / days)) : numberOf(preview?.avg_daily)
  const average = salaryType === 'monthly' ? 0 : perDay
  return {
    amount: preview && amount,
    days,
    /** Without punches, there is no number of days for a monthly salary. */
    daysText: salaryType === 'monthly' ? workedDaysText(days) : `${days} 天`,
    latePayNote: preview?.told_later && latePayText(preview.told_later),
    averageLabel: isByTime ? '单价' : '日均',
    average: average > 0 ? `¥${formatQuantity(average)}${isByTime ? '元/工' : '元'}` : '--',
  }
}
export type MonthFigures = ReturnType<typeof monthFigures>
