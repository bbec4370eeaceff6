import { rateUnitIdOf, weighedIn } from './units'

/** By unit id: what it measures, and its size in kilograms, litres, metres or pieces (over `parts`). */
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

/** Other spellings of units, in lower case. */
const OTHER_SPELLINGS: Record<string, number> = { kg: 1, t: 2, g: 4, l: 5, ml: 6 }

/** The name of a unit, or its id. */
export type Unit = string | number

/**
 * What a unit measures, and its size in kilograms, litres, metres or pieces: `size` divided by `parts`.
 * Undefined for an unknown unit.
 */
export function sizeOf(unit: Unit): { kind: string; size: number | string; parts: number } | undefined {
  const id =
    typeof unit === 'number' ? unit : (rateUnitIdOf(unit) ?? OTHER_SPELLINGS[unit.trim().toLowerCase()])
  if (!id) return undefined
  // Bags or rolls can't be converted into any other unit.
  const [kind, size, parts = 1] = MEASURES[id] ?? [`unit ${id}`, 1]
  return { kind, size, parts }
}

/** How many of the second unit make one of the first; undefined if they can't be converted. */
export function unitsPerUnit(one: string, other: string): number | undefined {
  if (one.trim() === other.trim()) return 1
  const [from, to] = [sizeOf(one), sizeOf(other)]
  if (!from || from.kind !== to?.kind) return undefined
  return (Number(from.size) * to.parts) / (Number(to.size) * from.parts)
}

/**
 * A weight converted to kilograms. Volumes return 0, because their weight is unknown. For pieces or without a
 * unit, the weight is already in kilograms.
 */
export const inKilograms = (weight: number, unit?: string | null) =>
  weight * (unitsPerUnit(weighedIn(unit), 'kg') ?? 0)
