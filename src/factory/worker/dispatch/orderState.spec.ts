/*
 * Tests how an order is put on a tab, changed by one write, and combined with the writes in the
 * outbox. The tests for quantities and waiting writes start from one shared order with 0.9 of 1.2
 * made. The tested functions return copies instead of altering it, so the tests don't affect each
 * other.
 */
import { expect, it } from 'vitest'
import type { OutboxItem } from '@/core/outbox/outbox'
import type { DispatchOrder } from '@/core/model/work/dispatch'
import { afterWrite, remainingQuantity, tabOfState, withWaitingWrites } from './orderState'

const order: DispatchOrder = {
  id: 7,
  product_id: 1,
  product_name: '法兰',
  target_quantity: 1.2,
  completed_quantity: 0.9,
  status: 'in_progress',
}

it.each([
  ['pending', 'pending'],
  ['accepted', 'active'],
  ['in_progress', 'active'],
  ['cancelled', 'completed'],
  ['rejected', 'completed'],
  [undefined, 'active'],
])('an order with the status %s is on the tab %s', (status, tab) => {
  expect(tabOfState(status)).toBe(tab)
})

it('completes an order with its last piece, also with fractional quantities', () => {
  // In binary floating point, 1.2 - 0.9 is slightly less than 0.3; the match is exact because the
  // result is rounded to three decimals.
  expect(remainingQuantity(order)).toBe(0.3)
  expect(afterWrite(order, { kind: 'complete', quantity: 0.1 })).toMatchObject({
    completed_quantity: 1,
    status: 'in_progress',
  })
  expect(afterWrite(order, { kind: 'complete', quantity: 0.3 }).status).toBe('completed')
})

it('includes changes that wait in the outbox, but not refused ones', () => {
  const write = (id: number, what: string, status: string, data?: object) =>
    ({
      status,
      payload: { method: 'post', url: `/factory/dispatch-orders/${id}/${what}`, data },
    }) as OutboxItem
  // Only the first item counts for order 7: the second was refused, and the slash after the id in
  // the address keeps 77 from matching 7.
  const items = [
    write(7, 'complete', 'failed', { quantity: 0.1 }),
    write(7, 'complete', 'rejected', { quantity: 0.1 }),
    write(77, 'complete', 'failed', { quantity: 0.1 }),
    write(8, 'accept', 'failed'),
  ]
  expect(withWaitingWrites(order, items).completed_quantity).toBe(1)
  expect(withWaitingWrites(order, items, 1).completed_quantity).toBe(1)
  const answerLost = { ...order, completed_quantity: 1 }
  // The service has counted the waiting 0.1 already. Adding it again would give 1.1, which is
  // above both the known and the last shown 1, so the result stays at 1.
  expect(withWaitingWrites(answerLost, items, 1)).toEqual(answerLost)
  expect(withWaitingWrites({ ...order, id: 8, status: 'pending' }, items).status).toBe('accepted')
})
