/*
 * Calculates a factory's annual report in separate parts and turns the same figures into the
 * sheets of a workbook. `annualReport` checks the right, selects the requested parts and has them
 * computed, and `annualExport` builds its tables from that result. The money, wages, attendance
 * and staff parts share one set of monthly wages, while stock and trade read their own records.
 * Money is mostly added up in fen and converted to yuan for the result. Monthly lists stop at the
 * current month and start at the first month with data.
 */
import type { AnnualDomains } from '../../../../src/core/model/reports/reports'
import type { ApiRequest } from '../../../api'
import { daysOfMonth, monthOf, monthsOfYear, now, today } from '../../../clock'
import { within } from '../../../conditions'
import { fenOf, sum, roundQuantity, without } from '../../../fields'
import { refuse } from '../../../refusal'
import { computeParts, requestedYear, yearSheet, yearWorkbook } from '../../../yearReport'
import { roundStock } from '../base/measures'
import { type Books, groupBy, ownRows, yuanOf } from '../base/shared'
import {
  factoryBook,
  labourMoney,
  wageCostsOf,
  PROFIT_DOCUMENTS_EXCEPT_WAGES,
  profitOf,
} from '../books/factoryBook'
import { hoursWorked, leaveDays } from '../pay/payForTime'
import { unitLabel } from '../pay/prices'
import { needFactoryWideRight, peopleWithVisibleWages } from '../base/managedPeople'
import { scrapAddedBy, scrapLines } from '../stock/scrap'
import type { Side } from '../trade/sides'
import { dealsOf } from './deals'
import { creditOf } from './finance'
import type { Period } from './reporting'
import { stockOn } from './stock'
import { wagesByPerson } from './wages'

/**
 * Limits the rankings of workers, suppliers and customers. The staff part isn't cut.
 */
const BEST_SHOWN = 10

/** The months of a year, up to the current one. */
const monthsOf = (year: string) => monthsOfYear(year).filter((month) => month <= monthOf(today()))

/** Removes the months before the first one with data. */
function withoutEmptyStart<Row extends { month: string }>(rows: Row[]) {
  // Zero, null and empty text count as no data, but a negative amount counts as data.
  const isRecorded = (row: Row) => Object.entries(row).some(([key, value]) => key !== 'month' && value)
  const first = rows.findIndex(isRecorded)
  // Only the start is cut, so an empty month between others stays visible: 0, 0, 5, 0 becomes 5,
  // 0. Without any data the list is empty.
  return first < 0 ? [] : rows.slice(first)
}

/**
 * The wages are added from `wages`, so the book is requested without wage documents. With both,
 * the wages would reduce the profit twice.
 */
function business(books: Books, year: string, wages: Labour): AnnualDomains['business'] {
  const book = [
    ...factoryBook(books, `${year}-01-01`, `${year}-12-31`, PROFIT_DOCUMENTS_EXCEPT_WAGES),
    ...wages.flatMap(({ month, labour }) => labourMoney(month, labour)),
  ]
  // The monthly rows follow the months in `wages`, not those found in the book, so a month without
  // entries still gets a row, calculated from an empty list.
  const byMonth = groupBy(book, ({ day }) => monthOf(day))
  const figures = (movements: typeof book) => {
    const { revenue, cost, profit } = profitOf(movements)
    return { income: yuanOf(revenue), cost: yuanOf(cost), profit: yuanOf(profit) }
  }
  return {
    ...figures(book),
    by_month: withoutEmptyStart(wages.map(({ month }) => ({ month, ...figures(byMonth.get(month) ?? []) }))),
  }
}

/** Everyone's wages by month, from which several parts of the report are calculated. */
const labourIn = (books: Books, months: string[]) =>
  months.map((month) => {
    // The same wage costs go into `wagesByPerson`, so the figures by person and those by pay type
    // have a common basis.
    const labour = wageCostsOf(books, month)
    return { month, labour, people: wagesByPerson(books, month, labour) }
  })
type Labour = ReturnType<typeof labourIn>

