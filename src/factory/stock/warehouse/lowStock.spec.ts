/*
 * Checks which alerts are shown and which dismissals are kept when new rows arrive.
 */
import { expect, it } from 'vitest'
import { alertsLeft, dismissalKey, dismissalsLeft } from './lowStock'

const short = (fields = {}) => ({
  material_id: 7,
  warehouse_id: 2,
  material_name: '铆钉',
  quantity: 4,
  threshold: 10,
  shortage: 6,
  ...fields,
})
/**
 * The key joins material, warehouse and threshold; the stored time doesn't affect these checks.
 */
const dismissed = { [dismissalKey(short())]: 1 }

it('hides a dismissed alert, but not for another warehouse or threshold', () => {
  expect(dismissed).toEqual({ '7:2:10': 1 })
  const others = [short({ warehouse_id: 3 }), short({ threshold: 12 })]
  expect(alertsLeft([short(), ...others], dismissed)).toEqual(others)
})

// A quantity of 10 isn't below 10, so that dismissal ends. With threshold 12 the place is still
// listed and '7:2:10' isn't settled, so the old dismissal stays.
it.each([
  ['is at its threshold again', [short({ quantity: 10 })], {}],
  ['is not listed any more', [short({ warehouse_id: 3 })], {}],
  ['is still short', [short()], dismissed],
  ['has another threshold', [short({ threshold: 12 })], dismissed],
])('updates the dismissal of an item that %s', (_, rows, left) =>
  expect(dismissalsLeft(rows, dismissed)).toEqual(left),
)
