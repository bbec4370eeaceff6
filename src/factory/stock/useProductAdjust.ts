/*
 * Connects the stock rules to a form sheet for one stock row and one direction. Opening it with a
 * row sets the subject, which fills the input; the input is then validated, turned into a signed
 * request and sent with a summary. The screen shows and checks against `held`, while the request
 * carries `booked`.
 */
import { factoryApi } from '@/core/api/factory'
import type { InventoryRow } from '@/core/model/stock/stock'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import {
  adjustRequest,
  DIRECTION_NAMES,
  type Direction,
  emptyAdjust,
  stockChangeSummary,
  wrongInAdjust,
} from './stockAdjust'
import type { StockRow } from './useStock'

interface Subject {
  /**
   * Contains the direction, so adding and removing the same goods have different ids.
   */
  id: string
  row: StockRow
  direction: Direction
}

/**
 * Form for adding or removing finished goods. After a conflict it calls `reload`, shows the current stock,
 * and can be submitted again.
 */
export function useProductAdjust(reload: () => unknown) {
  const form = useFormSheet({
    name: 'finished goods in or out',
    // Without queued changes the row has no `booked`, and `emptyAdjust` then uses the quantity for
    // both.
    fields: ({ row, direction }: Subject) => emptyAdjust(direction, row.quantity, row.booked),
    wrong: (adjust) => ({ quantity: wrongInAdjust(adjust) }),
    body: (adjust, { row: { warehouse_id, item_id, material_id } }) =>
      adjustRequest(
        adjust,
        { warehouse_id, material_id: item_id ?? material_id },
        { in: 'product_in', out: 'sales_out' },
      ),
    send(body, options, { row: { item_name: name, item_unit: unit, warehouse_name }, direction }) {
      const summary = stockChangeSummary(
        DIRECTION_NAMES[direction],
        body.quantity,
        { name, unit },
        warehouse_name,
      )
      return factoryApi.inventoryAdjust(body, { ...options, summary })
    },
    catchUp(now, adjust) {
      // Both figures must change: `held` limits the next removal, and `booked` becomes the next
      // snapshot. With the old snapshot, another attempt would conflict again. The typed quantity
      // is kept.
      adjust.held = adjust.booked = Number((now as InventoryRow).quantity)
      void reload()
    },
    done: ({ direction }) => `${DIRECTION_NAMES[direction]}成功`,
    failed: '操作失败',
  })
  return Object.assign(form, {
    openProductAdjust: (row: StockRow, direction: Direction) =>
      form.open({ id: `${row.warehouse_id} ${row.material_id} ${direction}`, row, direction }),
  })
}
