import type { QualityMonth } from '@/core/model/reports/reports'

/** Pass rate of a month in percent, with one decimal; 100 if nothing was inspected. */
export const passRateOf = ({ total_qty, fail_qty }: QualityMonth) =>
  total_qty > 0 ? Number((((total_qty - fail_qty) / total_qty) * 100).toFixed(1)) : 100

const USUAL_LOWEST = 80

/** Range of the chart's axis: from 80%, or from just below the lowest rate if that is less. */
export function passRateSpan(rates: readonly number[]): [number, number] {
  const below = Math.floor((Math.min(...rates) - 2) / 5) * 5
  return [Math.min(USUAL_LOWEST, Math.max(0, below)), 100]
}
