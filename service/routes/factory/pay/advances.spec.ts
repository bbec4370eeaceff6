/*
 * Follows wage advances through the HTTP routes, from a worker's request through the boss's
 * decision to the deduction on a statement. The tests act as two users and compare figures before
 * and after a step, so they don't depend on the amounts already in the test data. The order of
 * generating, approving and settling matters, as an advance counts as deducted only once the
 * statement is approved.
 */
import { beforeEach, expect, it } from 'vitest'
import { addDays, today } from '../../../clock'
import type { Fields } from '../../../database'
import { acceptInvitation, serveTests } from '../../../testService'

const { as } = serveTests(beforeEach)
const [boss, worker] = [as('13800000002'), as('13800000003')]
let me: number
const month = today().slice(0, 7)
/**
 * Day 28 plus four lands in the following month whatever the length: 28 February leads to 4 March
 * at the latest, and a month of 31 days to the 1st.
 */
const nextMonth = addDays(`${month}-28`, 4).slice(0, 7)

beforeEach(async () => {
  // The worker's id is taken from his first output record, so the test data must hold at least
  // one.
  me = (await worker('GET', '/factory/records')).data.list[0].user_id
})

const path = '/factory/borrowing-requests'
/**
 * The amount is typed unknown so that the validation test can send text and negative values.
 */
const requestAdvance = async (amount: unknown, deduct_month = month) =>
  await worker('POST', path, { amount, note: null, deduct_month })
const decide = (id: number, status: string, who = boss) => who('POST', `${path}/${id}/approve`, { status })
/**
 * Gives undefined if the worker has no statement for that month, so a test must have one before
 * reading its fields.
 */
const statement = async (of = month): Promise<Fields> =>
  (await boss('GET', `/factory/salaries?month=${of}&pageSize=100`)).data.list.find(
    ({ user_id }: Fields) => user_id === me,
  )
const statusOf = async (id: number) =>
  (await worker('GET', `${path}/my`)).data.list.find((row: Fields) => row.id === id).status

it('deducts an approved advance once, from an open statement', async () => {
  // Books output first, so that the generated statement has wages to deduct from.
  await worker('POST', '/factory/records', {
    product_id: (await worker('GET', '/worker/products')).data.list[0].id,
    quantity: 1000,
  })
  await boss('POST', '/factory/salaries/generate', { month })
  const before = Number((await statement()).borrow_deduct)
  const { id } = (await requestAdvance('10.50')).data
  // A request that is still undecided must not touch the statement.
  expect((await statement()).borrow_deduct).toBe(before)
  expect((await decide(id, 'approved', worker)).status).toBe(403)
  await decide(id, 'approved')
  // The repeated approval is deliberate: the deduction below must still be 10.5 and not 21, and a
  // later rejection must conflict.
  await decide(id, 'approved')
  expect((await decide(id, 'rejected')).status).toBe(409)
  expect((await statement()).borrow_deduct).toBe(before + 10.5)
  const open = await statement()
  // Although listed twice, it is approved once.
  const settled = await boss('POST', '/salary/report/approve', { ids: [open.id, open.id] })
  expect([settled.data.count, await statusOf(id)]).toEqual([1, 'deducted'])
  // The open statement already contained the deduction, so approving it must not take the money
  // off again.
  expect((await statement()).net_amount).toBe(open.net_amount)
  await boss('POST', '/salary/other-income/batch', {
    // Although listed twice, he is paid once.
    user_ids: [me, me],
    year: Number(nextMonth.slice(0, 4)),
    month: Number(nextMonth.slice(5)),
    amount: 100,
    description: '加班',
  })
  // The next month must show the extra income of 100 once and nothing of the advance, which was
  // used up in this month.
  const next = (await worker('GET', `/factory/salaries/preview?user_id=${me}&month=${nextMonth}`)).data
  expect([next.other_income, next.borrow_deduct]).toEqual([100, 0])
})

it('deducts an advance from the approved statement rather than from a draft', async () => {
  await worker('POST', '/factory/records', {
    product_id: (await worker('GET', '/worker/products')).data.list[0].id,
    quantity: 1000,
  })
  const { id } = (await requestAdvance('10.50')).data
  await decide(id, 'approved')
  await boss('POST', '/factory/salaries/generate', { month })
  const open = await statement()
  // At least 10.5, because the statement may carry other advances too. Generating it leaves the
  // advance at 'approved'.
  expect([Number(open.borrow_deduct) >= 10.5, await statusOf(id)]).toEqual([true, 'approved'])
  await boss('POST', '/salary/report/approve', { ids: [open.id] })
  expect(await statusOf(id)).toBe('deducted')
})

it('deducts an advance from the last wages if the worker leaves before its month', async () => {
  const [product] = (await worker('GET', '/worker/products')).data.list
  await worker('POST', '/factory/records', { product_id: product.id, quantity: 1000 })
  await boss('POST', '/factory/salaries/generate', { month })
  // The advance is set for next month, so at first it leaves this month's statement alone.
  await decide((await requestAdvance('10.50', nextMonth)).data.id, 'approved')
  const before = (await statement()).borrow_deduct as number
  await boss('POST', '/exits', { user_id: me, type: 'exit' })
  const last = await statement()
  // Leaving brings the later deduction forward into the last statement; comparing closely allows
  // for floating-point addition.
  expect(last.borrow_deduct).toBeCloseTo(before + 10.5)
  await boss('PUT', `/exits/${me}/reemploy`)
  await acceptInvitation(worker)
  // Once the worker is back, the advance returns to its own month and the statement to its earlier
  // figure.
  expect((await statement()).borrow_deduct).toBe(before)
})

it('accepts only a valid amount and a month that is still to be paid', async () => {
  const messages = []
  // The first three pairs have no month, so the default applies and only the amount can be at
  // fault. The last two have a valid amount with a month long past or far ahead.
  for (const [amount, of] of [[0], ['-5'], ['x'], [5, '2020-01'], [5, '2999-01']] as const)
    messages.push((await requestAdvance(amount, of)).message)
  expect(messages).toEqual([...Array(3).fill('请输入有效金额'), ...Array(2).fill('请选择扣款月')])
})

it('shows a worker only his own requests and updates the figures after each decision', async () => {
  const before = (await boss('GET', `${path}/stats`)).data
  const { id } = (await requestAdvance(300)).data
  const { data: withRequest } = await boss('GET', `${path}/stats`)
  expect(withRequest.pendingAmount).toBe(before.pendingAmount + 300)
  await boss('POST', `${path}/${id}/approve`, { status: 'rejected', reason: '上月未还清' })
  // Apart from one more rejection all figures must be as before, which also proves that the 300
  // has left the pending amount.
  expect((await boss('GET', `${path}/stats`)).data).toEqual({
    ...before,
    rejectedCount: before.rejectedCount + 1,
  })
  const { list } = (await worker('GET', path)).data
  expect(new Set(list.map(({ user_id }: Fields) => user_id))).toEqual(new Set([me]))
  // Relies on the newest request coming first in the list.
  expect(list[0].reject_reason).toBe('上月未还清')
})
