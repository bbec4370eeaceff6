/*
 * Brings the trades of a period into rows of one shape, and serves them per day with totals or
 * page by page for a single day. `dealsOf` gathers the rows for both handlers, so the two reports
 * rest on the same data. For sales it joins three sources one after another, so a caller that
 * needs the rows in order of date must sort them.
 */
import type { ApiRequest } from '../../../api'
import { between, oneOf } from '../../../conditions'
import { requestedDay, fenOf, plainText, sum } from '../../../fields'
import { paged } from '../../../resource'
import { type Books, byId, ownRows, yuanOf } from '../base/shared'
import { debtsOf } from '../trade/debts'
import { settlementLabel } from '../base/trades'
import { type Side, SIDES } from '../trade/sides'
import { byDay, pagination, type Period, requestedPeriod } from './reporting'

/**
 * A debt status that is not listed here, such as `overdue`, is shown as `unpaid`.
 */
const PAID: Record<string, string> = { cash_settled: 'paid', paid: 'paid', partial: 'partial' }

/** Payments for receivables that were entered by hand. They count as sales when the money is received. */
function notedSales(books: Books, days: ReturnType<typeof between>) {
  // All debts entered by hand are loaded, whatever their date, because a payment in these days may
  // belong to an older one.
  const debts = byId(ownRows(books, 'noted_debt'))
  return ownRows(books, 'noted_payment', { type: 'receivable', paid_on: days }).map((row) => ({
    id: row.id,
    work_date: row.paid_on,
    product_name: debts.get(row.debt_id)?.description ?? row.title,
    party_name: debts.get(row.debt_id)?.counterparty ?? '',
    quantity: null,
    unit: null,
    unit_price: null,
    total_amount: row.amount,
    settlement_label: '账款',
    payment_status: 'paid',
    remark: '手工登记的账款',
  }))
}

/** Goods returned in these days, as negative sales. The sales may be older. */
function returns(books: Books, days: ReturnType<typeof between>) {
  const rows = ownRows(books, 'sale_return', { status: 'active', return_date: days })
  // Sales are fetched by id and not by date, since the goods may have been sold before the period.
  // Each return must have its sale, as the `!` below relies on it.
  const sales = byId(ownRows(books, 'sale', { id: oneOf(rows.map(({ trade_id }) => trade_id)) }))
  return rows.map((row) => {
    const { product_name, customer, unit, unit_price } = sales.get(row.trade_id)!
    return {
      id: row.id,
      work_date: row.return_date,
      product_name: `${product_name}（退货）`,
      party_name: plainText(customer),
      quantity: -row.quantity,
      unit,
      unit_price,
      total_amount: -row.refund_amount,
      settlement_label: '退货',
      payment_status: 'paid',
      remark: row.reason,
    }
  })
}

/**
 * Active sales or purchases of a period. Sales include returns as negative rows, and payments for receivables
 * entered by hand.
 */
export function dealsOf(books: Books, side: Side, { start, end }: Period) {
  const { party, date } = SIDES[side]
  const days = between(start, end)
  const trades = ownRows(books, side, { status: 'active', [date]: days } as { status: string })
  // `debtsOf` must give one debt per trade in the same order, because they are matched by index
  // below.
  const debts = debtsOf(books, side, trades)
  const documents = trades.map((row, index) => ({
    id: row.id,
    work_date: plainText(row[date]),
    product_name: row.product_name,
    party_name: plainText(row[party]),
    quantity: row.quantity,
    unit: row.unit,
    unit_price: row.unit_price,
    total_amount: row.total,
    settlement_label: settlementLabel(row),
    payment_status: PAID[debts[index]!.status] ?? 'unpaid',
    remark: plainText(row.remark),
  }))
  return side === 'sale' ? [...documents, ...returns(books, days), ...notedSales(books, days)] : documents
}
export type Deal = ReturnType<typeof dealsOf>[number]

function figuresOf(deals: Deal[]) {
  // Returns are not counted as orders but do lower the total: sales of 300 and 200 to one customer
  // and a return of 50 give 2 orders, 1 party and 450. Payments entered by hand have no quantity,
  // which counts as 0, so they are orders too.
  const documents = deals.filter(({ quantity }) => (quantity ?? 0) >= 0)
  return {
    order_count: documents.length,
    party_count: new Set(documents.map(({ party_name }) => party_name).filter(Boolean)).size,
    total_amount: yuanOf(sum(deals, ({ total_amount }) => fenOf(total_amount))),
  }
}

/** Returns a handler for sales or purchases per day, with totals. */
export const dealsDaily = (side: Side) => (request: ApiRequest) => {
  const period = requestedPeriod(request)
  const deals = dealsOf(request, side, period)
  // The totals are worked out from all rows and not from the days. A customer who buys on two days
  // counts once here, so the daily `party_count` values may add up to more.
  return {
    range: period,
    days: byDay(deals, ({ work_date }) => work_date, figuresOf),
    totals: figuresOf(deals),
  }
}

/** Returns a handler for the sales or purchases of one day. */
export const dealsDetail = (side: Side) => (request: ApiRequest) => {
  const day = requestedDay(request.query.date)
  // The same day as start and end works because `between` includes both ends.
  const { list, total } = paged(dealsOf(request, side, { start: day, end: day }).reverse(), request.query, 50)
  return { records: list, ...pagination(request, total) }
}
