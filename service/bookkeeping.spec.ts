/*
 * Sends requests to the bookkeeping and borrowing routes as several users, and checks statuses and
 * computed amounts. `serveTests` is called once, so the tests share its `as`. The first test
 * therefore compares totals before and after its writes, while the loan test expects exact results
 * and needs a user without other loans.
 */
import { beforeAll, expect, it } from 'vitest'
import type { BorrowingEntry } from '../src/core/model/bookkeeping'
import { monthAfter, monthOf, today } from './clock'
import { type TestRequest, serveTests } from './testService'

const { as } = serveTests(beforeAll)
const worker = as('13800000001')

const categories = async (request: TestRequest) =>
  (await request('GET', '/bookkeeping/categories')).data as { id: number; name: string }[]
const thisMonth = async () =>
  (await worker('GET', `/bookkeeping/list?month=${today().slice(0, 7)}&scope=personal`)).data
const balance = async () => (await worker('GET', '/bookkeeping/balance')).data.current_balance as number

it("adds the user's own income and expenses to the month and the balance", async () => {
  // The awaits run one after another, and both totals must be read before the first write, because
  // the later checks use the differences.
  const [known, before, month] = [await categories(worker), await balance(), await thisMonth()]
  const named = (name: string) => known.find((category) => category.name === name)!.id
  await worker('POST', '/bookkeeping/expense', { category_id: named('餐饮'), amount: 12.35 })
  await worker('POST', '/bookkeeping/income', { category_id: named('兼职'), amount: 100 })
  // This category was just accepted for an income, so as an expense it must be refused.
  const misplaced = { category_id: named('兼职'), amount: 5 }
  expect((await worker('POST', '/bookkeeping/expense', misplaced)).status).toBe(400)
  // The refused 5 must not count: 100 - 12.35 = 87.65. Decimal amounts aren't exact in floating
  // point, hence the tolerance.
  expect(await balance()).toBeCloseTo(before + 87.65, 6)
  const after = await thisMonth()
  expect(after.month_income - month.month_income).toBeCloseTo(100, 6)
  expect(after.month_expense - month.month_expense).toBeCloseTo(12.35, 6)
  expect(after.days[0].date).toBe(today())
})

it("changes the icon of a built-in category, but doesn't rename or delete it", async () => {
  const { id } = (await categories(worker))[0]!
  // The request succeeds as a whole: the new icon is stored, while the new name is ignored without
  // an error.
  const changed = await worker('PUT', `/bookkeeping/categories/${id}`, { name: '吃喝', icon: '🍔' })
  expect(changed.data).toMatchObject({ name: '餐饮', icon: '🍔' })
  expect((await worker('DELETE', `/bookkeeping/categories/${id}`)).status).toBe(400)
  const other = as('13800000009')
  expect((await other('PUT', `/bookkeeping/categories/${id}`, { icon: '🍕' })).status).toBe(404)
})

it('accepts a queued expense whose category was deleted meanwhile, and returns its key', async () => {
  const { id } = (await worker('POST', '/bookkeeping/categories', { name: '夜宵', type: 'expense' })).data
  const supper = { category_id: id, amount: '8' }
  // The entry claims to be an hour old, so its time lies before the deletion below. The same body
  // without these headers gets status 400.
  const entered = { 'idempotency-key': 'supper', entered_at: String(Date.now() - 3_600_000) }
  await worker('DELETE', `/bookkeeping/categories/${id}`)
  expect((await worker('POST', '/bookkeeping/expense', supper)).status).toBe(400)
  await worker('POST', '/bookkeeping/expense', supper, entered)
  const { items } = (await thisMonth()).days[0]
  expect(items).toContainEqual(
    expect.objectContaining({ category_name: '夜宵', amount: 8, idempotency_key: 'supper' }),
  )
})

it('counts a monthly salary only after its month has begun', async () => {
  const manager = as('13800000004')
  const earned = async (month: string) =>
    (await manager('GET', `/bookkeeping/list?month=${month}`)).data.month_income as number
  expect(await earned(monthOf(today()))).toBeGreaterThan(0)
  expect(await earned(monthAfter(monthOf(today())))).toBe(0)
})

it('settles loans by money lent to the same person, the oldest first', async () => {
  const own = as('13800000009')
  // Without a date, a loan is due today, which already counts as due (已到期) in the checks below.
  const note = async (type: string, counterparty: string, amount: number, due_date = today()) =>
    (await own('POST', '/borrowing', { type, counterparty, amount, due_date })).data.id as number
  const statuses = async () => {
    const { list } = (await own('GET', '/borrowing')).data as { list: BorrowingEntry[] }
    return Object.fromEntries(list.map(({ id, status, open_amount }) => [id, `${status} ${open_amount}`]))
  }
  // The loans are created one by one, so that their order is certain.
  const [first, second, other] = [
    await note('借入', '老王', 500, '2026-01-05'),
    await note('借入', '老王', 200),
    await note('借入', '小李', 80),
  ]
  // The 600 settle the first 500 and then 100 of the 200, which leaves 100 open. The 80 of another
  // person stay untouched.
  const back = await note('借出', '老王', 600)
  expect(await statuses()).toEqual({
    [first]: '已结清 0',
    [second]: '已到期 100',
    [other]: '已到期 80',
    [back]: '已结清 0',
  })
  expect((await own('GET', '/borrowing/overdue')).data.total).toBe(2)
  // The amount beyond the loans counts as lent.
  await own('PUT', `/borrowing/${back}`, { amount: 750.5 })
  // Now 750.5 cover both loans of 700 together, and 50.5 remain open on the lent side.
  expect(await statuses()).toMatchObject({ [second]: '已结清 0', [back]: '已到期 50.5' })
})
