/*
 * Checks which text values `readJson` converts, going by field name and by the form of the value,
 * and which it must leave alone.
 */
import { expect, it } from 'vitest'
import { readJson } from './readJson'

// `need_change_password` and `totalValue` are recognised by their first word, the other numeric
// fields by their last. 16:00 UTC on 1 January is midnight on 2 January in China, hence the later
// day.
it.each([
  [
    'flags',
    { paid: '0', is_read: '1', need_change_password: '0', activity_active: '0', force_relogin: '0' },
    { paid: 0, is_read: 1, need_change_password: 0, activity_active: 0, force_relogin: 0 },
  ],
  [
    'ids',
    { id: '7', user_id: '12', placeId: '3', user_ids: ['4', '5'] },
    { id: 7, user_id: 12, placeId: 3, user_ids: [4, 5] },
  ],
  [
    'amounts',
    { unit_price: '-1.50', amountCents: '120', totalValue: '9.5' },
    { unit_price: -1.5, amountCents: 120, totalValue: 9.5 },
  ],
  [
    'days',
    {
      sale_date: '2027-01-02T00:00:00',
      businessDate: '2027-01-01T16:00:00.000Z',
      deadline: '2027-01-02T00:00:00+08:00',
    },
    { sale_date: '2027-01-02', businessDate: '2027-01-02', deadline: '2027-01-02' },
  ],
])('converts %s that are sent as text', (_, sent, read) => {
  expect(readJson(JSON.stringify({ data: [sent] }, null, 1))).toEqual({ data: [read] })
})

// Some names here are numeric, but their values aren't converted: "007" has leading zeros, and the
// 20 digits of `request_id` would be rounded. `start_date` stays because 08:30 isn't midnight.
it('keeps other text unchanged', () => {
  const texts = {
    name: '304',
    phone: '13800000001',
    spec: '6063',
    code: '0012',
    order_id: '007',
    batchId: '20270102',
    request_id: '12345678901234567890',
    bom_enabled: '1',
    created_at: '2027-01-02T00:00:00',
    start_date: '2027-01-02T08:30:00',
    note: '"id":"5"',
  }
  expect(readJson(JSON.stringify(texts))).toEqual(texts)
})

// `completed_at` stays null because only the names in `LISTS` become empty lists.
it('reads null as an empty list where a record holds one', () => {
  const sent = { steps: [{ prerequisites: null, completed_at: null }], pack: { added: null, removed: [1] } }
  const read = { steps: [{ prerequisites: [], completed_at: null }], pack: { added: [], removed: [1] } }
  expect(readJson(JSON.stringify(sent))).toEqual(read)
})

it('returns undefined for invalid JSON', () => expect(readJson('<html>')).toBeUndefined())
