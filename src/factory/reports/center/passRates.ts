import type { QualityMonth } from '@/core/model/reports/reports'

/** The good part of a month in percent, with one decimal; nothing was wrong where nothing was checked. */
export const passRateOf = ({ total_qty, fail_qty }: QualityMonth) =>
  total_qty > 0 ? Number((((total_qty - fail_qty) / total_qty) * 100).toFixed(1)) : 100

const USUAL_LOWEST = 80

/** Good months differ by a few percent, which nobody would see on a scale from zero. */
export function passRateSpan(rates: readonly number[]): [number, number] {
  const below = Math.floor((Math.min(...rates) - 2) / 5) * 5
  return [Math.min(USUAL_LOWEST, Math.max(0, below)), 100]
}
