import { readDecimal } from '@/core/format/typedNumber'
import type { InventoryAdjustRequest, InventoryRow, TransferRequest } from '@/core/model/stock/stock'
import type { NewHandOut } from '@/core/model/stock/tools'

export type Direction = 'in' | 'out'

export const DIRECTION_NAMES: Record<Direction, string> = { in: '入库', out: '出库' }

/** Input for adding stock to a warehouse, or removing it. */
export interface StockAdjust {
  direction: Direction
  quantity: string
  remark: string
  /** Stock on hand, including changes that are still queued on this device. */
  held: number
  /** Stock on hand according to the service. */
  booked: number
}

/** Initial form values. `booked` defaults to `held`. */
export const emptyAdjust = (direction: Direction, held: unknown, booked = held): StockAdjust => ({
  direction,
  quantity: '',
  remark: '',
  held: Number(held) || 0,
  booked: Number(booked) || 0,
})

/** Error message for the quantity; undefined if it is valid. */
export function wrongInAdjust({ direction, quantity, held }: StockAdjust): string | undefined {
  const typed = readDecimal(quantity) ?? 0
  if (typed <= 0) return '请输入有效数量'
  if (direction === 'out' && typed > held) return `库存不足，当前库存: ${held}，无法出库 ${typed}`
  return undefined
}

/**
 * Request for a stock change; the quantity is negative if goods are removed. It contains the service's last
 * known stock, so that the service can detect a conflict.
 */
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

/** Removes floating-point errors. */
const roundFloatError = (quantity: number) => Number(quantity.toFixed(9))

/**
 * Summary of a stock change for the list of queued entries, so that the user can enter a rejected one again.
 */
export const stockChangeSummary = (
  changeName: string,
  quantity: number,
  item?: { name?: string | null; unit?: string | null } | null,
  place?: string | null,
) =>
  [`${changeName} ${item?.name ?? ''} ${Math.abs(quantity)}${item?.unit ?? ''}`, place]
    .filter(Boolean)
    .join(' · ')

/** Stock on hand after the adjustment; undefined while the quantity is invalid. */
export const leftAfterAdjust = (adjust: StockAdjust) =>
  wrongInAdjust(adjust)
    ? undefined
    : roundFloatError(adjust.held + (adjust.direction === 'out' ? -1 : 1) * readDecimal(adjust.quantity)!)

type Place = Pick<InventoryRow, 'warehouse_id' | 'material_id'>

/**
 * A stock change that is queued or has no response yet, with its idempotency key. Negative if goods are
 * removed.
 */
export interface WaitingMove extends Place {
  quantity: number
  key: string
}

/** The two stock changes of a transfer, one for each warehouse. */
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

/** The stock change for tools that were lent or handed out. */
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

/**
 * Stock of an item in a warehouse, 0 without a row: `booked` according to the service, `held` including
 * queued changes. Changes that the service has already counted aren't added again.
 */
export function stockAt(place: Place, rows: InventoryRow[], waiting: WaitingMove[]) {
  const row = rows.find(isAt(place))
  const uncounted = waiting.filter(isAt(place)).filter(({ key }) => !row?.idempotency_keys?.includes(key))
  const booked = Number(row?.quantity) || 0
  return {
    booked,
    held: roundFloatError(uncounted.reduce((sum, { quantity }) => sum + (Number(quantity) || 0), booked)),
  }
}
