import type { Ask } from '../../../api'
import { addDays, lastDayOf } from '../../../clock'
import type { Row } from '../../../database'
import { fenOf, flag, number, text, tidy } from '../../../fields'
import { refuse } from '../../../refusal'
import { type Books, own, timesPrice, yuanOf } from '../base/shared'

declare module '../../../database' {
  interface Kinds {
    sale: Trade
    purchase: Trade
    receipt: Paid
    payment: Paid
    sale_return: Returned
    customer: Party
    supplier: Party
  }
}

export type Terms = {
  payment_mode: string
  payment_days: number
  month_end_settlement: number
}
/** A purchase or a sale of one thing. */
export type Trade = Terms & {
  product_name: string
  material_id: number | null
  quantity: number
  returned_quantity: number
  /** What came back was worth so much. */
  refunded?: number
  unit: string
  unit_price: number
  total: number
  /** "active", or "reversed" since. */
  status: string
  due_date: string
  /** When nothing was left to pay of it. Without it something may be: what is open is looked for only there. */
  settled_at?: string | null
  customer?: string | null
  customer_id?: number | null
  purchase_date?: string | null
  remark?: string | null
  sale_date?: string | null
  settlement_label?: string | null
  warehouse_id?: number | null
  supplier?: string | null
  supplier_id?: number | null
}
/** Money that came in for a sale, or went out for a purchase. */
type Paid = {
  trade_id: number
  /** Who paid, or was paid. */
  party?: string
  amount: number
  idempotency_key?: string
  payment_date?: string | null
  receipt_date?: string | null
}
type Returned = {
  trade_id: number
  product_name?: string
  quantity: number
  refund_amount: number
  /** The part that was paid already and went back in cash; the rest is owed no more. */
  paid_back: number
  return_date: string
  reason: string
  /** "active", or "reversed" with its sale. */
  status: string
}
type Party = {
  name: string
}

/** What purchases and sales have in common, told by their differences. */
export const SIDES = {
  sale: {
    party: 'customer',
    date: 'sale_date',
    paid: 'receipt',
    right: 'sales',
    owed: 'received_amount',
    debt: 'receivable',
  },
  purchase: {
    party: 'supplier',
    date: 'purchase_date',
    paid: 'payment',
    right: 'purchase',
    owed: 'paid_amount',
    debt: 'payable',
  },
} as const
export type Side = keyof typeof SIDES

export const ownTrade = (ask: Books, side: Side, id: unknown) => own(ask, side, id) as Row<Trade>

export function termsAsked({ body }: Ask): Terms {
  const credit = text(body.payment_mode) === 'credit'
  const monthEnd = credit && flag(body.month_end_settlement)
  const days = credit && !monthEnd ? Math.trunc(number(body.payment_days)) : 0
  if (credit && !monthEnd && !(days >= 1 && days <= 3650)) refuse('请填写有效账期天数')
  return {
    payment_mode: credit ? 'credit' : 'cash',
    payment_days: days,
    month_end_settlement: Number(monthEnd),
  }
}

export const dueDate = (terms: Terms, day: string) =>
  terms.month_end_settlement ? lastDayOf(day.slice(0, 7)) : addDays(day, terms.payment_days)

export const settlementLabel = (terms: Terms) =>
  terms.payment_mode === 'cash'
    ? '现款'
    : terms.month_end_settlement
      ? '月底结'
      : `账期${terms.payment_days}天`

/** What so much of it was sold or bought for. What a return refunds is the difference of two of these, so that they add up. */
export const valueOf = ({ unit_price }: Trade, quantity: number) => timesPrice(quantity, unit_price)

/** As it stands now: without what came back of it. */
export function showTrade(trade: Row<Trade>): Row<Trade> {
  const { quantity, returned_quantity, refunded, total } = trade
  return {
    ...trade,
    quantity: tidy(quantity - returned_quantity),
    total: yuanOf(fenOf(total) - fenOf(refunded)),
    settlement_label: settlementLabel(trade),
  }
}
