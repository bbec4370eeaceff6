import type { ApiRequest } from '../../../api'
import { between, oneOf, until } from '../../../conditions'
import type { Row } from '../../../database'
import { fenOf, sum } from '../../../fields'
import { type Books, groupBy, ownRows, yuanOf } from '../base/shared'
import { factoryBook } from '../books/factoryBook'
import type { Movement } from '../base/money'
import { peopleWithVisibleWages } from '../base/managedPeople'
import { openAmountsOf } from '../trade/accountPeriods'
import { debtsOf } from '../trade/debts'
import type { Trade } from '../base/trades'
import { type Side, SIDES } from '../trade/sides'
import { type Period, requestedPeriod } from './reporting'

/**
 * Returns a handler for the total of all open debts and the overdue part, including debts entered by hand.
 */
export const openDebtReport = (direction: 'receivable' | 'payable') => (request: ApiRequest) => {
  const { unpaid, overdue } = openAmountsOf(request, direction)
  return { totalAmount: yuanOf(unpaid), overdueAmount: yuanOf(overdue) }
}

const CATEGORIES: Record<Movement['document'], string> = {
  sale: '销售收款',
  sale_return: '销售退款',
  purchase: '采购付款',
  receipt: '回款',
  payment: '付供应商款',
  noted_payment: '账款',
  advance: '员工借支',
  wages: '工资',
  wages_paid: '发放工资',
  voucher: '费用',
}
/** Documents that move cash. Wages do so only when they are paid. */
const CASH_FROM = Object.keys(CATEGORIES).filter((document) => document !== 'wages') as Movement['document'][]

/**
 * Cash receipts and payments by document, newest first; payments have a negative `fen`. Wages that the user
 * may not see are added up per day.
 */
export function cashFlow(request: ApiRequest, { start, end }: Period) {
  const wages = peopleWithVisibleWages(request)
  const shown = (row: Movement) =>
    row.document === 'wages_paid' && !wages.has(row.id) ? { ...row, id: 0, title: '员工工资' } : row
  const moved = factoryBook(request, start, end, CASH_FROM)
    .filter(({ account }) => account === 'cash')
    .map(shown)
  return [...groupBy(moved, ({ document, id, day, title }) => `${document}-${id}-${day}-${title}`)]
    .map(([id, rows]) => {
      const { document, day, title } = rows[0]!
      return { id, fen: sum(rows, ({ fen }) => fen), day, title, category: CATEGORIES[document] }
    })
    .filter(({ fen }) => fen)
    .reverse()
}

/** Cash receipts and payments of a period with their totals. */
export function incomeExpense(request: ApiRequest) {
  const period = requestedPeriod(request)
  const flow = cashFlow(request, period)
  return {
    ...period,
    income: yuanOf(sum(flow, ({ fen }) => Math.max(0, fen))),
    expense: yuanOf(sum(flow, ({ fen }) => Math.max(0, -fen))),
    list: flow.map(({ id, fen, day, title, category }) => ({
      id,
      type: fen > 0 ? 'income' : 'expense',
      category_name: category,
      record_date: day,
      note: title,
      amount: yuanOf(Math.abs(fen)),
    })),
  }
}

/** Sales or purchases of a period by kind of payment, and the part on credit that is still unpaid. */
export function creditOf(books: Books, side: Side, { start, end }: Period) {
  const where = { status: 'active', [SIDES[side].date]: between(start, end) } as { status: string }
  const trades = ownRows(books, side, where)
  const ofTrades = { trade_id: oneOf(trades.map(({ id }) => id)), status: 'active', return_date: until(end) }
  const returns = groupBy(
    side === 'sale' ? ownRows(books, 'sale_return', ofTrades) : [],
    ({ trade_id }) => trade_id,
  )
  const worth = ({ id, total }: Row<Trade>) =>
    fenOf(total) - sum(returns.get(id) ?? [], ({ refund_amount }) => fenOf(refund_amount))
  const paidBy = groupBy(trades, ({ payment_mode }) => payment_mode)
  const debts = debtsOf(books, side, paidBy.get('credit') ?? [])
  const overdue = debts.filter(({ status }) => status === 'overdue')
  const unpaid = (rows: typeof debts) => yuanOf(sum(rows, ({ unpaid_amount }) => fenOf(unpaid_amount)))
  const received = sum(debts, ({ settled_amount }) => fenOf(settled_amount))
  return {
    cash: yuanOf(sum(paidBy.get('cash') ?? [], worth)),
    credit: yuanOf(sum(paidBy.get('credit') ?? [], worth)),
    credit_received: side === 'sale' ? yuanOf(received) : undefined,
    credit_unpaid: unpaid(debts),
    overdue: unpaid(overdue),
  }
}

/** Sales and purchases of a period by kind of payment, with unpaid amounts. */
export function tradeSummary(request: ApiRequest) {
  const period = requestedPeriod(request)
  return {
    ...period,
    purchase: creditOf(request, 'purchase', period),
    sale: creditOf(request, 'sale', period),
  }
}
