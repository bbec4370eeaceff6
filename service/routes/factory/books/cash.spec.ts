/*
 * Exercises the boss's petty cash through its endpoints: entries, transfers, accounts, delayed
 * entries, budgets and statistics. The helpers at the top wrap requests made as the boss, and each
 * test creates its own accounts. Categories and monthly totals are shared, so tests compare totals
 * with a reading taken beforehand instead of expecting fixed sums.
 */
import { beforeAll, expect, it } from 'vitest'
import { addDays, today } from '../../../clock'
import type { Fields } from '../../../database'
import { serveTests } from '../../../testService'

const { as } = serveTests(beforeAll)
const boss = as('13800000002')

/**
 * Drops the status, so tests that expect a refusal call `boss` directly.
 */
const read = async (path: string) => (await boss('GET', `/bookkeeping/${path}`)).data
const add = async (path: string, body: Fields) => (await boss('POST', `/bookkeeping/${path}`, body)).data
const newAccount = (name: string, initial_balance: number) =>
  add('accounts', { name, type: 'bank', initial_balance }) as Promise<{ id: number }>
/**
 * Looks in the full account list, which also contains archived accounts; the result is undefined
 * if the account is gone.
 */
const balanceOf = async ({ id }: { id: number }) =>
  (await read('accounts')).find((account: Fields) => account.id === id)?.current_balance
const category = async (name: string) =>
  (await read('categories')).find((each: Fields) => each.name === name).id as number
const month = () => read(`stats?period=month&date=${today().slice(0, 7)}`)

it('updates the balance and the month’s totals when an entry is added, changed or deleted', async () => {
  const [card, purse] = [await newAccount('测试卡', 100), await newAccount('零钱包', 20)]
  const before = await month()
  const bought = { type: 'expense', category_id: await category('购物'), account_id: card.id, note: '' }
  const { id } = await add('transactions', { ...bought, amount: 30.3 })
  // Exact comparison works because balances are kept in fen: 10000 - 3030 = 6970, shown as 69.7.
  expect(await balanceOf(card)).toBe(69.7)
  // The expected sum is added up in yuan as floating-point numbers, so it is compared only
  // approximately.
  expect((await month()).expense).toBeCloseTo(before.expense + 30.3, 6)

  // Changes amount and account together. The old effect must be undone on the card (69.7 + 30.3 =
  // 100) and the new one applied to the purse (20 - 10 = 10).
  await boss('PUT', `/bookkeeping/transactions/${id}`, { amount: 10, account_id: purse.id })
  expect([await balanceOf(card), await balanceOf(purse)]).toEqual([100, 10])
  expect((await month()).expense).toBeCloseTo(before.expense + 10, 6)
  expect((await read('overview')).expense).toBeCloseTo(before.expense + 10, 6)

  await boss('DELETE', `/bookkeeping/transactions/${id}`)
  expect([await balanceOf(card), await balanceOf(purse)]).toEqual([100, 20])
  expect(await month()).toEqual(before)
})

it('transfers the whole amount or nothing, and counts it neither as income nor as an expense', async () => {
  const [from, to, old] = [
    await newAccount('转出', 100),
    await newAccount('转入', 0),
    await newAccount('旧卡', 5),
  ]
  // Without the `hard` parameter this only archives the account, so its balance of 5 can still be
  // read at the end.
  await boss('DELETE', `/bookkeeping/accounts/${old.id}`)
  const before = await month()
  // The default key is built from target and amount, so two calls with the same arguments count as
  // one repeated request.
  const transfer = (target: { id: number }, amount: unknown, key = `${target.id}-${String(amount)}`) =>
    boss(
      'POST',
      '/bookkeeping/accounts/transfer',
      { from_account_id: from.id, to_account_id: target.id, amount },
      { 'idempotency-key': key },
    )
  // The cases are the same account on both sides, an archived target, a zero amount, and one fen
  // more than the balance.
  for (const refused of [transfer(from, 1), transfer(old, 1), transfer(to, 0), transfer(to, 100.01)])
    expect((await refused).status).toBe(400)
  expect((await transfer(to, 100)).status).toBe(200)
  // Repeats the request with the same key, as a client does after losing the response. It succeeds
  // although the source is now empty, and the balances below show that the money moved once.
  expect((await transfer(to, 100)).status).toBe(200)
  expect([await balanceOf(from), await balanceOf(to), await balanceOf(old)]).toEqual([0, 100, 5])
  expect(await month()).toEqual(before)
})

