import Decimal from 'decimal.js'
import { rateUnitIdOf } from '../../../../src/core/format/units'
import { refuse } from '../../../refusal'

/** What a unit measures, and how much of it one unit is: kilograms, litres, metres or pieces. */
interface Measure {
  kind: string
  size: Decimal
}

/** By the unit's id on the wire. */
const MEASURES: Record<number, [kind: string, size: Decimal.Value]> = {
  1: ['weight', 1],
  2: ['weight', 1000],
  3: ['weight', 0.5],
  4: ['weight', 0.001],
  10: ['weight', 0.05],
  11: ['weight', 0.005],
  12: ['weight', 0.45359237],
  13: ['weight', '0.028349523125'],
  5: ['volume', 1],
  6: ['volume', 0.001],
  7: ['volume', '0.0295735295625'],
  14: ['volume', 1000],
  15: ['volume', 0.001],
  16: ['volume', 3.785411784],
  22: ['length', 1],
  23: ['length', 0.01],
  24: ['length', 0.001],
  25: ['length', 1000],
  26: ['length', 0.0254],
  27: ['length', new Decimal(1).div(3)],
  28: ['length', new Decimal(10).div(3)],
  8: ['count', 1],
}
export const PIECE = 8
export const KILOGRAM = 1

/** Some write them with other letters than the table of units does. */
const LOOSELY: Record<string, number> = { kg: KILOGRAM, t: 2, g: 4, l: 5, ml: 6 }

/** A unit as people write it, or its id. */
export type Unit = string | number

export function measureOf(unit: Unit): Measure | undefined {
  const id = typeof unit === 'number' ? unit : (rateUnitIdOf(unit) ?? LOOSELY[unit.trim().toLowerCase()])
  if (!id) return undefined
  // A bag or a roll compares with nothing but its like.
  const [kind, size] = MEASURES[id] ?? [`unit ${id}`, 1]
  return { kind, size: new Decimal(size) }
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

/** The same, where it is entered: a bare number would be booked as something else. */
export const needItsUnit = (item: Kept, quantity: Decimal.Value, unit: string) =>
  inItsUnit(item, quantity, unit) ?? refuse(`「${item.name}」按「${item.unit}」管库存，不能用「${unit}」填写`)
