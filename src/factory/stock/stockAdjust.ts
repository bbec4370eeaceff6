import { readDecimal } from '@/core/format/typedNumber'
import type { InventoryAdjustRequest, TransferRequest } from '@/core/model/stock/stock'

export type Direction = 'in' | 'out'

export const DIRECTION_NAMES: Record<Direction, string> = { in: '入库', out: '出库' }

/** What somebody takes out of a warehouse, or brings in, as it was typed. */
export interface StockAdjust {
  direction: Direction
  quantity: string
  remark: string
  /** What lies there, as far as it is known here. */
  held: number
}

export const emptyAdjust = (direction: Direction, quantity: unknown): StockAdjust => ({
  direction,
  quantity: '',
  remark: '',
  held: Number(quantity) || 0,
})

export function wrongInAdjust({ direction, quantity, held }: StockAdjust): string | undefined {
  const typed = readDecimal(quantity) ?? 0
  if (typed <= 0) return '请输入有效数量'
  if (direction === 'out' && typed > held) return `库存不足，当前库存: ${held}，无法出库 ${typed}`
  return undefined
}

export const adjustRequest = (
  { direction, quantity, remark, held }: StockAdjust,
  place: { warehouse_id: number; material_id: number },
  types: Record<Direction, string>,
): InventoryAdjustRequest => ({
  ...place,
  quantity: (direction === 'out' ? -1 : 1) * readDecimal(quantity)!,
  change_type: types[direction],
  ...(remark.trim() && { remark: remark.trim() }),
  expected_snapshot: { quantity: held },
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

/** So much of an item lies in a warehouse, or comes there; below 0 it leaves. */
export interface Placed {
  warehouse_id: number
  material_id: number
  quantity: number
}

/** Goods that change warehouse leave one and come to the other. */
export const bothSides = ({
  from_warehouse_id,
  to_warehouse_id,
  material_id,
  quantity,
}: TransferRequest): Placed[] => [
  { warehouse_id: from_warehouse_id, material_id, quantity: -quantity },
  { warehouse_id: to_warehouse_id, material_id, quantity },
]

/** What lies in one place, all told: the next entry starts from it. */
export const heldAt = (place: Omit<Placed, 'quantity'>, known: Placed[]) =>
  exact(
    known
      .filter(
        ({ warehouse_id, material_id }) =>
          Number(warehouse_id) === Number(place.warehouse_id) &&
          Number(material_id) === Number(place.material_id),
      )
      .reduce((sum, { quantity }) => sum + (Number(quantity) || 0), 0),
  )
