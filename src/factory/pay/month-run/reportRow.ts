import { yuanText } from '@/core/format/money'
import { formatQuantity, quantitiesText } from '@/core/format/quantity'
import type { AmountYuan } from '@/core/model/independent'
import type { SalaryReportRow } from '@/core/model/pay/wages'

/** What somebody made in a month, one figure a unit; a dash for who is paid without. */
export function outputText({ total_quantity, quantities }: SalaryReportRow): string {
  if (!total_quantity) return '—'
  return quantities?.length ? quantitiesText(quantities) : formatQuantity(total_quantity)
}

/** Said beside what a month will come to, while some of its salaries are still to be earned. */
export const earnedText = (whole?: AmountYuan, byToday: AmountYuan = whole ?? 0) =>
  Number(byToday) < Number(whole) ? `到今天已挣 ${yuanText(byToday)}` : ''
