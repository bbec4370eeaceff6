/*
 * Checks the pure rules behind the payments page: how debts are grouped by payer, which amounts
 * are accepted, and how a selection survives the trip through a link's query. Records carry only
 * the fields that the calculation reads, and amounts are in fen unless they are typed text.
 */
import { expect, it } from 'vitest'
import { faultIn } from '@/ui/forms/faults'
import type { LocationQuery } from 'vue-router'
import type { WorkPlace } from '@/core/model/independent'
import { monthAfter, monthOf } from '@/core/format/dates'
import { blankCollection, payersOf, wrongInCollection } from './collection'
import { linkToCollection, readCollectionLink } from './collectionLink'

const place = (id: number, status: WorkPlace['status']): WorkPlace => ({
  id,
  kind: 'project',
  name: `工地${id}`,
  status,
})

// Place 2 owes 100 + 250 = 350 and stays although it has ended; place 3 has ended without debt and
// drops out.
it('lists payers by debt, and archived places only while they owe something', () => {
  const places = [place(1, 'active'), place(2, 'ended'), place(3, 'ended'), place(4, 'active')]
  const open = [
    { id: 11, place_id: 2, unpaid_cents: 100 },
    { id: 12, place_id: 4, unpaid_cents: 300 },
    { id: 13, place_id: 2, unpaid_cents: 250 },
  ]
  const owed = (payers: ReturnType<typeof payersOf>) => payers.map(({ id, owedFen }) => [id, owedFen])
  expect(owed(payersOf(places, open))).toEqual([
    [2, 350],
    [4, 300],
    [1, 0],
  ])
  expect(owed(payersOf([], [{ id: 14, unpaid_cents: 80 }]))).toEqual([[0, 80]])
})

// 45_000 fen is exactly 450 yuan, which is still allowed; one fen more is not. An undefined total
// falls back to Infinity, so the same amount passes.
it.each([
  ['450', 45_000, undefined],
  ['12abc', 45_000, '请输入收款金额'],
  ['450.01', 45_000, '超出所选工地未结合计 ¥450.00元，请核对金额或改选工地'],
  ['450.01', undefined, undefined],
])('validates an amount of %s when %s fen are unpaid', (amount, owed, wrong) => {
  const payer = { id: 1, name: '', kind: 'project', owedFen: 0, otherDebts: [] }
  expect(faultIn(wrongInCollection({ ...blankCollection(), amount }, payer, owed))?.text).toBe(wrong)
})

it('keeps place, amount, record and month in a link to the page', () => {
  const before = monthAfter(monthOf(), -1)
  const { query } = linkToCollection({ id: null, month: before, owedFen: 1050, recordId: 9 })
  expect(query).toEqual({ open: '1', place_id: '0', amount: '10.50', record_id: '9', month: before })
  // Reading goes through Number, so '10.50' loses its zero. The month is not part of the result.
  expect(readCollectionLink(query)).toEqual({ placeId: 0, amount: '10.5', recordId: 9, opens: true })

  expect(linkToCollection({ id: 7, month: monthOf(), owedFen: 0 }).query).toEqual({
    open: '1',
    place_id: '7',
    work: 'time',
  })
})

// Only digits count as an id. The array fails too, because it becomes the text '1,2'.
it.each<LocationQuery>([
  {},
  { place_id: '' },
  { place_id: '-1' },
  { place_id: '1.5' },
  { place_id: ['1', '2'] },
])('ignores a link without a valid place: %o', (query) => expect(readCollectionLink(query)).toBeUndefined())
