/*
 * Checks what `remainderAfter` leaves of an older write once a newer one exists. Each row of the
 * table holds two writes as the user would cause them and the expected remainder. The test
 * compares them in order of time, then swaps their times to show that an older write never reduces
 * a newer one.
 */
import { expect, it } from 'vitest'
import { remainderAfter } from './facts'

type Write = [method: string, url: string, data?: object]
/**
 * Builds only what the comparison reads. There is no `subject`, so the facts come from the address
 * and the data alone.
 */
const change = ([method, url, data]: Write, createdAt: number) => ({
  payload: { method, url, data },
  createdAt,
})
const after = (older: Write, newer: Write) => remainderAfter(change(older, 1), change(newer, 2))

/**
 * This address and the next one both yield the subject "staff/7", so a salary sent to either is
 * the same value.
 */
const staff = '/factory/staff/7'
const salaryDesk = '/factory/3/fixed-salary-employees/7'
const tier = (id: number, of = 'prices') => `/factory/3/salary-tiers/${id}/${of}`
/**
 * A row as the wizard sends it, with the tier in the row. The tier's own address carries the tier
 * in the URL and the product as `id`. Both give the fact "prices/5 :2" for product 5 in tier 2, so
 * only that row is dropped and the one for tier 1 stays.
 */
const price = (tier_id: number, unit_price = 1) => ({ tier_id, unit_price })

// An expected `{}` means that nothing is left to send, and `undefined` that the older write stays
// as it is. Mixing them up would lose a write: the second of two equal payments must not cancel
// the first, so that row expects `undefined`.
it.each<[string, Write, Write, object | undefined]>([
  [
    'a salary set on the pay page, then in the roster',
    ['put', salaryDesk, { monthly_salary: 8200 }],
    ['put', staff, { monthly_salary: 9300, name: 'M' }],
    {},
  ],
  [
    'a salary edited with other fields, then alone',
    ['put', staff, { monthly_salary: 1, name: 'M', expected_snapshot: { monthly_salary: 0, name: 'N' } }],
    ['put', salaryDesk, { monthly_salary: 2 }],
    { left: { monthly_salary: 2, name: 'M', expected_snapshot: { name: 'N' } } },
  ],
  [
    'a name with the old price, then a new price',
    [
      'put',
      '/factory/products/5',
      { name: 'M', unit_price: 1, unit: '件', expected_snapshot: { name: 'N' } },
    ],
    ['post', '/product-prices/batch', { prices: [{ product_id: 5, unit_price: 3 }] }],
    { left: { name: 'M', unit_price: 3, unit: '件', expected_snapshot: { name: 'N' } } },
  ],
  [
    'a salary, then an edit that sends it unchanged',
    ['put', staff, { monthly_salary: 1, name: 'M', expected_snapshot: { monthly_salary: 0 } }],
    ['put', staff, { monthly_salary: 1, name: 'O', expected_snapshot: { name: 'M' } }],
    { left: { monthly_salary: 1, name: 'O', expected_snapshot: { monthly_salary: 0 } } },
  ],
  [
    'a transfer to a team, then an assignment to another',
    ['post', `${staff}/transfer`, { toGroupId: 1 }],
    ['post', '/factory/groups/2/assign', { userId: 7 }],
    {},
  ],
  [
    'prices set in the wizard, then one of them in its tier',
    ['post', '/salary-rate/tier-prices', { product_id: 5, prices: [price(1), price(2)] }],
    ['put', tier(2), { prices: [{ id: 5, unit_price: 3 }] }],
    { left: { product_id: 5, prices: [price(1)] } },
  ],
  [
    'all members of a tier, then a new member',
    ['post', tier(1, 'bind-employees'), { user_ids: [7, 8] }],
    ['post', '/salary-rate/bindings', { user_id: 9, tier_id: 1 }],
    { left: { user_ids: [7, 8, 9] } },
  ],
  [
    'all members of a tier, then a move to another tier',
    ['post', tier(1, 'bind-employees'), { user_ids: [7, 8] }],
    ['post', '/salary-rate/bindings/batch', { user_ids: [7], tier_id: 2 }],
    { left: { user_ids: [8] } },
  ],
  [
    'a new member of a tier, then all members without him',
    ['post', '/salary-rate/bindings', { user_id: 9, tier_id: 1 }],
    ['post', tier(1, 'bind-employees'), { user_ids: [7] }],
    {},
  ],
  [
    'a decision, then another on the same request',
    ['post', '/attendance/leave/4/approve', { status: 'approved' }],
    ['post', '/attendance/leave/4/approve', { status: 'rejected' }],
    {},
  ],
  [
    'a payment, then another for the same debt',
    ['post', '/factory/sales-receivables/4/receive', { amount: 100 }],
    ['post', '/factory/sales-receivables/4/receive', { amount: 100 }],
    undefined,
  ],
  [
    'a salary, then that of another person',
    ['put', salaryDesk, { monthly_salary: 1 }],
    ['put', '/factory/staff/8', { monthly_salary: 2 }],
    undefined,
  ],
])('reduces an older write to what a newer one leaves of it: %s', (_, older, newer, left) => {
  expect(after(older, newer)).toEqual(left)
  // Here the older write has time 2 and the newer one time 1, so the check of `createdAt` ends the
  // comparison before any facts are read.
  expect(remainderAfter(change(newer, 2), change(older, 1))).toBeUndefined()
})
