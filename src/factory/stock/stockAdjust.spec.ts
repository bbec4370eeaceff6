/*
 * Checks the stock rules on plain values, without a form or a service: validation, the request,
 * and the merging of queued changes into booked stock. The last test chains them, from queued
 * changes to a form and its request.
 */
import { expect, it } from 'vitest'
import {
  adjustRequest,
  transferMoves,
  emptyAdjust,
  leftAfterAdjust,
  stockAt,
  wrongInAdjust,
} from './stockAdjust'

// Removing exactly 12.5 passes, because an amount is refused only above the stock. Adding has no
// upper limit, and unreadable text counts as 0.
it.each([
  ['out', '12.5', undefined],
  ['out', '12.501', '库存不足，当前库存: 12.5，无法出库 12.501'],
  ['in', '1000', undefined],
  ['in', '0', '请输入有效数量'],
  ['in', '-3', '请输入有效数量'],
  ['out', 'abc', '请输入有效数量'],
  ['out', '', '请输入有效数量'],
] as const)('validates %s of %j from a stock of 12.5', (direction, quantity, wrong) =>
  expect(wrongInAdjust({ ...emptyAdjust(direction, 12.5), quantity })).toBe(wrong),
)

// `booked` is left out here, so it takes the value of `held`, the text '9' read as 9. The blank
// remark becomes undefined, which `toEqual` ignores.
it('sends a signed quantity with the last known stock, and takes unknown stock as 0', () => {
  const place = { warehouse_id: 2, material_id: 7 }
  const types = { in: 'product_in', out: 'sales_out' }
  expect(adjustRequest({ ...emptyAdjust('out', '9'), quantity: '2.5', remark: ' ' }, place, types)).toEqual({
    ...place,
    quantity: -2.5,
    change_type: 'sales_out',
    expected_snapshot: { quantity: 9 },
  })
  expect(emptyAdjust('in', undefined).held).toBe(0)
})

// Warehouse 2 skips the key its row already lists: 0.3 - 0.1 - 0.15 = 0.05, after rounding.
// Warehouse 3 has no row, so it starts from 0.
it('counts a queued change once, also in a warehouse that never had the item', () => {
  const at = (warehouse_id: number) => ({ warehouse_id, material_id: 7 })
  // One change was saved, and only its response was lost.
  const rows = [{ ...at(2), quantity: 0.3, idempotency_keys: ['response lost'] }]
  const waiting = [
    { ...at(2), quantity: -0.1, key: 'out' },
    { ...at(2), quantity: -0.2, key: 'response lost' },
    ...transferMoves({
      from_warehouse_id: 2,
      to_warehouse_id: 3,
      material_id: 7,
      quantity: 0.15,
      key: 'over',
    }),
  ]
  const stock = (warehouse_id: number) => stockAt(at(warehouse_id), rows, waiting)
  expect([stock(2), stock(3), stock(4)]).toEqual([
    { booked: 0.3, held: 0.05 },
    { booked: 0, held: 0.15 },
    { booked: 0, held: 0 },
  ])
  // The 0.15 can be removed although it has only been queued, but the snapshot must stay at the
  // service's 0.
  const adjust = { ...emptyAdjust('out', stock(3).held, stock(3).booked), quantity: '0.15' }
  expect(leftAfterAdjust(adjust)).toBe(0)
  const types = { in: 'in', out: 'out' }
  expect(adjustRequest(adjust, at(3), types).expected_snapshot).toEqual({ quantity: 0 })
})
