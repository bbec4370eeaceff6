import { rateUnitIdOf, weighedIn } from './units'

/** What units measure, and how much of it one is, by their ids on the wire: kilograms, litres, metres or pieces. */
const MEASURES: Record<number, [kind: string, size: number | string, parts?: number]> = {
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
  27: ['length', 1, 3],
  28: ['length', 10, 3],
  8: ['count', 1],
}

/** Some write them with other letters than the table of units does. */
const LOOSELY: Record<string, number> = { kg: 1, t: 2, g: 4, l: 5, ml: 6 }

/** A unit as people write it, or its id. */
export type Unit = string | number

/** What a unit measures, and its size: so much, or a part of so much. */
export function sizeOf(unit: Unit): { kind: string; size: number | string; parts: number } | undefined {
  const id = typeof unit === 'number' ? unit : (rateUnitIdOf(unit) ?? LOOSELY[unit.trim().toLowerCase()])
  if (!id) return undefined
  // A bag or a roll compares with nothing but its like.
  const [kind, size, parts = 1] = MEASURES[id] ?? [`unit ${id}`, 1]
  return { kind, size, parts }
}

/** How many of the second unit make one of the first; nothing when they don't measure the same. */
export function unitsPerUnit(one: string, other: string): number | undefined {
  if (one.trim() === other.trim()) return 1
  const [from, to] = [sizeOf(one), sizeOf(other)]
  if (!from || from.kind !== to?.kind) return undefined
  return (Number(from.size) * to.parts) / (Number(to.size) * from.parts)
}

/** What was weighed, in whichever unit, as sums tell it; litres weigh nothing that is known. */
export const inKilograms = (weight: number, unit?: string | null) =>
  weight * (unitsPerUnit(weighedIn(unit), 'kg') ?? 0)
