/*
 * Finds attendance fines in unsettled months that are higher than today's rules would set, and
 * offers to lower them. Each record is split into its fines by reason, and equal fines are grouped
 * into one correction. Its `replace` changes or removes the records and then updates the wages of
 * those months.
 */
import { formatMoney } from '../../../../src/core/format/money'
import { isWorkDay } from '../../../../src/core/model/people/attendance'
import type { ApiRequest } from '../../../api'
import { monthOf } from '../../../clock'
import { since } from '../../../conditions'
import type { Row } from '../../../database'
import { fenOf } from '../../../fields'
import { rulesOf } from '../base/attendanceRules'
import type { Attendance } from '../base/rows'
import { groupBy, ownRows, yuanOf } from '../base/shared'
import type { FormerPayCorrection } from './replaceable'
import { firstOpenMonth, isMonthSettled } from './payMonths'
import { updateWages } from './statements'

const FINES = { late: '迟到', early: '早退', absent: '缺勤', free: '非工作日缺勤' }
type Fine = keyof typeof FINES

/**
 * Fines of open months that exceed the current rules, and absences on days off. A correction never raises a
 * fine.
 */
export function formerFines(request: ApiRequest): FormerPayCorrection[] {
  const rules = rulesOf(request)
  const currentFines: Record<Fine, number> = {
    late: Number(rules.late_fine),
    early: Number(rules.early_fine),
    absent: Number(rules.absent_fine),
    free: 0,
  }
  /** The fines of one day, by reason. */
  const finesOf = (row: Row<Attendance>): [Fine, number][] =>
    row.status === 'absent'
      ? [[isWorkDay(rules.work_days, row.punch_date) ? 'absent' : 'free', row.fine_amount]]
      : [
          ['late', Number(row.late_fine) || 0],
          ['early', Number(row.early_fine) || 0],
        ]
  // A lower bound for reading; the filter below then drops the months that are settled for the
  // person concerned.
  const punch_date = since(`${firstOpenMonth(request)}-01`)
  const found = ownRows(request, 'attendance', { punch_date })
    .filter((row) => !isMonthSettled(request, row.user_id, monthOf(row.punch_date)))
    .flatMap((row) => finesOf(row).map(([fine, amount]) => ({ row, fine, amount })))
    .filter(({ fine, amount }) => amount > currentFines[fine] || fine === 'free')
  // The key joins the reason and the old amount, so each correction has a single `was` and `now`.
  // It is also how a later request finds the correction again.
  return [...groupBy(found, ({ fine, amount }) => `${fine} ${amount}`)].map(([key, faults]) => {
    const { fine, amount } = faults[0]!
    const days = faults.map(({ row }) => row.punch_date).sort()
    const what = `${faults.length} 次${FINES[fine]}`
    return {
      key,
      about: what,
      from: days[0]!,
      until: days.at(-1)!,
      what,
      was: `罚 ${formatMoney(amount)}`,
      now: fine === 'free' ? '不算缺勤' : `罚 ${formatMoney(currentFines[fine])}`,
      replace() {
        for (const { row } of faults) {
          // Swaps just this reason's share. A record with 20 for lateness and 15 for leaving early
          // has a fine of 35; if lateness now costs 10, 35 - 20 + 10 leaves 25.
          const fine_amount = yuanOf(fenOf(row.fine_amount) - fenOf(amount) + fenOf(currentFines[fine]))
          const part = fine === 'absent' ? {} : { [`${fine}_fine`]: currentFines[fine] }
          // An absence on a day off isn't an absence at all, so the record goes instead of staying
          // with a fine of 0.
          if (fine === 'free') request.db.remove('attendance', row.id)
          else request.db.change('attendance', row.id, { ...part, fine_amount })
          // Must follow the change of the record, so that the wages are worked out from the new
          // fine.
          updateWages(request, row.user_id, monthOf(row.punch_date))
        }
      },
    }
  })
}
