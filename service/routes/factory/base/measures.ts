import Decimal from 'decimal.js'
import { sizeOf, type Unit } from '../../../../src/core/format/measures'
import { refuse } from '../../../refusal'

/** What a unit measures, and how much of it one unit is: kilograms, litres, metres or pieces. */
interface Measure {
  kind: string
  size: Decimal
}

export const PIECE = 8
export const KILOGRAM = 1

export type { Unit }

export function measureOf(unit: Unit): Measure | undefined {
  const known = sizeOf(unit)
  return known && { kind: known.kind, size: new Decimal(known.size).div(known.parts) }
}

/** How many of the second unit make one of the first; nothing when they don't measure the same. */
export function unitsIn(one: Unit, other: Unit): Decimal | undefined {
  if (typeof one === 'string' && typeof other === 'string' && one.trim() === other.trim())
    return new Decimal(1)
  const [from, to] = [measureOf(one), measureOf(other)]
  return from && from.kind === to?.kind ? from.size.div(to.size) : undefined
}

/** A quantity in another unit; as it stands where the units can't be compared. */
export const converted = (quantity: Decimal.Value, from: Unit, to: Unit) =>
  (unitsIn(from, to) ?? new Decimal(1)).times(quantity)

/** As people write it: at most so many decimals, and none that say nothing. */
export const rounded = (quantity: Decimal.Value, decimals = 4) =>
  new Decimal(quantity).toDecimalPlaces(decimals).toNumber()

/** Stock is kept fine enough for milligrams of what lies there in tons. */
export const inStock = (quantity: Decimal.Value) => rounded(quantity, 9)

/** Something that lies in stock, counted or weighed in its own unit. */
interface Kept {
  name: string
  unit: string
  /** Kilograms, of a product or a material. */
  default_weight_per_unit?: number | null
  weight_per_unit?: unknown
}

/** So much of it in its own unit, by the scales or by what one piece weighs; nothing where the units can't be compared. */
export function inItsUnit(item: Kept, quantity: Decimal.Value, unit: string) {
  if (!item.unit || !unit) return inStock(quantity)
  const weight = Number(item.default_weight_per_unit ?? item.weight_per_unit)
  const units = unitsIn(unit, item.unit) ?? (weight > 0 ? unitsIn(unit, KILOGRAM)?.div(weight) : undefined)
  return units && inStock(units.times(quantity))
}

/** Whoever moves by hand what is counted moves whole pieces, unless it is all that is there or leaves whole ones. */
export function needWholePieces({ name, unit }: Kept, quantity: number, held: number) {
  const isPart = (count: number) => !Number.isInteger(inStock(count))
  if (
    measureOf(unit)?.kind === 'count' &&
    isPart(quantity) &&
    isPart(new Decimal(held).minus(quantity).toNumber())
  )
    refuse(`「${name}」按${unit}计，数量要填整数`)
}

/** The same, where it is entered: a bare number would be booked as something else. */
export const needItsUnit = (item: Kept, quantity: Decimal.Value, unit: string) =>
  inItsUnit(item, quantity, unit) ?? refuse(`「${item.name}」按「${item.unit}」管库存，不能用「${unit}」填写`)