/** Wages by pay type, with other income and deductions as separate entries. */
function byMode(wages: Labour): AnnualDomains['salary']['by_mode'] {
  // These four pay types are listed even if they are zero. The entries in `otherFen` appear only
  // if they aren't.
  const fen = { piece: 0, hourly: 0, daily: 0, monthly: 0 }
  const otherFen = { other_income: 0, deducted: 0, unknown: 0 }
  for (const { pay, ahead, fen: whole } of wages.flatMap(({ labour }) => labour)) {
    const { daily, hourly, monthly } = pay.base_by_terms ?? {}
    const other = fenOf(pay.other_income)
    const deducted = fenOf(pay.attendance_fine) + fenOf(pay.overpaid_deduct)
    fen.piece += fenOf(pay.piece_amount)
    fen.daily += fenOf(daily)
    fen.hourly += fenOf(hourly)
    // `ahead` is taken off the monthly pay here and again in `known` below. Both must treat it
    // alike, or the difference would end up in `unknown`.
    fen.monthly += fenOf(monthly) - ahead
    otherFen.other_income += other
    otherFen.deducted -= deducted
    // Whatever the known components don't explain goes into `unknown`, so that all entries add up
    // to the whole wage. With piece wages of 3000, other income of 200, deductions of 100 and a
    // whole of 3150, `known` is 3100 and `unknown` gets 50.
    const known = fenOf(pay.piece_amount) + sum([daily, hourly, monthly], fenOf) - ahead + other - deducted
    otherFen.unknown += whole - known
  }
  const entries = [...Object.entries(fen), ...Object.entries(otherFen).filter(([, amount]) => amount)]
  return Object.fromEntries(entries.map(([mode, amount]) => [mode, yuanOf(amount)]))
}

/** Earned and paid wages of the year by person, highest first. Only people whose wages the user may see. */
function incomeByPerson(request: ApiRequest, wages: Labour) {
  const visiblePeople = peopleWithVisibleWages(request)
  const people = groupBy(
    wages.flatMap((month) => month.people).filter(({ id }) => visiblePeople.has(id)),
    ({ id }) => id,
  )
  return [...people]
    .map(([user_id, rows]) => {
      // The order of the names must match the order of the keys, because the cast hides a mix-up
      // from the type check.
      const [earned, net, ahead] = (['fen', 'netFen', 'ahead'] as const).map((figure) =>
        sum(rows, (row) => row[figure]),
      ) as [number, number, number]
      // Only months with the status `paid` count as settled. With a net of 5000 in total, of which
      // 3000 is paid, and 500 in `ahead`, 1500 remains unpaid. The result is never below zero.
      const settled = sum(rows, ({ status, netFen }) => (status === 'paid' ? netFen : 0))
      return {
        user_id,
        name: rows.at(-1)!.name,
        earned: yuanOf(earned),
        settled: yuanOf(settled),
        unpaid: yuanOf(Math.max(0, net - settled - ahead)),
        advances: yuanOf(sum(rows, ({ borrow_deduct }) => fenOf(borrow_deduct))),
        work_days: sum(rows, ({ work_days }) => work_days),
      }
    })
    .sort((one, other) => other.earned - one.earned)
}

/**
 * The totals include everyone, but the ranking contains only people whose wages the user may see,
 * so its amounts needn't add up to the total.
 */
function salary(request: ApiRequest, wages: Labour): AnnualDomains['salary'] {
  const total = (some: Labour) => yuanOf(sum(some, ({ people }) => sum(people, ({ fen }) => fen)))
  return {
    total: total(wages),
    by_mode: byMode(wages),
    by_month: withoutEmptyStart(wages.map((month) => ({ month: month.month, total: total([month]) }))),
    top_workers: incomeByPerson(request, wages)
      .slice(0, BEST_SHOWN)
      .map(({ user_id, name, earned }) => ({ user_id, name, amount: earned })),
  }
}

function attendance(books: Books, year: string, wages: Labour): AnnualDomains['attendance'] {
  // Records without a punch-in don't count towards the hours. The work days come from the wage
  // calculation instead.
  const present = ownRows(books, 'attendance', { punch_date: within(year) }).filter(
    ({ punch_in }) => punch_in,
  )
  const punches = groupBy(present, ({ punch_date }) => monthOf(punch_date))
  // `leaveDays` is given one person's requests at a time. They aren't limited to the year here,
  // because the list of days passed with them sets the period.
  const leaves = [...groupBy(ownRows(books, 'leave_request'), ({ user_id }) => user_id).values()]
  const by_month = wages.map(({ month, labour }) => {
    // Leave that lies after today doesn't count yet, even if it falls in the current month.
    const days = daysOfMonth(month).filter((day) => day <= today())
    return {
      month,
      work_days: sum(labour, ({ pay }) => pay.work_days),
      total_hours: hoursWorked(punches.get(month) ?? []),
      leave_days: sum(leaves, (ofPerson) => leaveDays(ofPerson, days)),
    }
  })
  // Adds up the monthly figures instead of calculating the year anew, so the total agrees with the
  // rows.
  const total = (figure: 'work_days' | 'total_hours' | 'leave_days') =>
    roundQuantity(sum(by_month, (month) => month[figure]))
  return {
    work_days: total('work_days'),
    total_hours: total('total_hours'),
    leave_days: total('leave_days'),
    by_month: withoutEmptyStart(by_month),
  }
}

