/*
 * Checks how stored prices are read, which typed prices are sent, and how changed tier assignments
 * merge with existing ones.
 */
import { describe, expect, it } from 'vitest'
import { peopleByTier } from './binding'
import { changedPrice, readStoredPrices } from './prices'

describe('the prices of a product', () => {
  it('are read from both response formats, and the whole product’s price comes before that of a process step', () => {
    // `07_3` becomes `7_3_0` because its parts are read as numbers, but it isn't in force since
    // the original key differs. `8_1_0` belongs to another product and `note` isn't a price key,
    // so both are dropped.
    const prices = { '7_1_0': 0.358, '7_1_4': 2, '7_2_4': 3, '07_3': '1.2', '8_1_0': 9, note: 5 }
    const found = Object.fromEntries(readStoredPrices(7, { prices, rate_units: { '7_1_0': 2 } }))
    expect(found).toEqual({
      '7_1_0': { unit_price: '0.358', rate_unit: 'ton', isInForce: true },
      '7_2_0': { unit_price: '3', rate_unit: '', isInForce: false },
      '7_3_0': { unit_price: '1.2', rate_unit: '', isInForce: false },
    })
    // Without a `prices` property, the response itself is read as the price map.
    expect(readStoredPrices(7, { '7_1_0': 1 }).get('7_1_0')?.unit_price).toBe('1')
    expect(readStoredPrices(7, null).size).toBe(0)
  })

  it.each([
    ['an unchanged price', '0.50', '', []],
    ['an emptied field', '', '', []],
    ['a new price', '0.6', '', [{ unit_price: 0.6, rate_unit_id: null }]],
    ['another unit', '0.5', 'ton', [{ unit_price: 0.5, rate_unit_id: 2 }]],
    ['no price any more', '0', '', [{ unit_price: 0, rate_unit_id: null }]],
  ])('are sent only if they changed: %s', (_, unit_price, rate_unit, sent) => {
    // Prices are compared as numbers, so "0.50" equals this "0.5" and nothing is sent.
    const stored = { unit_price: '0.5', rate_unit: '' }
    expect(changedPrice(7, 1, { unit_price, rate_unit }, stored)).toEqual(
      sent.map((price) => ({ product_id: 7, tier_id: 1, ...price })),
    )
  })
})

it('sends all people of each tier after some were added, moved and removed', () => {
  const bound = new Map([
    [12, 1],
    [5, 1],
    [8, 2],
    [9, 3],
    [11, 4],
  ])
  // Person 8 moves from tier 2 to 1, and 20 joins tier 2. Removing 11 leaves tier 4 with an empty
  // list instead of dropping it.
  const chosen = new Map([
    [8, 1],
    [5, null],
    [11, null],
    [20, 2],
  ])
  expect(peopleByTier(bound, chosen)).toEqual([
    { tier_id: 1, user_ids: [8, 12] },
    { tier_id: 2, user_ids: [20] },
    { tier_id: 3, user_ids: [9] },
    { tier_id: 4, user_ids: [] },
  ])
})