it('keeps the balance when an account is renamed, and refuses a counted balance that is based on an outdated one', async () => {
  const account = await newAccount('工资卡', 100)
  const change = (body: Fields) => boss('PUT', `/bookkeeping/accounts/${account.id}`, body)
  await add('transactions', {
    type: 'income',
    amount: 50,
    category_id: await category('其他收入'),
    account_id: account.id,
  })
  // No balance is sent, so the current 150 must survive; falling back to the opening 100 would
  // lose the income.
  await change({ name: '新卡' })
  expect(await balanceOf(account)).toBe(150)
  // The snapshot names the balance from before the income of 50. Accepting it would overwrite an
  // entry that the boss hadn't seen when counting.
  const stale = await change({ initial_balance: 90, expected_snapshot: { initial_balance: 100 } })
  expect(stale.status).toBe(409)
  await change({ initial_balance: 90, expected_snapshot: { initial_balance: 150 } })
  expect(await balanceOf(account)).toBe(90)
})

it('stores delayed entries on their own day, even if the account has been archived since', async () => {
  const account = await newAccount('备用金', 100)
  const yesterday = addDays(today(), -1)
  const entry = { type: 'expense', category_id: await category('购物'), account_id: account.id, amount: 5 }
  // Marks the entry as made an hour ago, when the account wasn't archived yet.
  const entered = { entered_at: String(Date.now() - 3_600_000) }
  await boss('DELETE', `/bookkeeping/accounts/${account.id}`)
  // Without that header the account's present state counts, so the archived account is refused.
  expect((await boss('POST', '/bookkeeping/transactions', entry)).status).toBe(400)
  const late = await boss(
    'POST',
    '/bookkeeping/transactions',
    { ...entry, transaction_date: yesterday },
    entered,
  )
  // Only a day was sent and the service adds a time, so just the first ten characters are
  // compared.
  expect(late.data.transaction_date.slice(0, 10)).toBe(yesterday)
  expect(await balanceOf(account)).toBe(95)
})

it('shows how much of a budget is spent, with equal totals by day and by category', async () => {
  const [account, education] = [await newAccount('学费卡', 1000), await category('教育')]
  const budget = await add('budgets', { category_id: education, amount: 100, period: 'monthly' })
  expect(budget).toMatchObject({ category_name: '教育', spent: 0, is_over_budget: false })
  // A second budget for the same category and period is refused, even with a different amount.
  const again = { category_id: education, amount: 5, period: 'monthly' }
  expect((await boss('POST', '/bookkeeping/budgets', again)).status).toBe(400)
  const lesson = { type: 'expense', category_id: education, account_id: account.id }
  // One fen above the limit of 100, the smallest amount that exceeds it.
  await add('transactions', { ...lesson, amount: 100.01 })
  const [mine] = (await read('budgets?period=monthly')).filter(({ id }: Fields) => id === budget.id)
  expect(mine).toMatchObject({ spent: 100.01, is_over_budget: true })

  for (const period of ['day', 'week', 'month', 'year']) {
    // Cuts the date to the precision of the period: seven characters for a month, four for a year,
    // and the full ten for a day or week.
    const query = `period=${period}&date=${today().slice(0, { month: 7, year: 4 }[period] ?? 10)}`
    const { expense } = await read(`stats?${query}`)
    const added = (rows: Fields[], field: string) =>
      rows.reduce((total, row) => total + Number(row[field]), 0)
    expect(added(await read(`stats/trend?${query}`), 'expense')).toBeCloseTo(expense, 6)
    expect(added(await read(`stats/category?${query}`), 'total')).toBeCloseTo(expense, 6)
  }
})

// The account and entry endpoints check the role of boss and no rights, so granting someone a
// right doesn't open them.
it('is only accessible to the boss', async () => {
  const finance = as('13800000005')
  for (const path of ['accounts', 'transactions', 'budgets', 'overview', 'stats?period=day'])
    expect((await finance('GET', `/bookkeeping/${path}`)).status).toBe(403)
})