/**
 * A transfer only moves stock between warehouses. Counting it would inflate both the inbound and
 * the outbound quantity.
 */
const TRANSFERS = ['transfer_in', 'transfer_out']

/** Movements and closing stock of a year, in the most frequent unit and then in each unit. */
function inventory(request: ApiRequest, year: string, months: string[]): AnnualDomains['inventory'] {
  // Takes the earlier of the two dates, which works because ISO dates sort as text. A past year
  // uses its last day, the current year uses today.
  const stock = stockOn(request, [`${year}-12-31`, today()].sort()[0]!)
  const units = new Map(stock.map(({ id, unit }) => [id, unit]))
  // An item that isn't in the stock list falls back to the unit recorded with its movement.
  const unitOf = (move: { material_id: number; item_unit?: unknown }) =>
    units.get(move.material_id) ?? unitLabel(String(move.item_unit ?? ''))
  const moves = groupBy(
    ownRows(request, 'inventory_log', { created_at: within(year) }).filter(
      ({ change_type }) => !TRANSFERS.includes(change_type),
    ),
    unitOf,
  )
  const scrap = groupBy(scrapLines(request, within(year)), unitOf)
  const inUnit = (unit: string, until: string, from = '') => {
    // A month such as `2024-03` sorts before every timestamp within it, so it can serve as the
    // lower bound. The upper bound compares months, so that the whole last month is included.
    const isInPeriod = ({ created_at }: { created_at: string }) =>
      from <= created_at && monthOf(created_at) <= until
    const moved = moves.get(unit) ?? []
    const ofTime = moved.filter(isInPeriod)
    const since = moved.filter(({ created_at }) => monthOf(created_at) > until)
    const currentStock = sum(stock, (item) => (item.unit === unit ? item.qty : 0))
    // Calculates backwards from the stock at the end: with 100 in stock and later movements of +30
    // and -10, the period closed with 80.
    return {
      closing_stock: roundStock(currentStock - sum(since, ({ quantity }) => quantity)),
      inbound: roundStock(sum(ofTime, ({ quantity }) => Math.max(0, quantity))),
      outbound: roundStock(sum(ofTime, ({ quantity }) => Math.max(0, -quantity))),
      scrap: scrapAddedBy(request, (scrap.get(unit) ?? []).filter(isInPeriod)),
    }
  }
  // The most frequent unit is the one with the most movements, not the largest quantity.
  const [usual] = [...moves].sort(([, one], [, other]) => other.length - one.length)
  if (!usual) return { inbound: 0, outbound: 0, scrap: 0, by_month: [], by_unit: [] }
  const [unit] = usual
  const by_month = months.map((month) => ({ month, ...inUnit(unit, month, month) }))
  return {
    unit,
    ...inUnit(unit, `${year}-12`),
    by_month: withoutEmptyStart(by_month).map(({ month, ...figures }) => ({
      month,
      unit_name: unit,
      ...figures,
    })),
    by_unit: [...moves.keys()].map((name) => ({ name, ...inUnit(name, `${year}-12`) })),
  }
}

function trade(books: Books, period: Period): AnnualDomains['trade'] {
  const [bought, sold] = (['purchase', 'sale'] as Side[]).map((side) => dealsOf(books, side, period)) as [
    ReturnType<typeof dealsOf>,
    ReturnType<typeof dealsOf>,
  ]
  const total = (deals: typeof sold) => yuanOf(sum(deals, ({ total_amount }) => fenOf(total_amount)))
  // Groups by the name on the deal, so parties with the same name share a row, and deals without a
  // name are collected in one.
  const best = (deals: typeof sold) =>
    [...groupBy(deals, ({ party_name }) => party_name || '未记名')]
      .map(([name, ofParty]) => ({ name, amount: total(ofParty) }))
      .sort((one, other) => other.amount - one.amount)
      .slice(0, BEST_SHOWN)
  return {
    purchase_amount: total(bought),
    sales_amount: total(sold),
    /** The part of the year's sales that is overdue now. */
    overdue: creditOf(books, 'sale', period).overdue,
    top_suppliers: best(bought),
    top_customers: best(sold),
  }
}

