import type { LowStockRow } from '@/core/model/stock/stock'

/** Alerts that somebody has put aside on this device, with the moment. */
export type Dismissals = Record<string, number>

const placeOf = ({ material_id, warehouse_id }: LowStockRow) => `${material_id}:${warehouse_id}:`
/** A changed alert line is another alert. */
export const dismissalKey = (row: LowStockRow) => `${placeOf(row)}${row.threshold}`

const isShort = ({ quantity, threshold }: LowStockRow) => Number(quantity) < Number(threshold)

export const alertsLeft = (rows: LowStockRow[], dismissed: Dismissals) =>
  rows.filter((row) => isShort(row) && !(dismissalKey(row) in dismissed))

/** What is no longer short is forgotten, so that the next shortage alerts again; the service may not list it any more. */
export function dismissalsLeft(rows: LowStockRow[], dismissed: Dismissals): Dismissals {
  const listed = new Set(rows.map(placeOf))
  const settled = new Set(rows.filter((row) => !isShort(row)).map(dismissalKey))
  return Object.fromEntries(
    Object.entries(dismissed).filter(
      ([key]) => listed.has(key.slice(0, key.lastIndexOf(':') + 1)) && !settled.has(key),
    ),
  )
}
