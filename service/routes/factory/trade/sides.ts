import type { TradeSources } from '../../../../src/core/model/reports/sources'
import type {
  DebtStatistics,
  NewDebtPayment,
  PartnerFields,
  SaleReturn,
  TradeDebt,
  TradePartner,
} from '../../../../src/core/model/trade/trade'
import type { Ask } from '../../../api'
import { addDays, lastDayOf } from '../../../clock'
import type { Fields, StoredForm } from '../../../database'
import { flag, number, text, wordAsked } from '../../../fields'
import { refuse } from '../../../refusal'
import { type Books, figure, own, timesPrice } from '../base/shared'
import type { Terms, Trade } from '../base/trades'

declare module '../../../database' {
  interface Kinds {
    receipt: StoredForm<Omit<NewDebtPayment, keyof Paid>, Money & Received>
    payment: StoredForm<Omit<NewDebtPayment, keyof Received>, Money & Paid>
    sale_return: StoredForm<Omit<SaleReturn, 'return_qty' | 'expected_snapshot'>, Returned>
    customer: Party
    supplier: Party
  }
}

/** Money that came in for a sale, or went out for a purchase. */
type Money = {
  trade_id: number
  /** Who paid, or was paid. */
  party: string
  amount: number
  remark: string
  idempotency_key: string
}
type Received = { receipt_date: string; receipt_method: string | null }
type Paid = { payment_date: string; payment_method: string | null }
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
type Party = StoredForm<Omit<PartnerFields, 'contact' | 'contact_person'>> &
  Pick<TradePartner, 'contact' | 'contact_person' | 'status'>

/** What purchases and sales have in common, told by their differences. */
export const SIDES = {
  sale: {
    party: 'customer',
    name: 'customer_name',
    date: 'sale_date',
    paid: 'receipt',
    right: 'sales',
    owed: 'received_amount',
    debt: 'receivable',
  },
  purchase: {
    party: 'supplier',
    name: 'supplier_name',
    date: 'purchase_date',
    paid: 'payment',
    right: 'purchase',
    owed: 'paid_amount',
    debt: 'payable',
  },
} as const satisfies Record<
  string,
  {
    name: keyof TradeDebt
    owed: keyof TradeDebt & keyof DebtStatistics
    debt: keyof TradeSources
    [word: string]: string
  }
>
export type Side = keyof typeof SIDES

/** What each side tells under a name of its own. */
export type OwnNames = (typeof SIDES)[Side]['name' | 'owed' | 'debt']

/** Customers and suppliers differ in what their contact is called, and in how it is told that business is done with them. */
export function partnerAsked(kind: 'customer' | 'supplier', fields: Fields, before?: Party): Party {
  const { default_payment_mode: mode, default_month_end_settlement: monthEnd } = fields
  const contact = text(kind === 'customer' ? fields.contact : fields.contact_person)
  return {
    name: text(fields.name) || refuse(kind === 'customer' ? '请输入客户名称' : '请输入供应商名称'),
    ...(kind === 'customer' ? { contact } : { contact_person: contact }),
    phone: text(fields.phone),
    address: text(fields.address),
    remark: text(fields.remark, 'remark'),
    status: before?.status ?? (kind === 'customer' ? 1 : 'active'),
    // Some agree on terms once and for all.
    default_payment_mode: mode ? wordAsked(mode, 'cash', 'credit') : undefined,
    default_payment_days: figure(fields.default_payment_days),
    default_month_end_settlement: monthEnd === undefined ? undefined : flag(monthEnd) ? 1 : 0,
  }
}

export const ownTrade = (ask: Books, side: Side, id: unknown) => own(ask, side, id)

export function termsAsked({ body }: Ask): Terms {
  const credit = text(body.payment_mode) === 'credit'
  const monthEnd = credit && flag(body.month_end_settlement)
  const days = credit && !monthEnd ? Math.trunc(number(body.payment_days)) : 0
  if (credit && !monthEnd && !(days >= 1 && days <= 3650)) refuse('请填写有效账期天数')
  return {
    payment_mode: credit ? 'credit' : 'cash',
    payment_days: days,
    month_end_settlement: monthEnd ? 1 : 0,
  }
}

export const dueDate = (terms: Terms, day: string) =>
  terms.month_end_settlement ? lastDayOf(day.slice(0, 7)) : addDays(day, terms.payment_days)

/** What so much of it was sold or bought for. What a return refunds is the difference of two of these, so that they add up. */
export const valueOf = ({ unit_price }: Trade, quantity: number) => timesPrice(quantity, unit_price)
