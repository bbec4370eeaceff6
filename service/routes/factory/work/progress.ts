import type { ProgressBoard } from '../../../../src/core/model/work/progress'
import type { Api, ApiRequest } from '../../../api'
import { addDays, daysOfMonth, today } from '../../../clock'
import { between, oneOf, within } from '../../../conditions'
import { requestedMonth, sum, roundQuantity } from '../../../fields'
import { visiblePeople } from '../base/managedPeople'
import { groupBy, ownRows } from '../base/shared'
import { withoutTeamDuplicates, type OutputRecord, mostFrequentUnit } from '../base/output'

/** How many days before its month an order may have been created. */
const DAYS_AHEAD = 100

/**
 * Orders due in the month. Their quantities make up the month's target, because there is no setting for it.
 */
function ordersDue(request: ApiRequest, month: string) {
  const days = daysOfMonth(month)
  const orders = ownRows(request, 'dispatch_order', {
    created_at: between(addDays(days[0]!, -DAYS_AHEAD), `${days.at(-1)!} 99`),
    status: oneOf(['pending', 'accepted', 'in_progress', 'completed']),
  })
  const people = visiblePeople(request, 'production.report.view')
  return orders.filter(
    ({ deadline, created_at, assignee_id }) =>
      String(deadline || created_at).startsWith(month) && people.has(assignee_id ?? 0),
  )
}

const madeIn = (records: OutputRecord[]) => roundQuantity(sum(records, ({ quantity }) => quantity))

/** Quantities by product or worker, largest first, each with its percentage of the largest. */
function ranked(records: OutputRecord[], by: 'product_id' | 'user_id', name: 'product_name' | 'user_name') {
  const rows = [...groupBy(records, (record) => record[by]).values()]
    .map((own) => ({ name: own.at(-1)![name], qty: madeIn(own) }))
    .sort((one, other) => other.qty - one.qty)
  return rows.map((row) => ({ ...row, pct: Math.round((row.qty / rows[0]!.qty) * 100) }))
}

const percent = (part: number, whole: number) => (whole > 0 ? Math.round((part / whole) * 1000) / 10 : 0)

/** The month's output compared with the target and the time passed. Managers of some teams see only those. */
function board(request: ApiRequest): ProgressBoard {
  const month = requestedMonth(request.query)
  const people = visiblePeople(request, 'production.report.view').rows()
  const records = ownRows(request, 'output', { work_date: within(month), ...people })
  const goods = withoutTeamDuplicates(records)
  const days = daysOfMonth(month)
  const due = ordersDue(request, month)
  const unit = mostFrequentUnit([...records, ...due])
  const isCounted = (row: { unit: string }) => row.unit === unit
  const target = roundQuantity(sum(due.filter(isCounted), ({ target_quantity }) => target_quantity))
  const completed = madeIn(goods.filter(isCounted))

  const week = Array.from({ length: 7 }, (_, index) => addDays(today(), index - 6))
  const latest = groupBy(
    withoutTeamDuplicates(ownRows(request, 'output', { work_date: between(week[0]!, week[6]!), ...people })),
    ({ work_date }) => work_date,
  )
  return {
    unit: [...records, ...due].every(isCounted) ? undefined : unit,
    target,
    completed,
    rate: percent(completed, target),
    time_progress: percent(days.filter((day) => day <= today()).length, days.length),
    by_product: ranked(goods, 'product_id', 'product_name').slice(0, 12),
    by_worker: ranked(records.filter(isCounted), 'user_id', 'user_name').slice(0, 5),
    trend: week.map((day) => ({
      label: day.slice(5).replace(/^0?(\d+)-0?/, '$1/'),
      qty: madeIn((latest.get(day) ?? []).filter(isCounted)),
    })),
  }
}

/** Endpoint that compares the month's output with the quantities of the orders due in it. */
export function addProgressRoutes(api: Api) {
  api.get('/factory/progress/dashboard', board)
}
