import { h } from 'vue'
import { listDayText } from '@/core/format/dates'
import { formatMoney, formatPrice } from '@/core/format/money'
import { formatQuantity } from '@/core/format/quantity'
import { readDecimal, wholeFen } from '@/core/format/typedNumber'
import type { WriteOptions } from '@/core/http/client'
import type { PurchaseOrder, SalesOrder, SettlementTerms } from '@/core/model/trade/trade'
import { uniqueKey } from '@/platform/device/keys'
import type { ValidationErrors } from '@/ui/forms/faults'
import type { DataTableColumn } from '@/ui/lists/table'

/** Input that purchases and sales have in common. */
export interface DealFields {
  quantity: string
  unit: string
  unit_price: string
  terms: SettlementTerms
}

export const newDeal = (terms: SettlementTerms): DealFields => ({
  quantity: '',
  unit: '个',
  unit_price: '',
  terms: { ...terms },
})

/** Request fields that purchases and sales have in common. The service calculates the total itself. */
export function dealBody({ quantity, unit, unit_price, terms }: DealFields) {
  const [count, price] = [readDecimal(quantity) ?? 0, readDecimal(unit_price) ?? 0]
  return { quantity: count, unit: unit.trim() || '个', unit_price: price, total: count * price, ...terms }
}

/** Rounds an amount in yuan to two decimals, as the service does. */
export const roundToFen = (yuan: number) => wholeFen(yuan * 100) / 100

/** Total of the entry; undefined while the quantity or the price is missing. */
export function dealTotal({
  quantity,
  unit_price,
}: Pick<DealFields, 'quantity' | 'unit_price'>): number | undefined {
  const [count, price] = [readDecimal(quantity), readDecimal(unit_price)]
  return count && price !== undefined ? roundToFen(count * price) : undefined
}

/**
 * Form options for submitting a purchase or a sale. The idempotency key is sent both as a header and in the
 * body.
 */
export const dealSubmitOptions = <Body extends { product_name: string }, Reply>(
  noun: '采购' | '销售',
  send: (body: Body & { idempotency_key?: string }, options: WriteOptions) => Promise<Reply>,
) => ({
  send: (body: Body, options: WriteOptions) =>
    send(
      { ...body, idempotency_key: options.idempotencyKey || undefined },
      { ...options, summary: `${noun} ${body.product_name}` },
    ),
  makeKey: () => uniqueKey(noun === '采购' ? 'purchases.create:' : 'sales.create:'),
  done: '录入成功',
  failed: '录入失败，请重试',
})

/** Errors by field. `terms` are the errors that the fields for the payment terms have reported. */
export function wrongDeal({ quantity, unit_price }: DealFields, terms?: ValidationErrors<SettlementTerms>) {
  const text = '请填写有效数量和单价'
  return {
    quantity: !readDecimal(quantity) && text,
    unit_price: readDecimal(unit_price) === undefined && text,
    terms,
  }
}

type Deal = PurchaseOrder | SalesOrder

export const quantityText = ({ quantity, unit }: Pick<Deal, 'quantity' | 'unit'>) =>
  formatQuantity(quantity) + (unit ?? '')

/** The calculation and its result, such as "3000个 × ¥0.90元" and "¥2,700.00元". */
export const dealCalculation = (deal: Deal) =>
  [
    `${quantityText(deal)} × ${formatPrice(deal.unit_price)}元`,
    `${formatMoney(roundToFen(Number(deal.total)))}元`,
  ] as const

/** The date and other facts about a purchase or a sale, without empty ones. */
export const dealFacts = (day?: string, ...more: (string | null | undefined)[]) =>
  [day && listDayText(day), ...more].filter((fact): fact is string => Boolean(fact))

/**
 * The values that the user saw before deleting a purchase or a sale, so that the service can detect a
 * conflict.
 */
export const snapshotOf = ({ product_name, quantity, unit, unit_price, total, status }: Deal) => ({
  product_name,
  quantity,
  unit,
  unit_price,
  total,
  status: status || 'active',
})

/** Columns for a wide window; date and partner have different fields in purchases and sales. */
export const dealColumns = <Row extends Deal>(
  dayField: keyof Row & string,
  productLabel: string,
  partnerField: keyof Row & string,
  partnerLabel: string,
): DataTableColumn<Row>[] => [
  { key: dayField, label: '日期', text: (row) => String(row[dayField] ?? '').split('T')[0] },
  { key: 'product_name', label: productLabel, card: 'title' },
  { key: partnerField, label: partnerLabel, spare: 1 },
  {
    key: 'quantity',
    label: '数量',
    align: 'end',
    render: ({ row }) => h('span', { class: row.unit?.length === 1 && 'short-unit' }, quantityText(row)),
  },
  {
    key: 'unit_price',
    label: '单价(元)',
    align: 'end',
    spare: 1,
    text: (row) => formatPrice(row.unit_price),
  },
  { key: 'total', label: '金额(元)', align: 'end', text: (row) => formatMoney(row.total) },
  { key: 'settlement_label', label: '结算', spare: 2 },
]
