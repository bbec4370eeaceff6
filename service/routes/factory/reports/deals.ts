import type { Ask } from '../../../api'
import { between } from '../../../conditions'
import { dayAsked, fenOf, sum, text } from '../../../fields'
import { paged } from '../../../resource'
import { type Books, byId, ownRows, yuanOf } from '../base/shared'
import { debtsOf } from '../trade/debts'
import { showTrade } from '../base/trades'
import { type Side, SIDES } from '../trade/sides'
import { byDay, pagination, type Period, periodAsked } from './reporting'

const PAID: Record<string, string> = { cash_settled: 'paid', paid: 'paid', partial: 'partial' }

/** What was sold without a document that says so: it counts when the money comes in. */
function notedSales(books: Books, days: ReturnType<typeof between>) {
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

/** Sales or purchases of some days, without what was reversed and what came back. */
export function dealsOf(books: Books, side: Side, { start, end }: Period) {
  const { party, date } = SIDES[side]
  const days = between(start, end)
  const trades = ownRows(books, side, { status: 'active', [date]: days } as { status: string })
  const debts = debtsOf(books, side, trades)
  const documents = trades
    .map((trade, place) => ({ ...showTrade(trade), owes: debts[place]!.status }))
    .filter(({ quantity }) => quantity > 0)
    .map((row) => ({
      id: row.id,
      work_date: text(row[date]),
      product_name: row.product_name,
      party_name: text(row[party]),
      quantity: row.quantity,
      unit: row.unit,
      unit_price: row.unit_price,
      total_amount: row.total,
      settlement_label: text(row.settlement_label),
      payment_status: PAID[row.owes] ?? 'unpaid',
      remark: text(row.remark),
    }))
  return side === 'sale' ? [...documents, ...notedSales(books, days)] : documents
}
export type Deal = ReturnType<typeof dealsOf>[number]

const figuresOf = (deals: Deal[]) => ({
  order_count: deals.length,
  party_count: new Set(deals.map(({ party_name }) => party_name).filter(Boolean)).size,
  total_amount: yuanOf(sum(deals, ({ total_amount }) => fenOf(total_amount))),
})

export const dealsDaily = (side: Side) => (ask: Ask) => {
  const period = periodAsked(ask)
  const deals = dealsOf(ask, side, period)
  return {
    range: period,
    days: byDay(deals, ({ work_date }) => work_date, figuresOf),
    totals: figuresOf(deals),
  }
}

/** The documents of one day. */
export const dealsDetail = (side: Side) => (ask: Ask) => {
  const day = dayAsked(ask.query.date)
  const { list, total } = paged(dealsOf(ask, side, { start: day, end: day }).reverse(), ask.query, 50)
  return { records: list, ...pagination(ask, total) }
}
