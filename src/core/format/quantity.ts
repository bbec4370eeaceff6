import { groupBy } from '../groupBy'

/** A quantity with grouped thousands and up to three decimals; "0" for anything that isn't a number. */
export function formatQuantity(value: unknown): string {
  const quantity = Number.parseFloat(String(value))
  // Adding 0 turns -0, which rounding may produce, into 0.
  return Number.isFinite(quantity) ? (Number(quantity.toFixed(3)) + 0).toLocaleString('zh-CN') : '0'
}

/** "26 天", or a dash for zero, as for monthly salaries, whose days aren't counted. */
export const workedDaysText = (days: unknown) => (Number(days) > 0 ? `${formatQuantity(days)} 天` : '—')

/** A change of a quantity, with a plus sign if it is positive. */
export const formatSignedQuantity = (value: unknown) =>
  (Number.isFinite(Number(value)) && Number(value) > 0 ? '+' : '') + formatQuantity(value)

/** The total quantities for each unit, such as "120件 · 35千克"; "0件" if there are none. */
export function quantitiesText(quantities: readonly { quantity?: number; unit?: string }[]): string {
  const units = groupBy(quantities, ({ unit }) => unit || '件')
  const texts = Array.from(units, ([unit, rows]) => {
    const sum = rows.reduce((total, { quantity }) => total + (Number(quantity) || 0), 0)
    return formatQuantity(sum) + unit
  })
  return texts.join(' · ') || '0件'
}
