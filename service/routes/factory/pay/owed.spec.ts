/*
 * Plays through whole wage histories over the API and compares what different endpoints report at
 * each stage. The tests move the clock with at, report output, settle months and let people leave,
 * so the order of steps is part of each scenario: the same work counts for another month once its
 * own month is settled. Expected amounts follow from round wages, such as 100 yuan a day.
 */
import { beforeEach, expect, it } from 'vitest'
import type { Fields } from '../../../database'
import { useTestFactory, dataOf, settleMonth } from '../../../testService'

/** The boss and the worker must see the same amounts owed. */
const { boss, at, hire } = useTestFactory(beforeEach, '2027-03-01 07:00')

const ADVANCES = '/factory/borrowing-requests'

it('shows the rest of an advance with the month that deducts it, or that no wages are left', async () => {
  const packer = await hire({ daily_salary: 100 })
  // Uses product_id, which is declared further down, so it must not be called before the product
  // exists.
  const work = async (day: string) => {
    at(`${day} 18:00`)
    await dataOf(packer.request('POST', '/factory/records', { product_id, quantity: 1 }))
  }
  const { id: product_id } = await dataOf(boss('POST', '/factory/products', { name: '垫片', unit: '个' }))
  const lend = async (amount: number, deduct_month: string) => {
    const { id } = await dataOf(packer.request('POST', ADVANCES, { amount, deduct_month }))
    return { id, answer: await boss('POST', `${ADVANCES}/${id}/approve`, { status: 'approved' }) }
  }
  await work('2027-03-02')
  const { id } = await lend(250, '2027-03')
  /** The remaining amount and its month, as the boss and the worker see them. */
  const owedAmounts = async (users = [boss, packer.request]) => {
    const lists = await Promise.all(users.map((request) => dataOf(request('GET', ADVANCES))))
    const rows = lists.map(({ list }) => list.find((row: Fields) => row.id === id))
    return rows.map(({ left_amount, deduct_month }) => [left_amount, deduct_month])
  }
  // During March the whole advance is shown as owed, although 100 yuan have already been earned.
  expect(await owedAmounts()).toEqual(Array(2).fill([250, '2027-03']))
  at('2027-04-01 09:00')
  // Once March is over, its 100 yuan count against the advance: 250 − 100 = 150 move to April,
  // even before March is settled.
  expect(await owedAmounts()).toEqual(Array(2).fill([150, '2027-04']))
  await settleMonth(boss, '2027-03')
  // Settling March confirms the same figures and must not deduct the 100 yuan a second time.
  expect(await owedAmounts()).toEqual(Array(2).fill([150, '2027-04']))
  await work('2027-04-02')
  // Requested before the exit but left undecided, so that its approval can be tried afterwards.
  const secondAdvance = await dataOf(
    packer.request('POST', ADVANCES, { amount: 50, deduct_month: '2027-05' }),
  )
  await dataOf(boss('POST', '/exits', { user_id: packer.id, type: 'exit' }))
  // April's single day repays 100 of the 150. The other 50 have no month, because no further wages
  // will come.
  expect(await owedAmounts([boss])).toEqual([[50, null]])
  await settleMonth(boss, '2027-04')
  expect(await owedAmounts([boss])).toEqual([[50, null]])
  // The first advance already exceeds the remaining wages, so nothing is left to repay this one
  // and approval is refused.
  const answer = await boss('POST', `${ADVANCES}/${secondAdvance.id}/approve`, { status: 'approved' })
  expect([answer.status, answer.message]).toEqual([400, expect.stringContaining('已离职')])
})

it('shows the boss before approval whether any wages are left to repay the advance', async () => {
  const { id: product_id } = await dataOf(boss('POST', '/factory/products', { name: '垫片', unit: '个' }))
  const answers = []
  // The two runs differ only in whether the person has worked one day, worth 100 yuan, before
  // leaving.
  for (const days of [0, 1]) {
    const packer = await hire({ daily_salary: 100 })
    if (days) await dataOf(packer.request('POST', '/factory/records', { product_id, quantity: 1 }))
    const { id } = await dataOf(packer.request('POST', ADVANCES, { amount: 50, deduct_month: '2027-04' }))
    await dataOf(boss('POST', '/exits', { user_id: packer.id, type: 'exit' }))
    // Read before the approval is tried: a month of null must announce the refusal, and a named
    // month the success.
    const { list } = await dataOf(boss('GET', ADVANCES))
    const { deduct_month } = list.find((row: Fields) => row.id === id)
    const { status } = await boss('POST', `${ADVANCES}/${id}/approve`, { status: 'approved' })
    answers.push([deduct_month, status])
  }
  expect(answers).toEqual([
    [null, 400],
    ['2027-04', 200],
  ])
})

