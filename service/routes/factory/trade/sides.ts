import type { TradeSources } from '../../../../src/core/model/reports/sources'
import type {
  DebtStatistics,
  NewDebtPayment,
  PartnerFields,
  SaleReturn,
  TradeDebt,
  TradePartner,
} from '../../../../src/core/model/trade/trade'
import type { ApiRequest } from '../../../api'
import { addDays, lastDayOf } from '../../../clock'
import type { Fields, StoredForm } from '../../../database'
import { flag, number, text, allowedWord } from '../../../fields'
import { refuse } from '../../../refusal'
import { type Books, optionalNumber, ownRow, timesPrice } from '../base/shared'
import type { PaymentTerms, Trade } from '../base/trades'

declare module '../../../database' {
  interface Kinds {
    receipt: StoredForm<Omit<NewDebtPayment, keyof Paid>, Money & Received>
    payment: StoredForm<Omit<NewDebtPayment, keyof Received>, Money & Paid>
    sale_return: StoredForm<Omit<SaleReturn, 'return_qty' | 'expected_snapshot'>, Returned>
    customer: Party
    supplier: Party
  }
}

/** A receipt for a sale, or a payment for a purchase. */
type Money = {
  trade_id: number
  /** The customer or supplier. */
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
  /** The part that was refunded in cash. The rest reduces the debt. */
  paid_back: number
  return_date: string
  reason: string
  /** "active", or "reversed" together with its sale. */
  status: string
}
type Party = StoredForm<Omit<PartnerFields, 'contact' | 'contact_person'>> &
  Pick<TradePartner, 'contact' | 'contact_person' | 'status'>

/** Field names and rights that differ between sales and purchases. */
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

/** Response fields that have other names for sales than for purchases. */
export type OwnNames = (typeof SIDES)[Side]['name' | 'owed' | 'debt']

/** Parses all fields of a customer or supplier. Only the status is taken from `before`. */
export function requestedPartner(kind: 'customer' | 'supplier', fields: Fields, before?: Party): Party {
  const { default_payment_mode: mode, default_month_end_settlement: monthEnd } = fields
  const contact = text(kind === 'customer' ? fields.contact : fields.contact_person)
  return {
    name: text(fields.name) || refuse(kind === 'customer' ? '请输入客户名称' : '请输入供应商名称'),
    ...(kind === 'customer' ? { contact } : { contact_person: contact }),
    phone: text(fields.phone),
    address: text(fields.address),
    remark: text(fields.remark, 'remark'),
    status: before?.status ?? (kind === 'customer' ? 1 : 'active'),
    // Default payment terms are optional.
    default_payment_mode: mode ? allowedWord(mode, 'cash', 'credit') : undefined,
    default_payment_days: optionalNumber(fields.default_payment_days),
    default_month_end_settlement: monthEnd === undefined ? undefined : flag(monthEnd) ? 1 : 0,
  }
}

export const ownTrade = (request: Books, side: Side, id: unknown) => ownRow(request, side, id)

/** Parses the payment terms of a sale or purchase. */
export function requestedTerms({ body }: ApiRequest): PaymentTerms {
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

/** The day on which a trade of the given day has to be paid. */
export const dueDate = (terms: PaymentTerms, day: string) =>
  terms.month_end_settlement ? lastDayOf(day.slice(0, 7)) : addDays(day, terms.payment_days)

/**
 * Value of a quantity in yuan, at the price of the trade. A refund is the difference of two such values, so
 * that several refunds add up exactly.
 */
export const valueOf = ({ unit_price }: Trade, quantity: number) => timesPrice(quantity, unit_price)
