import { readDecimal } from '@/core/format/typedNumber'
import type { InventoryAdjustRequest, InventoryRow, TransferRequest } from '@/core/model/stock/stock'
import type { NewHandOut } from '@/core/model/stock/tools'

export type Direction = 'in' | 'out'

export const DIRECTION_NAMES: Record<Direction, string> = { in: '入库', out: '出库' }

/** What somebody takes out of a warehouse, or brings in, as it was typed. */
export interface StockAdjust {
  direction: Direction
  quantity: string
  remark: string
  /** What lies there, as far as it is known here: with what waits on this phone. */
  held: number
  /** The same as the service knows it. */
  booked: number
}

export const emptyAdjust = (direction: Direction, held: unknown, booked = held): StockAdjust => ({
  direction,
  quantity: '',
  remark: '',
  held: Number(held) || 0,
  booked: Number(booked) || 0,
})

export function wrongInAdjust({ direction, quantity, held }: StockAdjust): string | undefined {
  const typed = readDecimal(quantity) ?? 0
  if (typed <= 0) return '请输入有效数量'
  if (direction === 'out' && typed > held) return `库存不足，当前库存: ${held}，无法出库 ${typed}`
  return undefined
}

export const adjustRequest = (
  { direction, quantity, remark, booked }: StockAdjust,
  place: { warehouse_id: number; material_id: number },
  types: Record<Direction, string>,
): InventoryAdjustRequest => ({
  ...place,
  quantity: (direction === 'out' ? -1 : 1) * readDecimal(quantity)!,
  change_type: types[direction],
  remark: remark.trim() || undefined,
  expected_snapshot: { quantity: booked },
})

/** Without the noise that binary fractions leave. */
const exact = (quantity: number) => Number(quantity.toFixed(9))

/** What moves, for the list of entries that wait: whoever finds one refused there has to know what to enter anew. */
export const goodsText = (
  way: string,
  quantity: number,
  item?: { name?: string | null; unit?: string | null } | null,
  place?: string | null,
) =>
  [`${way} ${item?.name ?? ''} ${Math.abs(quantity)}${item?.unit ?? ''}`, place].filter(Boolean).join(' · ')

/** What will lie there afterwards; undefined until a quantity stands there that can be booked. */
export const leftAfterAdjust = (adjust: StockAdjust) =>
  wrongInAdjust(adjust)
    ? undefined
    : exact(adjust.held + (adjust.direction === 'out' ? -1 : 1) * readDecimal(adjust.quantity)!)

type Place = Pick<InventoryRow, 'warehouse_id' | 'material_id'>

/** An entry that waits on this phone, or only for its answer, under its key. Below 0 it takes out. */
export interface WaitingMove extends Place {
  quantity: number
  key: string
}

/** Goods that change warehouse leave one and come to the other. */
export const transferMoves = ({
  from_warehouse_id,
  to_warehouse_id,
  material_id,
  quantity,
  key,
}: TransferRequest & { key: string }): WaitingMove[] => [
  { warehouse_id: from_warehouse_id, material_id, quantity: -quantity, key },
  { warehouse_id: to_warehouse_id, material_id, quantity, key },
]

/** Tools that were lent or handed out are gone from their warehouse; they are products like others. */
export const handOutMove = ({
  warehouse_id,
  product_id,
  quantity = 0,
  key,
}: NewHandOut & { key: string }): WaitingMove => ({
  warehouse_id,
  material_id: product_id,
  quantity: -quantity,
  key,
})

const isAt = (place: Place) => (other: Place) =>
  Number(place.warehouse_id) === Number(other.warehouse_id) &&
  Number(place.material_id) === Number(other.material_id)

/** What lies in one place by the service's word, and with what waits: of that the service may count some already. */
export function stockAt(place: Place, rows: InventoryRow[], waiting: WaitingMove[]) {
  const row = rows.find(isAt(place))
  const uncounted = waiting.filter(isAt(place)).filter(({ key }) => !row?.idempotency_keys?.includes(key))
  const booked = Number(row?.quantity) || 0
  return {
    booked,
    held: exact(uncounted.reduce((sum, { quantity }) => sum + (Number(quantity) || 0), booked)),
  }
}