it('names the month that pays for work reported after the approval', async () => {
  const packer = await hire({ daily_salary: 100 })
  const { id: product_id } = await dataOf(boss('POST', '/factory/products', { name: '垫片', unit: '个' }))
  const work = () => dataOf(packer.request('POST', '/factory/records', { product_id, quantity: 1 }))
  // Asks two endpoints for March and requires the same answer from both before returning it.
  const later = async () => {
    const [own, home] = await Promise.all(
      ['/salary/my-salary?month=2027-03', `/factory/salaries/preview?user_id=${packer.id}&month=2027-03`].map(
        (path) => dataOf(packer.request('GET', path)),
      ),
    )
    expect(own.told_later).toEqual(home.told_later)
    return own.told_later
  }
  at('2027-03-20 18:00')
  await work()
  expect(await later()).toBeUndefined()
  await settleMonth(boss, '2027-03')
  // Settling alone moves nothing; there must also be work reported afterwards.
  expect(await later()).toBeUndefined()
  at('2027-03-22 18:00')
  await work()
  // The work was done in March, but March is already settled, so its 100 yuan are paid with April.
  expect(await later()).toEqual({ month: '2027-04', amount: 100 })
  // No month is requested here, so the notification shows which one was chosen.
  const { id } = await dataOf(packer.request('POST', ADVANCES, { amount: 50 }))
  await dataOf(boss('POST', `${ADVANCES}/${id}/approve`, { status: 'approved' }))
  // Takes the first entry of the list, which must be the one about the approval.
  const [notification] = (await dataOf(packer.request('GET', '/notifications'))).list
  const granted = await dataOf(packer.request('GET', `/notifications/${notification.id}`))
  expect(granted.content).toContain('2027年4月工资扣还')
  const { income } = await dataOf(packer.request('GET', '/worker/annual?year=2027'))
  // Two days earn 200 yuan, and the advance of 50 lowers what is still to be paid to 150. Settled
  // March still counts as unpaid.
  expect([income.earned, income.unpaid]).toEqual([200, 150])
})

it('shows the boss and the worker the same salary up to today, and counts it as unpaid until it is paid', async () => {
  const clerk = await hire({ monthly_salary: 3100 })
  const owed = async () => {
    const get = (path: string) => dataOf(clerk.request('GET', path))
    const month = '2027-04'
    const [own, book, home, { income }, { list, summary, unpaid_month }] = await Promise.all([
      get(`/salary/my-salary?month=${month}`),
      get(`/bookkeeping/list?month=${month}`),
      get(`/factory/salaries/preview?user_id=${clerk.id}&month=${month}`),
      get('/worker/annual?year=2027'),
      dataOf(boss('GET', `/salary/report?month=${month}`)),
    ])
    // Four figures from three worker and boss endpoints must equal the worker's own salary page.
    const shownAmounts = [book.month_income, home.month_amount, list[0].by_today, summary.total_by_today]
    expect(shownAmounts).toEqual(Array(4).fill(own.actual))
    // Approving now would pay the whole month.
    expect(summary.total_actual).toBe(3100)
    return [own.actual, income.unpaid, unpaid_month]
  }
  at('2027-04-03 09:00')
  // Three of April's 30 days give 3100 / 30 × 3 = 310. March's full 3100 is still unpaid, which
  // makes 3410.
  expect(await owed()).toEqual([310, 3410, '2027-03'])
  await settleMonth(boss, '2027-03')
  // Approval isn't payment, so the unpaid sum and month stay the same.
  expect(await owed()).toEqual([310, 3410, '2027-03'])
  await dataOf(boss('PUT', '/salary/report/pay', { month: '2027-03' }))
  // Only marking March as paid removes its 3100 yuan.
  expect(await owed()).toEqual([310, 310, null])
  at('2028-01-02 09:00')
  const { income } = await dataOf(clerk.request('GET', '/worker/annual?year=2028'))
  // Two of January's 31 days give 200. The nine months from April to December are reported
  // separately as unpaid from before.
  expect([income.unpaid, income.unpaid_before]).toEqual([200, 9 * 3100])
})

it('shows a former worker at once what the next month pays for work after the approval', async () => {
  // Hired without a wage, so the pay comes only from the product's price of 2 yuan.
  const packer = await hire()
  const { id: product_id } = await dataOf(
    boss('POST', '/factory/products', { name: '垫片', unit: '个', unit_price: 2 }),
  )
  const work = (quantity: number) =>
    dataOf(packer.request('POST', '/factory/records', { product_id, quantity }))
  at('2027-03-29 18:00')
  await work(100)
  await settleMonth(boss, '2027-03')
  at('2027-03-30 18:00')
  // Reported after March was settled, so 30 × 2 = 60 yuan go to April.
  await work(30)
  await dataOf(boss('POST', '/exits', { user_id: packer.id, type: 'exit' }))
  const { list } = await dataOf(packer.request('GET', '/salary/past'))
  // April is listed although the clock still stands at 30 March, and March keeps its settled 200
  // yuan.
  expect(list.map(({ month, net_amount }: Fields) => [month, net_amount])).toEqual([
    ['2027-04', 60],
    ['2027-03', 200],
  ])
})
