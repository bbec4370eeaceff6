import { formatQuantity, quantitiesText } from '@/core/format/quantity'
import type { SalaryReportRow } from '@/core/model/pay/wages'

/** What somebody made in a month, one figure a unit; a dash for who is paid without. */
export function outputText({ total_quantity, quantities }: SalaryReportRow): string {
  if (!total_quantity) return '—'
  return quantities?.length ? quantitiesText(quantities) : formatQuantity(total_quantity)
}
