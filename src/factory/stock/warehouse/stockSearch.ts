import type { StockHit } from '@/core/model/stock/stock'

/** Row of the search results in a wide window. */
export interface FlatHit {
  id: string
  name: string
  spec: string
  kind: string
  warehouse_name: string
  quantity: number
  unit: string
}

/** One row for each warehouse with the item; an item without stock has one row with quantity 0. */
export const flatSearchRows = (hits: StockHit[]): FlatHit[] =>
  hits.flatMap(({ material_id, name, spec, kind, unit, stocks }) =>
    (stocks.length ? stocks : [{ warehouse_id: 0, warehouse_name: '-', quantity: 0 }]).map((stock) => ({
      id: `${material_id}-${stock.warehouse_id}`,
      name,
      spec: spec || '-',
      kind,
      warehouse_name: stock.warehouse_name,
      quantity: stock.quantity,
      unit: unit ?? '',
    })),
  )
