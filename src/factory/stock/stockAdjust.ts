import { readDecimal } from '@/core/format/typedNumber'
import type { InventoryAdjustRequest } from '@/core/model/stock'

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

/** What will lie there afterwards; undefined until a quantity stands there that can be booked. */
export const leftAfterAdjust = (adjust: StockAdjust) =>
  wrongInAdjust(adjust)
    ? undefined
    : exact(adjust.held + (adjust.direction === 'out' ? -1 : 1) * readDecimal(adjust.quantity)!)

/** What has been entered on this phone and waits for a connection counts already: the next entry starts from it. */
export function withWaiting<Row extends { warehouse_id: number; material_id: number; quantity: number }>(
  rows: Row[],
  waiting: InventoryAdjustRequest[],
): Row[] {
  if (!waiting.length) return rows
  return rows.map((row) => {
    const own = waiting.filter(
      ({ warehouse_id, material_id }) =>
        Number(warehouse_id) === Number(row.warehouse_id) && Number(material_id) === Number(row.material_id),
    )
    return own.length
      ? { ...row, quantity: exact(own.reduce((sum, { quantity }) => sum + quantity, Number(row.quantity))) }
      : row
  })
}
