import { yuanText } from '@/core/format/money'
import { formatQuantity, quantitiesText } from '@/core/format/quantity'
import type { AmountYuan } from '@/core/model/independent'
import type { SalaryReportRow } from '@/core/model/pay/wages'

/** A person's output in a month, one quantity for each unit; a dash if there is none. */
export function outputText({ total_quantity, quantities }: SalaryReportRow): string {
  if (!total_quantity) return '—'
  return quantities?.length ? quantitiesText(quantities) : formatQuantity(total_quantity)
}

/** What was earned until today, if the month's total includes salary for days to come; otherwise empty. */
export const earnedSoFarText = (whole?: AmountYuan, byToday: AmountYuan = whole ?? 0) =>
  Number(byToday) < Number(whole) ? `到今天已挣 ${yuanText(byToday)}` : ''
