import type { LowStockRow } from '@/core/model/stock/stock'

/** Low-stock alerts that were dismissed on this device: the time in milliseconds, by `dismissalKey`. */
export type Dismissals = Record<string, number>

const placeOf = ({ material_id, warehouse_id }: LowStockRow) => `${material_id}:${warehouse_id}:`
/** Key of a dismissed alert. It contains the threshold, so that a changed threshold alerts again. */
export const dismissalKey = (row: LowStockRow) => `${placeOf(row)}${row.threshold}`

const isShort = ({ quantity, threshold }: LowStockRow) => Number(quantity) < Number(threshold)

/** Alerts to show: the item is still short, and the alert isn't dismissed. */
export const alertsLeft = (rows: LowStockRow[], dismissed: Dismissals) =>
  rows.filter((row) => isShort(row) && !(dismissalKey(row) in dismissed))

/**
 * Returns the dismissals without those of items that are no longer short or listed, so that the next shortage
 * alerts again.
 */
export function dismissalsLeft(rows: LowStockRow[], dismissed: Dismissals): Dismissals {
  const listed = new Set(rows.map(placeOf))
  const settled = new Set(rows.filter((row) => !isShort(row)).map(dismissalKey))
  return Object.fromEntries(
    Object.entries(dismissed).filter(
      ([key]) => listed.has(key.slice(0, key.lastIndexOf(':') + 1)) && !settled.has(key),
    ),
  )
}
