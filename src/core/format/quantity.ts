import { groupBy } from '../groupBy'

/**
 * A quantity or a count as people read it: thousands apart, and to three decimals as it was entered, since half a piece is
 * paid as half a piece. 0 for what is none.
 */
export function formatQuantity(value: unknown): string {
  const quantity = Number.parseFloat(String(value))
  // Without the sum, nought would keep the minus of what was rounded away.
  return Number.isFinite(quantity) ? (Number(quantity.toFixed(3)) + 0).toLocaleString('zh-CN') : '0'
}

/** "26 天"; nobody counts the days of whom a salary is paid for the month. */
export const workedDaysText = (days: unknown) => (Number(days) > 0 ? `${formatQuantity(days)} 天` : '—')

/** A change of a quantity, with its sign. */
export const formatSignedQuantity = (value: unknown) =>
  (Number.isFinite(Number(value)) && Number(value) > 0 ? '+' : '') + formatQuantity(value)

/** What was made in all, one figure a unit: "120件 · 35千克". */
export function quantitiesText(made: readonly { quantity?: number; unit?: string }[]): string {
  const units = groupBy(made, ({ unit }) => unit || '件')
  const texts = Array.from(units, ([unit, rows]) => {
    const sum = rows.reduce((total, { quantity }) => total + (Number(quantity) || 0), 0)
    return formatQuantity(sum) + unit
  })
  return texts.join(' · ') || '0件'
}
