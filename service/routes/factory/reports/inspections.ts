/*
 * Calculates a month's quality figures from inspected batches and recorded defects. One query
 * fetches the batches of six months; grouped by month, they supply both the figures of the
 * requested month and the trend. Defects are read separately, by their own date of creation.
 */
import type { ApiRequest } from '../../../api'
import { lastMonths } from '../../../clock'
import { between } from '../../../conditions'
import { requestedMonth, sum } from '../../../fields'
import { type Books, groupBy, ownRows } from '../base/shared'
import { monthSpan, percentOf } from './reporting'

const TREND_MONTHS = 6

/** Inspected batches of the months `from` to `until`, or only of `from`. Excludes those without a result. */
export function checksOf(books: Books, from: string, until = from) {
  // Creation times are text with the time after the day, so a bound of the last day alone would
  // cut that day off. ` 99` sorts after any hour: `2027-03-31 23:00` is still included.
  const created_at = between(monthSpan(from).start, `${monthSpan(until).end} 99`)
  return ownRows(books, 'quality_check', { created_at }).filter(({ result }) => result !== 'pending')
}
type Check = ReturnType<typeof checksOf>[number]

const checked = (checks: Check[]) => sum(checks, ({ total_qty }) => total_qty)
const defective = (checks: Check[]) => sum(checks, ({ defect_qty }) => Number(defect_qty))

/** The quality figures of the requested month, and the trend of six months up to it. Rates are in percent. */
export function qualityReport(request: ApiRequest) {
  const month = requestedMonth(request.query)
  const months = lastMonths(TREND_MONTHS, month)
  // The oldest month comes first: for 2027-03 the batches since 2026-10 are read.
  const byMonth = groupBy(checksOf(request, months[0]!, month), ({ created_at }) => created_at.slice(0, 7))
  // A month without batches has no group. The empty list gives a total of 0, for which the yield
  // rate is 100 and not the 0 of `percentOf`. With 200 checked and 3 defective it is 98.5.
  const checks = byMonth.get(month) ?? []
  const { start, end } = monthSpan(month)
  const defects = ownRows(request, 'quality_defect', { created_at: between(start, `${end} 99`) })
  const total = checked(checks)
  return {
    total_checked: total,
    defective_quantity: defective(checks),
    yield_rate: total ? percentOf(total - defective(checks), total) : 100,
    by_result: [...groupBy(checks, ({ result }) => result)].map(([result, rows]) => ({
      result,
      count: rows.length,
    })),
    top_defects: [...groupBy(defects, ({ defect_type }) => defect_type)]
      .map(([defect_name, rows]) => ({
        defect_name,
        count: rows.length,
        defect_qty: sum(rows, ({ qty }) => qty),
      }))
      .sort((one, other) => other.count - one.count || other.defect_qty - one.defect_qty),
    trend: months.map((each) => {
      // Keeps months without batches in the trend, with zeros.
      const rows = byMonth.get(each) ?? []
      return { month: each, total_qty: checked(rows), fail_qty: defective(rows) }
    }),
  }
}