/**
 * Functions that calculate the parts of the report. The wages are calculated once, for the first part that
 * needs them.
 */
function domainsOf(request: ApiRequest, year: string) {
  const months = monthsOf(year)
  let wages: Labour | undefined
  // Runs on the first call only, so a request for stock or trade alone doesn't calculate any
  // wages.
  const labour = () => (wages ??= labourIn(request, months))
  return {
    business: () => business(request, year, labour()),
    salary: () => salary(request, labour()),
    attendance: () => attendance(request, year, labour()),
    inventory: () => inventory(request, year, months),
    trade: () => trade(request, { start: `${year}-01-01`, end: `${year}-12-31` }),
    staff: () => incomeByPerson(request, labour()),
  } satisfies { [Name in keyof AnnualDomains]: () => AnnualDomains[Name] }
}

/** The requested parts of a factory's annual report. */
export function annualReport(request: ApiRequest) {
  needFactoryWideRight(request, 'factory.reports.view')
  const year = requestedYear(request.query)
  const { domain = 'all' } = request.query
  const all = domainsOf(request, year)
  const requestedParts = Object.entries(all).filter(([name]) => domain === 'all' || name === domain)
  if (!requestedParts.length) refuse('没有这个分区', 404)
  // The cast claims that all parts are present, although a single one may have been requested.
  // Code that uses the result must check for a part first, as the export does.
  const { parts, degraded } = computeParts(Object.fromEntries(requestedParts) as typeof all)
  return { year: Number(year), domains: parts, meta: { degraded, generated_at: now() } }
}

/** The content of the annual report's workbook, from which the client creates the file. */
export function annualExport(request: ApiRequest) {
  const { domains, meta } = annualReport(request)
  const year = requestedYear(request.query)
  const { business: money, salary: wages, attendance: days, inventory: stock, trade: deals, staff } = domains
  // The cells follow the order of the object's keys, so reordering the fields of a row in any part
  // shifts its columns under the wrong headings.
  const rows = (table: object[]) => table.map(Object.values)
  const total = (row: Record<string, unknown>, ...keys: string[]) => ['合计', ...keys.map((key) => row[key])]
  return yearWorkbook(year, {
    of: `工厂：${request.db.get('factory', request.factoryId)?.name ?? ''}`,
    degraded: meta.degraded,
    sheets: [
      'profit' in money &&
        yearSheet(
          '经营',
          ['月份', '收入(元)', '成本(元)', '利润(元)'],
          [...rows(money.by_month), total(money, 'income', 'cost', 'profit')],
        ),
      'total' in wages &&
        yearSheet('工资', ['月份', '工资(元)'], [...rows(wages.by_month), total(wages, 'total')]),
      'work_days' in days &&
        yearSheet(
          '考勤',
          ['月份', '出勤天数', '总工时(小时)', '请假天数'],
          [...rows(days.by_month), total(days, 'work_days', 'total_hours', 'leave_days')],
        ),
      'by_unit' in stock &&
        yearSheet('库存', ['单位', '期末库存', '入库', '出库', '报废'], rows(stock.by_unit)),
      'overdue' in deals &&
        yearSheet(
          '采销',
          ['项目', '金额(元)'],
          [
            ['采购额', deals.purchase_amount],
            ['销售额', deals.sales_amount],
            ['逾期金额', deals.overdue],
          ],
        ),
      'overdue' in deals && yearSheet('主要供应商', ['供应商', '金额(元)'], rows(deals.top_suppliers)),
      'overdue' in deals && yearSheet('主要客户', ['客户', '金额(元)'], rows(deals.top_customers)),
      Array.isArray(staff) &&
        yearSheet(
          '员工个人收入',
          ['员工', '累计收入(元)', '已结(元)', '未结(元)', '借支已付(元)', '出勤天数'],
          rows(staff.map((person) => without(person, 'user_id'))),
        ),
    ],
  })
}
