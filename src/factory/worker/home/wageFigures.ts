import { centsToYuan, fenOfYuan } from '@/core/format/money'
import { formatQuantity, workedDaysText } from '@/core/format/quantity'
import type { OutputToday } from '@/core/model/work/production'
import type { SalaryPreview } from '@/core/model/pay/wages'
import { latePayText } from '../salary/payTexts'

/** 120件 · 35千克: pieces and kilograms add up to nothing. */
export function quantityText(made?: Omit<OutputToday, 'total_amount'>): string {
  if (!made) return '--'
  const { total_quantity, unit = '个', quantities } = made
  const parts = quantities?.length ? quantities : [{ quantity: total_quantity ?? 0, unit }]
  return parts.map((part) => `${formatQuantity(part.quantity)}${part.unit}`).join(' · ')
}

const numberOf = (...values: unknown[]) => Number(values.find((value) => value != null)) || 0

/** The month so far. Whoever is paid by time sees what a day's work comes to, others what a day has brought. */
export function monthFigures(preview?: SalaryPreview) {
  const { salary_type: salaryType } = preview ?? {}
  const amount = numberOf(preview?.month_amount, preview?.total_amount, preview?.estimated_amount)
  const days = Math.max(0, Math.trunc(numberOf(preview?.work_days, preview?.attendance_days)))
  const isByTime = ['daily', 'monthly', 'hourly'].includes(salaryType ?? '')
  // A bonus makes no day dearer, and a month's salary is for days that are still to come as well.
  const worked = isByTime ? numberOf(preview?.daily_income, amount) : amount
  const perDay = days > 0 ? centsToYuan(Math.round(fenOfYuan(worked) / days)) : numberOf(preview?.avg_daily)
  const average = salaryType === 'monthly' ? 0 : perDay
  return {
    amount: preview && amount,
    days,
    /** Of a salary nobody counts the days, unless its owner punches in. */
    daysText: salaryType === 'monthly' ? workedDaysText(days) : `${days} 天`,
    later: preview?.told_later && latePayText(preview.told_later),
    averageLabel: isByTime ? '单价' : '日均',
    average: average > 0 ? `¥${formatQuantity(average)}${isByTime ? '元/工' : '元'}` : '--',
  }
}
export type MonthFigures = ReturnType<typeof monthFigures>
