import { fenText } from '../../../../src/core/format/money'
import type { TradeDocumentSummary, TradeSources } from '../../../../src/core/model/reports/sources'
import type { DebtPayment, DebtStatistics, TradeDebt } from '../../../../src/core/model/trade/trade'
import type { Api, ApiRequest } from '../../../api'
import { now, today } from '../../../clock'
import { definedOnly, oneOf } from '../../../conditions'
import type { Row, AllFields } from '../../../database'
import { fenOf, requestedPastDay, plainText, sum, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { paged } from '../../../resource'
import { audit, type Books, groupBy, ownRow, ownPage, ownRows, yuanOf } from '../base/shared'
import type { Source } from '../base/money'
import { bookDocument, unbookDocument } from '../base/posting'
import { openManualFen } from './notedDebts'
import { type OwnNames, ownTrade, type Side, SIDES, valueOf } from './sides'
import { settlementLabel, type Trade } from '../base/trades'

function debtStatus(trade: Trade, settled: number, unpaid: number) {
  if (trade.status !== 'active') return 'cancelled'
  if (trade.payment_mode === 'cash') return 'cash_settled'
  if (!unpaid) return 'paid'
  if (trade.due_date < today()) return 'overdue'
  return settled ? 'partial' : 'unpaid'
}

/** One row for each of these sales or purchases, with its total, paid and unpaid amounts in yuan. */
export function debtsOf(books: Books, side: Side, trades: Row<Trade>[]) {
  const { party, paid } = SIDES[side]
  const payments = ownRows(books, paid, { trade_id: oneOf(trades.map(({ id }) => id)) })
  const received = groupBy(payments, ({ trade_id }) => trade_id)
  return trades.map((row) => {
    const total = fenOf(row.total) - fenOf(valueOf(row, row.returned_quantity))
    const isCash = row.payment_mode === 'cash'
    const paidFen = sum(received.get(row.id) ?? [], ({ amount }) => fenOf(amount))
    // Payments for returned goods were refunded.
    const settled = isCash ? total : Math.min(total, paidFen)
    const unpaid = row.status === 'active' ? Math.max(0, total - settled) : 0
    return {
      id: row.id,
      trade_id: row.id,
      product_name: row.product_name,
      due_date: row.due_date,
      party_id: row[`${party}_id`],
      party_name: row[party],
      status: debtStatus(row, settled, unpaid),
      settlement_label: settlementLabel(row),
      total_amount: yuanOf(total),
      settled_amount: yuanOf(settled),
      unpaid_amount: yuanOf(unpaid),
      created_at: row.created_at,
    }
  })
}

/** Formats a debt for the response, where some fields have other names for sales than for purchases. */
const debtView =
  (side: Side) =>
  ({
    party_name,
    settled_amount,
    ...debt
  }: ReturnType<typeof debtsOf>[number]): AllFields<Omit<TradeDebt, OwnNames | 'trade_no'>> => ({
    ...debt,
    [SIDES[side].name]: party_name,
    [SIDES[side].owed]: settled_amount,
  })

/** Condition for sales and purchases on credit. */
export const ON_CREDIT = { payment_mode: 'credit' } as const

/** Sales or purchases on credit that aren't fully paid. */
export const openDebts = (books: Books, side: Side) =>
  debtsOf(books, side, ownRows(books, side, { ...ON_CREDIT, settled_at: null })).filter(
    ({ unpaid_amount }) => unpaid_amount > 0,
  )

/** Sums of all active sales or purchases on credit, in fen. */
export function debtSums(books: Books, side: Side) {
  const standing = { factory_id: books.factoryId, ...ON_CREDIT, status: 'active' }
  const fen = (field: 'total' | 'refunded') => fenOf(books.db.sum(side, standing, field))
  const open = openDebts(books, side)
  return {
    total: fen('total') - fen('refunded'),
    unpaid: sum(open, ({ unpaid_amount }) => fenOf(unpaid_amount)),
    overdue: sum(open, ({ status, unpaid_amount }) => (status === 'overdue' ? fenOf(unpaid_amount) : 0)),
  }
}

/** The requested payment, converted from yuan to fen. Refuses more than `open`, the unpaid amount in fen. */
export function requestedPaymentFen({ body }: ApiRequest, open: number): number {
  const fen = fenOf(body.amount)
  if (!(fen > 0)) refuse('请填写有效金额')
  if (fen > open) refuse(open ? `金额超过未结的 ${fenText(open)}` : '这笔账款已经结清')
  return fen
}

/** The unpaid amount of a sale or purchase; 0 if it was paid immediately. */
export const unpaidFen = (books: Books, side: Side, trade: Row<Trade>) =>
  trade.payment_mode === 'credit' ? fenOf(debtsOf(books, side, [trade])[0]!.unpaid_amount) : 0

/** Stores whether a sale or purchase is fully paid. Call this after each change to its open amount. */
export function updateSettledAt(books: Books, side: Side, id: number) {
  const isOpen = unpaidFen(books, side, ownTrade(books, side, id)) > 0
  return books.db.change(side, id, { settled_at: isOpen ? null : now() })
}

/**
 * Deletes a mistaken receipt or payment, so that the debt is open again, but doesn't reverse its voucher.
 * Refuses if some of the money was paid back with a return.
 */
export function deletePayment(books: Books, side: Side, paymentId: number) {
  const { paid } = SIDES[side]
  const payment = ownRows(books, paid, { id: paymentId })[0]
  if (!payment) return
  const { trade_id } = payment
  const wasRefunded =
    side === 'sale' && ownRows(books, 'sale_return', { trade_id }).some(({ paid_back }) => paid_back > 0)
  if (wasRefunded) refuse('这笔收款已随退货退过钱，不能冲正')
  books.db.remove(paid, paymentId)
  updateSettledAt(books, side, trade_id)
}

/** The documents from which the debt of one sale or purchase results. */
function sourcesOf(books: Books, side: Side, trade: Row<Trade>): TradeSources {
  const { party, date, paid, debt: direction } = SIDES[side]
  const debt = debtsOf(books, side, [trade])[0]!
  const settled = fenOf(debt.settled_amount)
  const source = (
    source_type: string,
    row: { id: number },
    label: string,
    day: unknown,
    amount: unknown,
  ): Source => ({
    source_type,
    source_id: row.id,
    label,
    date: plainText(day),
    amount_cents: fenOf(amount),
    voucher_no: ownRows(books, 'voucher', { document_id: row.id })[0]?.voucher_no,
    route: `/factory/${side}s`,
  })
  const of = { trade_id: trade.id }
  const returns = side === 'sale' ? ownRows(books, 'sale_return', of) : []
  const document: TradeDocumentSummary = {
    id: trade.id,
    party_name: trade[party],
    total_amount_cents: fenOf(debt.total_amount),
    received_amount_cents: side === 'sale' ? settled : undefined,
    paid_amount_cents: side === 'purchase' ? settled : undefined,
    unpaid_amount_cents: fenOf(debt.unpaid_amount),
    status: debt.status,
  }
  return {
    [direction]: document,
    sources: [
      source(side, trade, trade.product_name, trade[date], trade.total),
      ...returns.map((row) => source('sale_return', row, '退货', row.return_date, -row.refund_amount)),
      ...ownRows(books, paid, of).map((row) =>
        source(
          paid,
          row,
          side === 'sale' ? '收款' : '付款',
          'receipt_date' in row ? row.receipt_date : row.payment_date,
          row.amount,
        ),
      ),
    ],
  }
}

/** Money refunded to a customer with returned goods, as negative payments. */
const refundsOf = (books: Books, { id, payment_mode }: Row<Trade>) =>
  payment_mode === ON_CREDIT.payment_mode
    ? ownRows(books, 'sale_return', { trade_id: id })
        .filter(({ paid_back }) => paid_back > 0)
        .map((row): DebtPayment => ({
          id: row.id,
          amount: -row.paid_back,
          receipt_date: row.return_date,
          receipt_method: '退货退款',
        }))
    : []

/** Endpoints for receivables or payables. `settle` is the last part of the address for entering a payment. */
export function addDebtRoutes(api: Api, side: Side, path: string, settle: string) {
  const { party, paid, owed } = SIDES[side]
  api.get(`${path}/statistics`, (request) => {
    const { total, unpaid, overdue } = debtSums(request, side)
    return {
      total_amount: yuanOf(total),
      [owed]: yuanOf(total - unpaid),
      unpaid_amount: yuanOf(unpaid),
      overdue_amount: yuanOf(overdue),
      noted_amount: yuanOf(openManualFen(request, SIDES[side].debt)),
    } satisfies AllFields<Omit<DebtStatistics, OwnNames>>
  })
  api.get(`${path}/overdue`, (request) =>
    paged(
      openDebts(request, side)
        .reverse()
        .filter(({ status }) => status === 'overdue')
        .map(debtView(side)),
      request.query,
    ),
  )
  api.get(path, (request) => {
    // Only open debts, earliest due date first, since paid trades would hide them.
    if (request.query.open)
      return paged(
        openDebts(request, side)
          .sort((one, other) => one.due_date.localeCompare(other.due_date))
          .map(debtView(side)),
        request.query,
      )
    const { id } = request.query
    const { list, total } = ownPage(request, side, definedOnly({ id: id ? Number(id) : undefined }), {
      newest: 'created_at',
    })
    return { list: debtsOf(request, side, list).map(debtView(side)), total }
  })
  api.get(`${path}/:id/${paid}s`, (request) => {
    const trade = ownTrade(request, side, request.id)
    return paged(
      [...ownRows(request, paid, { trade_id: trade.id }), ...refundsOf(request, trade)],
      request.query,
    )
  })
  api.get(`${path}/:id/sources`, (request) => {
    return sourcesOf(request, side, ownTrade(request, side, request.id))
  })
  api.delete(`${path}/:id/${paid}s/:paymentId`, (request) => {
    const trade = ownTrade(request, side, request.id)
    const label = paid === 'receipt' ? '收款' : '付款'
    const payment = ownRow(request, paid, request.params.paymentId, `这笔${label}已撤回`)
    if (payment.trade_id !== trade.id) refuse(`没有这笔${label}`, 404)
    deletePayment(request, side, payment.id)
    unbookDocument(request, payment.id)
    audit(request, '财务', `撤回${label}：${plainText(trade[party])} ${fenText(fenOf(payment.amount))}`)
    return { id: payment.id }
  })
  api.post(`${path}/:id/${settle}`, (request) => {
    const trade = ownTrade(request, side, request.id)
    if (trade.payment_mode !== ON_CREDIT.payment_mode) refuse('账款不存在', 404)
    const amount = yuanOf(requestedPaymentFen(request, unpaidFen(request, side, trade)))
    const day = requestedPastDay(request.body[`${paid}_date`])
    const method = text(request.body[`${paid}_method`]) || null
    const payment = request.db.insert(paid, {
      factory_id: request.factoryId,
      trade_id: trade.id,
      party: plainText(trade[party]),
      amount,
      remark: text(request.body.remark),
      ...(paid === 'receipt'
        ? { receipt_date: day, receipt_method: method }
        : { payment_date: day, payment_method: method }),
      idempotency_key: request.writeKey,
    })
    bookDocument(request, paid, payment)
    updateSettledAt(request, side, trade.id)
    return payment satisfies DebtPayment
  })
}
