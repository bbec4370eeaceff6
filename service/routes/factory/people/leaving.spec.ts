/*
 * These tests check what ends, what stays and what is still owed when a worker leaves a factory.
 * Each starts with a freshly hired worker and his recorded work, then lets the boss end the
 * employment through leave(). The simulated clock matters throughout: at() moves it, and later
 * requests run at that time until it is moved again.
 */
import { beforeEach, expect, it } from 'vitest'
import type { Fields } from '../../../database'
import { useTestFactory, dataOf } from '../../../testService'

const { boss, at, hire } = useTestFactory(beforeEach, '2027-03-01 07:00')
let ming: Awaited<ReturnType<typeof hire>>

/** Two days of work at 100 yuan each. The second one is the last. */
beforeEach(async () => {
  const product = await dataOf(
    boss('POST', '/factory/products', { name: '垫片', unit: '个', unit_price: 0.5 }),
  )
  ming = await hire({ name: '小明' })
  // The records carry no date, so the clock decides their day. It stays at 17:00 on 2027-03-03,
  // where each test begins.
  for (const day of ['02', '03']) {
    at(`2027-03-${day} 17:00`)
    await dataOf(ming.request('POST', '/factory/records', { product_id: product.id, quantity: 200 }))
  }
})
/**
 * This is a function and not part of the setup, because a test may need open matters to exist
 * before the worker leaves.
 */
const leave = () => dataOf(boss('POST', '/exits', { user_id: ming.id, type: 'exit', date: '2027-03-03' }))

it('ends a former worker’s open matters or reports them to the boss', async () => {
  const agreed = {
    worker_id: ming.id,
    contract_type: 'labor',
    start_date: '2027-03-01',
    end_date: '2027-03-20',
  }
  await dataOf(boss('POST', '/factory/contracts', agreed))
  // One request starts before the last day and one after it. Only the earlier one still needs a
  // decision, which is why the list and the message below count one.
  for (const start_date of ['2027-03-02', '2027-03-10'])
    await dataOf(ming.request('POST', '/attendance/leave', { type: '事假', start_date }))
  await leave()
  // The one remaining member is the boss.
  expect(await dataOf(boss('GET', '/factory/dashboard'))).toMatchObject({ today_workers: 0, total_staff: 1 })
  expect((await dataOf(boss('GET', '/factory/contracts/expiring'))).list).toEqual([])
  const { list } = await dataOf(boss('GET', '/attendance/leave/list?status=pending'))
  expect(list.map(({ start_date }: Fields) => start_date)).toEqual(['2027-03-02'])
  const messages = (await dataOf(boss('GET', '/notifications'))).list as Fields[]
  expect(messages.map(({ summary }) => summary)).toContain('小明已离职，还有这些等您处理：请假 1 条。')
})

it('shows a former worker the same total on all his pages, including the factory’s wages', async () => {
  await leave()
  // His own work in the evening of the last day.
  const work = { settlement_mode: 'daily', amount_cents: 5000, work_date: '2027-03-03' }
  // He enters the work a day after leaving, but dates it to his last day at the factory.
  at('2027-03-04 18:00')
  await dataOf(ming.request('POST', '/independent/records', work))
  const read = (path: string) => dataOf(ming.request('GET', `/${path}`))
  const home = await read('independent/stats')
  // Two factory days of 100 and his own 50 make 250. His own work falls on a day already counted,
  // so there are still two work days.
  expect(home).toMatchObject({
    month_amount: '250.00',
    work_days: 2,
    breakdown: { factory: 200, total: 250 },
  })
  const { breakdown } = await read('bookkeeping/stats?month=2027-03')
  expect(breakdown.work).toMatchObject({ total: 250, factory: 200 })
  const report = (await dataOf(
    ming.request('GET', '/independent/reports?type=summary&year=2027&month=3'),
  )) as unknown
  expect(report).toMatchObject([
    { product_name: '新厂工资', record_type: 'factory', total_amount: 200 },
    { total_amount: 50 },
  ])
  const { totals } = await read('independent/reports?type=daily&year=2027&month=3')
  // Submissions count records, not days: two from the factory and one of his own.
  expect(totals).toMatchObject({ total_amount: 250, submission_count: 3 })
  const { salary_stats } = await read('independent/profile')
  expect(salary_stats.monthly).toEqual([{ year: 2027, month: 3, amount: 250, work_days: 2 }])
  const past = await read('salary/past')
  expect(past.list).toMatchObject([{ actual: 200, paid: false }])

  // The next month doesn't contain the factory's wages, but shows them as owed.
  at('2027-04-05 09:00')
  expect(await read('independent/stats')).toMatchObject({ month_amount: '0.00', factory_owed: 200 })
})

it('lets a founder delete the account only if the factory never had other members', async () => {
  await leave()
  // The worker is gone by now, but his exit record is enough for closeFactory to refuse.
  expect((await boss('POST', '/independent/delete-account')).message).toMatch('您的工厂有过其他成员')
  const { code } = await dataOf(boss('POST', '/factory/invite'))
  // Creating a factory is refused to anyone who still belongs to one, so this works only after
  // leave().
  await ming.request('POST', '/factory/create', { factory_name: '小明厂' })
  const own = await dataOf(ming.request('POST', '/factory/invite'))
  await dataOf(ming.request('POST', '/independent/delete-account'))
  expect((await ming.request('GET', '/factory/dashboard')).status).toBe(401)
  const check = async (inviteCode: string) =>
    (await boss('GET', `/factory/invite-codes/check?code=${inviteCode}`)).message
  // The second code is still found, but its factory was removed with the account. The message
  // therefore differs from that for an invalid code.
  expect([await check(code), await check(own.code)]).toEqual(['ok', '工厂不存在'])
})
