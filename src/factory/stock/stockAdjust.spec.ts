import { expect, it } from 'vitest'
import { adjustRequest, bothSides, emptyAdjust, heldAt, leftAfterAdjust, wrongInAdjust } from './stockAdjust'

it.each([
  ['out', '12.5', undefined],
  ['out', '12.501', '库存不足，当前库存: 12.5，无法出库 12.501'],
  ['in', '1000', undefined],
  ['in', '0', '请输入有效数量'],
  ['in', '-3', '请输入有效数量'],
  ['out', 'abc', '请输入有效数量'],
  ['out', '', '请输入有效数量'],
] as const)('%s of %j from a stock of 12.5', (direction, quantity, wrong) =>
  expect(wrongInAdjust({ ...emptyAdjust(direction, 12.5), quantity })).toBe(wrong),
)

it('sends the change with its sign and what was seen; nothing known counts as nothing there', () => {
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

it('what waits on the phone counts for its own warehouse, also where nothing of it was booked yet', () => {
  const rows = [{ warehouse_id: 2, material_id: 7, quantity: 0.3 }]
  const waiting = [
    { warehouse_id: 2, material_id: 7, quantity: -0.1 },
    ...bothSides({ from_warehouse_id: 2, to_warehouse_id: 3, material_id: 7, quantity: 0.15 }),
  ]
  const held = (warehouse_id: number) => heldAt({ warehouse_id, material_id: 7 }, [...rows, ...waiting])
  expect([held(2), held(3), held(4)]).toEqual([0.05, 0.15, 0])
  expect(leftAfterAdjust({ ...emptyAdjust('out', held(3)), quantity: '0.15' })).toBe(0)
})
