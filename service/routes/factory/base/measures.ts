import Decimal from 'decimal.js'
import { sizeOf, type Unit } from '../../../../src/core/format/measures'
import { refuse } from '../../../refusal'

/** What a unit measures (such as weight or length), and its size in the base unit of that kind. */
interface Measure {
  kind: string
  size: Decimal
}

/** Id of the unit 个 / 件. */
export const PIECE = 8
/** Id of the unit 千克. */
export const KILOGRAM = 1

export type { Unit }

/** What a unit measures, and its size; undefined for unknown units. */
export function measureOf(unit: Unit): Measure | undefined {
  const known = sizeOf(unit)
  return known && { kind: known.kind, size: new Decimal(known.size).div(known.parts) }
}

/** How many of the second unit make one of the first; undefined if they measure different things. */
export function unitsIn(one: Unit, other: Unit): Decimal | undefined {
  if (typeof one === 'string' && typeof other === 'string' && one.trim() === other.trim())
    return new Decimal(1)
  const [from, to] = [measureOf(one), measureOf(other)]
  return from && from.kind === to?.kind ? from.size.div(to.size) : undefined
}

/** Converts a quantity to another unit. Returns it unchanged if the units can't be compared. */
export const converted = (quantity: Decimal.Value, from: Unit, to: Unit) =>
  (unitsIn(from, to) ?? new Decimal(1)).times(quantity)

/** Rounds to four decimals by default. */
export const rounded = (quantity: Decimal.Value, decimals = 4) =>
  new Decimal(quantity).toDecimalPlaces(decimals).toNumber()

/** Rounds a stock quantity. Nine decimals keep milligrams of an item that is stocked in tons. */
export const roundStock = (quantity: Decimal.Value) => rounded(quantity, 9)

/** A stocked product or material. */
interface StockedItem {
  name: string
  unit: string
  /** Weight of one unit in kilograms: the first field of products, the second of materials. */
  default_weight_per_unit?: number | null
  weight_per_unit?: unknown
}

/**
 * Converts a quantity to the item's stock unit; undefined if that is impossible. The item's weight per unit
 * converts weights to pieces, but not pieces to weights. If either unit is empty, the quantity stays.
 */
export function toStockUnit(item: StockedItem, quantity: Decimal.Value, unit: string) {
  if (!item.unit || !unit) return roundStock(quantity)
  const weight = Number(item.default_weight_per_unit ?? item.weight_per_unit)
  const units = unitsIn(unit, item.unit) ?? (weight > 0 ? unitsIn(unit, KILOGRAM)?.div(weight) : undefined)
  return units && roundStock(units.times(quantity))
}

/** Refuses to change the stock of a counted item by a fraction, unless the new stock is a whole number. */
export function needWholePieces({ name, unit }: StockedItem, change: number, oldStock: number) {
  const isPart = (count: number) => !Number.isInteger(roundStock(count))
  if (
    measureOf(unit)?.kind === 'count' &&
    isPart(change) &&
    isPart(new Decimal(oldStock).plus(change).toNumber())
  )
    refuse(`「${name}」按${unit}计，数量要填整数`)
}

/** Like `toStockUnit`, but refuses units that can't be converted. */
export const needStockUnit = (item: StockedItem, quantity: Decimal.Value, unit: string) =>
  toStockUnit(item, quantity, unit) ??
  refuse(`「${item.name}」按「${item.unit}」管库存，不能用「${unit}」填写`)
