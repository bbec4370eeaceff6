/*
 * Checks what the record forms restore from earlier entries: the kind of pay, the place and the
 * product. Some tests write to `localStorage` directly, to imitate values that the remember
 * functions would refuse or that no longer fit the list.
 */
import { beforeEach, expect, it } from 'vitest'
import {
  preferredRecordMode,
  rememberPlaceId,
  rememberProduct,
  rememberRecordMode,
  restoreLastPlace,
  restoreLastProduct,
} from './recordMemory'

// A remembered mode takes precedence over the worker's pay, so one left by another test would
// change the results.
beforeEach(() => localStorage.clear())

it("selects the last used kind of pay, or the one that fits the worker's pay", () => {
  expect(['hourly', 'daily', 'monthly', 'piece', null].map(preferredRecordMode)).toEqual([
    'hourly',
    'monthly',
    'monthly',
    'piece',
    'piece',
  ])
  rememberRecordMode('weight')
  rememberRecordMode('yearly')
  expect(preferredRecordMode('daily')).toBe('weight')
  // This bypasses the check in `rememberRecordMode` and shows that reading checks the mode again.
  localStorage.setItem('tlx_last_record_mode', 'yearly')
  expect(preferredRecordMode('daily')).toBe('monthly')
})

it('restores the last place unless it is archived', () => {
  const places = [{ id: '15' }, { id: 16, status: 'ended' }]
  rememberPlaceId('15')
  expect(restoreLastPlace(places)).toBe(places[0])
  expect(restoreLastPlace(null)).toBeNull()
  rememberPlaceId(16)
  expect(restoreLastPlace(places)).toBeNull()
  // Restoring only skips an archived place; its id stays stored.
  expect(localStorage.getItem('tlx_last_place_id')).toBe('16')
  for (const none of [0, 2.5, null, 'x']) {
    // A valid id is stored first each time, so that the null below proves a deletion.
    rememberPlaceId(15)
    rememberPlaceId(none)
    expect(localStorage.getItem('tlx_last_place_id')).toBeNull()
  }
})

it('finds the last product by name when the stored id is from another list', () => {
  const products = [
    { id: 1, product_name: '法兰打磨' },
    { id: 2, product_name: '轴套车削' },
  ]
  expect(restoreLastProduct(products)).toBeUndefined()
  rememberProduct(2, '轴套车削')
  expect(restoreLastProduct(products)).toBe(products[1])
  // Only the first of the two id keys changes. It is read first, no product has the id 900, and so
  // the name decides.
  localStorage.setItem('lastUsedProductId', '900')
  expect(restoreLastProduct(products)).toBe(products[1])
  expect(restoreLastProduct(products.slice(0, 1))).toBeUndefined()
})
