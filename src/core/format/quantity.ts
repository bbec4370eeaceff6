import { groupBy } from '../groupBy'

/** As it was entered, to three decimals: half a piece is paid, so it is shown as half a piece. */
export function formatQuantity(value: unknown): string {
  const quantity = Number(value ?? 0)
  if (!Number.isFinite(quantity)) return '0'
  const rounded = Number(quantity.toFixed(3))
  return rounded === 0 ? '0' : String(rounded)
}

/** A change of a quantity, with its sign. */
export const formatSignedQuantity = (value: unknown) =>
  (Number.isFinite(Number(value)) && Number(value) > 0 ? '+' : '') + formatQuantity(value)

/** A count as people read it: thousands apart, at most three decimals, and 0 for what is none. */
export function countText(value: unknown): string {
  const count = Number.parseFloat(String(value))
  return Number.isFinite(count) ? count.toLocaleString('zh-CN') : '0'
}

/** What was made in all, one figure a unit: "120件 · 35千克". */
export function quantitiesText(made: readonly { quantity?: number; unit?: string }[]): string {
  const units = groupBy(made, ({ unit }) => unit || '件')
  const texts = Array.from(units, ([unit, rows]) => {
    const sum = rows.reduce((total, { quantity }) => total + (Number(quantity) || 0), 0)
    return formatQuantity(sum) + unit
  })
  return texts.join(' · ') || '0件'
}
