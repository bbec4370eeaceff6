import type { ApiRequest } from '../../../api'
import { lastMonths, monthOf, monthsBetween, today } from '../../../clock'
import { requestedMonth, sum } from '../../../fields'
import { type Books, ownRows, yuanOf } from '../base/shared'
import { factoryBook, PROFIT_DOCUMENTS_EXCEPT_WAGES, profitBook, profitOf } from '../books/factoryBook'
import { membersOf } from '../base/members'
import { quantitiesOf } from '../base/output'
import { outputBetween, usualQuantity } from './production'
import { monthSpan, percentOf, requestedPeriod } from './reporting'
import { materialsUsed } from './stock'
import { extraIncomeWithoutStatement } from './wages'

const TREND_MONTHS = 6

/** Profit of a month and its parts, in fen. `material` is the cost of all purchases, whether used or not. */
export const profitOfMonth = (books: Books, month: string) => {
  const { start, end } = monthSpan(month)
  return profitOf(profitBook(books, start, end))
}

/** Number of people who were employed in the month. */
function staffOf(books: Books, month: string) {
  const { start, end } = monthSpan(month)
  const hasJoined = ({ joined_at, created_at }: { joined_at?: unknown; created_at: string }) =>
    String(joined_at ?? created_at).slice(0, 10) <= end
  const left = ownRows(books, 'exit').filter((exit) => hasJoined(exit) && String(exit.date) >= start)
  return new Set([
    ...membersOf(books)
      .filter(hasJoined)
      .map(({ id }) => id),
    ...left.map(({ user_id }) => user_id),
  ]).size
}

/** The key figures of a month. */
export function overview(request: ApiRequest) {
  const month = requestedMonth(request.query)
  const { revenue, material, labour, profit } = profitOfMonth(request, month)
  const made = outputBetween(request, monthSpan(month))
  const { quantity, unit } = usualQuantity(made)
  return {
    month,
    revenue: yuanOf(revenue),
    cost_purchase: yuanOf(material),
    cost_labor: yuanOf(labour),
    net_profit: yuanOf(profit),
    total_staff: staffOf(request, month),
    total_output: quantity,
    total_output_unit: unit,
    total_quantities: quantitiesOf(made).quantities,
  }
}

/** A month's profit up to one of its days, in fen. The wages are spread evenly over the month. */
function profitUntilDay(
  request: ApiRequest,
  { month, labour }: { month: string; labour: number },
  day: number,
) {
  const { start, end } = monthSpan(month)
  const days = Number(end.slice(8))
  const passed = Math.min(day, days)
  const until = `${month}-${String(passed).padStart(2, '0')}`
  const { profit } = profitOf(factoryBook(request, start, until, PROFIT_DOCUMENTS_EXCEPT_WAGES))
  return profit - Math.round((labour * passed) / days)
}

/**
 * Profit of the six months up to the requested one, and its change from the previous month in percent. The
 * current month is compared with the same days of the previous one.
 */
export function trend(request: ApiRequest) {
  const months = lastMonths(TREND_MONTHS, requestedMonth(request.query)).map((month) => ({
    month,
    ...profitOfMonth(request, month),
  }))
  const [last, { month, profit: now }] = months.slice(-2) as [(typeof months)[0], (typeof months)[0]]
  const isUnderWay = month === monthOf(today())
  const before = isUnderWay ? profitUntilDay(request, last, Number(today().slice(8))) : last.profit
  return {
    mom: { profit_pct: before ? percentOf(now - before, Math.abs(before)) : null },
    list: months.map(({ month, revenue, cost, profit }) => ({
      month,
      revenue: yuanOf(revenue),
      cost: yuanOf(cost),
      profit: yuanOf(profit),
    })),
  }
}

export function profitStatement(request: ApiRequest) {
  const { start, end } = requestedPeriod(request)
  const { revenue, material, labour, other, cost, profit } = profitOf(profitBook(request, start, end))
  const gross = revenue - material - labour
  const months = monthsBetween(start, end)
  return {
    period: months.length === 1 ? months[0] : `${start} 至 ${end}`,
    revenue: yuanOf(revenue),
    materialCost: yuanOf(material),
    /** For comparison only: the costs contain purchases, whenever they are used. */
    materialConsumeCost: yuanOf(sum(materialsUsed(request, { start, end }), ({ fen }) => fen)),
    laborCost: yuanOf(labour),
    laborFromOtherIncome: yuanOf(sum(months, (month) => extraIncomeWithoutStatement(request, month))),
    otherCost: yuanOf(other),
    totalCost: yuanOf(cost),
    grossProfit: yuanOf(gross),
    netProfit: yuanOf(profit),
    grossMargin: percentOf(gross, revenue),
    netMargin: percentOf(profit, revenue),
    materialCostLabel: '物料采购额',
    materialBasisNote: '物料按采购额计入成本；出库消耗仅作对照，勿与采购额混加。',
    checkPassed: true,
  }
}
