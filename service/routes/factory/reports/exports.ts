/*
 * Turns a month's report into a plain table. `exportReport` picks a builder from `TABLES` by the
 * requested type, checks the user's right to that topic, and copies the columns that the builder
 * names in `headers`. The builders take their figures from the functions behind the other reports,
 * so a change there changes the export as well.
 */
import { mayReadReport, type ReportTopic } from '../../../../src/core/model/reports/readers'
import type { ApiRequest } from '../../../api'
import { today } from '../../../clock'
import { requestedMonth } from '../../../fields'
import { refuse } from '../../../refusal'
import { ownRows, yuanOf } from '../base/shared'
import { peopleWithVisibleWages } from '../base/managedPeople'
import { outputView } from '../work/output'
import { dealsOf } from './deals'
import { cashFlow } from './finance'
import { checksOf } from './inspections'
import { outputBetween } from './production'
import { profitOfMonth } from './profit'
import { monthSpan, percentOf } from './reporting'
import { stockOn } from './stock'
import { wagesByPerson } from './wages'

interface Table {
  /** Field names of the columns, separated by spaces. */
  headers: string
  /**
   * Rows may carry more fields than `headers` names; the others are dropped. A header must match a
   * field name exactly, or its column is filled with null.
   */
  rows: object[]
}

function production(request: ApiRequest, month: string): Table {
  // Output without a known group gets no name here and ends up as null in the table.
  const groups = new Map(ownRows(request, 'group').map(({ id, name }) => [id, name]))
  const rows = outputBetween(request, monthSpan(month))
    .sort((one, other) => one.work_date.localeCompare(other.work_date))
    .map(outputView(request))
    .map((row) => ({ ...row, worker_name: row.user_name, group_name: groups.get(Number(row.group_id)) }))
  return { headers: 'work_date product_name worker_name group_name quantity unit unit_price amount', rows }
}

function salary(request: ApiRequest, month: string): Table {
  // People whose wages the user may not see are left out altogether, so the rows may cover just
  // part of the staff.
  const wages = peopleWithVisibleWages(request)
  return {
    headers: 'name group_name work_days total_salary borrow_deduct actual_salary status salary_month',
    rows: wagesByPerson(request, month).filter(({ id }) => wages.has(id)),
  }
}

/**
 * The column names depend on the side, so the common fields `work_date` and `party_name` are
 * copied to names such as `sale_date` and `customer_name`.
 */
const deals = (side: 'sale' | 'purchase', party: string) => (request: ApiRequest, month: string) => ({
  headers: `${side}_date ${party} product_name quantity unit unit_price total_amount payment_status`,
  rows: dealsOf(request, side, monthSpan(month))
    .sort((one, other) => one.work_date.localeCompare(other.work_date))
    .map((deal) => ({ ...deal, [`${side}_date`]: deal.work_date, [party]: deal.party_name })),
})

/** Costs are negative, so that the rows add up to the profit. */
function profit(request: ApiRequest, month: string): Table {
  // Revenue of 1000 with costs of 400, 300 and 100 gives rows of 1000, -400, -300 and -100, which
  // add up to 200.
  const { revenue, material, labour, other } = profitOfMonth(request, month)
  const row = (item: string, fen: number) => ({ item, amount: yuanOf(fen) })
  const costs = [row('物料采购额', -material), row('人工成本', -labour), row('其他费用', -other)]
  return { headers: 'item amount', rows: [row('营收', revenue), ...costs] }
}

/** Expenses are negative, so that the rows add up to the net cash flow. */
const finance = (request: ApiRequest, month: string): Table => ({
  headers: 'transaction_date type category amount description',
  rows: cashFlow(request, monthSpan(month))
    .reverse()
    .map(({ fen, day, title, category }) => ({
      transaction_date: day,
      type: fen > 0 ? 'income' : 'expense',
      category,
      amount: yuanOf(fen),
      description: title,
    })),
})

/** Stock at the end of the month; for the current month, the stock now. */
function inventory(request: ApiRequest, month: string): Table {
  // Sorting the two days as text puts the earlier one first. On 8 March 2027, March gives
  // 2027-03-08 and February gives 2027-02-28.
  const day = [monthSpan(month).end, today()].sort()[0]!
  return {
    headers: 'item_type item quantity unit unit_price amount',
    rows: stockOn(request, day)
      .filter(({ qty }) => qty)
      .map(({ type, name, qty, unit, price, fen }) => ({
        item_type: type,
        item: name,
        quantity: qty,
        unit,
        unit_price: price,
        amount: yuanOf(fen),
      })),
  }
}

/**
 * The time is cut to the minute, as in `2027-03-08 08:00`, and `outgoing` checks are exported as
 * `final`. Both come after the spread, so that they replace the original values.
 */
const quality = (request: ApiRequest, month: string): Table => ({
  headers: 'created_at batch_no product_name check_type total_qty pass_qty defect_qty pass_rate result',
  rows: checksOf(request, month).map((check) => ({
    ...check,
    created_at: check.created_at.slice(0, 16),
    check_type: check.check_type === 'outgoing' ? 'final' : check.check_type,
    pass_rate: percentOf(Number(check.pass_qty), check.total_qty),
  })),
})

/**
 * The `Record` type makes the compiler ask for a builder when a topic is added.
 */
const TABLES: Record<ReportTopic, (request: ApiRequest, month: string) => Table> = {
  production,
  salary,
  sales: deals('sale', 'customer_name'),
  purchases: deals('purchase', 'supplier_name'),
  profit,
  finance,
  inventory,
  quality,
}

/** One report of a month as a table: the field names of its columns, and rows of plain values. */
export function exportReport(request: ApiRequest) {
  // Searching the table's own keys means that an inherited name such as `constructor` is not taken
  // for a topic.
  const topic = (Object.keys(TABLES) as ReportTopic[]).find((each) => each === request.query.type)
  if (!topic) return refuse('没有这种报表', 404)
  // This must come before the builder runs, because the builders don't check the right to the
  // topic themselves.
  if (!mayReadReport(topic, (right) => request.may(right))) refuse('没有权限查看这份报表', 403)
  const { headers, rows } = TABLES[topic](request, requestedMonth(request.query))
  const columns = headers.split(' ')
  // Each row gets exactly these columns in this order. A missing value becomes null, while 0 and
  // empty text are kept.
  return {
    headers: columns,
    rows: rows.map((row) =>
      Object.fromEntries(columns.map((key) => [key, (row as Record<string, unknown>)[key] ?? null])),
    ),
  }
}
