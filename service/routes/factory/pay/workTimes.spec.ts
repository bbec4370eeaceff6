/*
 * Checks that wages and night allowances follow the time at which work was done, not the time at
 * which a request arrives. Every test gets a new service whose clock starts on the afternoon of
 * the last day of March, so moving it past midnight also changes the salary month. Tests compare
 * the worker's income before and after an action, which keeps them independent of the sample data.
 */
import { beforeEach, expect, it } from 'vitest'
import type { Fields } from '../../../database'
import { serveTests, setClock } from '../../../testService'

const { as } = serveTests(beforeEach, '2027-03-31 14:00')
const [boss, worker] = [as('13800000002'), as('13800000003')]
let me: Fields & { id: number; group_id: number }
let product_id: number

/** Headers of a request that was entered at this moment and sent later. */
const enteredAt = (moment: string) => ({ entered_at: String(Date.parse(moment.replace(' ', 'T'))) })

beforeEach(async () => {
  const { list } = (await boss('GET', '/factory/staff?pageSize=100')).data
  me = list.find(({ phone }: Fields) => phone === '13800000003')
  product_id = (await worker('GET', '/worker/products')).data.list[0].id
})

/** Income besides piecework, such as allowances. */
const extra = async (month: string) => (await worker('GET', `/salary/my-salary?month=${month}`)).data.bonus

it('dates offline work on an order by the day on which it was done', async () => {
  const order = { product_id, target_quantity: 10, unit_price: 3, assignee_id: me.id }
  const { id } = (await boss('POST', '/factory/dispatch-orders', order)).data
  await worker('POST', `/factory/dispatch-orders/${id}/accept`)
  const [before, after] = [await extra('2027-03'), await extra('2027-04')]
  // The request arrives late in the evening of the next month but was entered the afternoon
  // before. Dating it by arrival would move the 10 × 3 = 30 to April and could add a night
  // allowance.
  setClock('2027-04-01 23:10:00')
  const done = { quantity: 10 }
  await worker('POST', `/factory/dispatch-orders/${id}/complete`, done, enteredAt('2027-03-31 14:05:00'))
  const [record] = (await worker('GET', '/factory/records?pageSize=1')).data.list
  expect(record).toMatchObject({ work_date: '2027-03-31', salary_month: '2027-03', amount: 30 })
  expect([await extra('2027-03'), await extra('2027-04')]).toEqual([before, after])
})

it('pays a night allowance for work at night, not for entries that arrive or are typed at night', async () => {
  const before = await extra('2027-03')
  setClock('2027-03-31 23:10:00')
  const report = { product_id, group_id: me.group_id, total_quantity: 5 }
  const reportForTeam = (headers = {}) => worker('POST', '/factory/records/group-report', report, headers)
  expect((await reportForTeam(enteredAt('2027-03-31 14:00:00'))).status).toBe(200)
  // The clock still shows night, but the boss types this entry for the worker, so it earns no
  // allowance.
  await boss('POST', '/factory/records', { product_id, quantity: 5, reported_for_user_id: me.id })
  expect(await extra('2027-03')).toBe(before)
  // Without the header the entry counts as made at 23:10, and the same report now adds the 20.
  await reportForTeam()
  expect(await extra('2027-03')).toBe(before + 20)
})

it('keeps the night allowance when the boss deletes a record and enters it again', async () => {
  const before = await extra('2027-03')
  setClock('2027-03-31 23:10:00')
  const { id } = (await worker('POST', '/factory/records', { product_id, quantity: 50 })).data
  expect(await extra('2027-03')).toBe(before + 20)
  setClock('2027-04-01 09:00:00')
  await boss('DELETE', `/factory/records/${id}`, { reason: '数错了' })
  expect(await extra('2027-03')).toBe(before)
  // Entered in the morning by the boss, which alone would earn nothing. The allowance returns
  // because the worker's deleted record of that work_date was made at night; the different
  // quantity doesn't matter.
  const anew = { product_id, quantity: 5, reported_for_user_id: me.id, work_date: '2027-03-31' }
  await boss('POST', '/factory/records', anew)
  expect(await extra('2027-03')).toBe(before + 20)
})

it('keeps allowances of past nights when the allowance is changed, switched off or deleted', async () => {
  const path = '/factory/allowances'
  const rule = (await boss('GET', path)).data.list.find(({ name }: Fields) => name === '夜班补贴')
  const before = await extra('2027-04')
  // Reports work at 23:10 and then moves the clock on, so that a later step of the test doesn't
  // share the moment of the report.
  const workAt = async (day: string) => {
    setClock(`${day} 23:10:00`)
    expect((await worker('POST', '/factory/records', { product_id, quantity: 5 })).message).toBe('ok')
    setClock(`${day} 23:50:00`)
  }
  const change = (fields: Fields) => boss('PUT', `${path}/${rule.id}`, fields)
  await workAt('2027-04-01')
  setClock('2027-04-02 09:00:00')
  // Replaced by 30 before any night work happens, so 300 must never be paid, and the night before
  // must keep its 20.
  await change({ amount: 300 })
  await change({ amount: 30 })
  await workAt('2027-04-02')
  setClock('2027-04-03 09:00:00')
  await boss('PUT', '/factory/config', { updates: { [`allowance_${rule.id}`]: '0' } })
  await workAt('2027-04-03')
  setClock('2027-04-04 09:00:00')
  await change({ enabled: 1 })
  await workAt('2027-04-04')
  setClock('2027-04-05 09:00:00')
  await boss('DELETE', `${path}/${rule.id}`)
  await workAt('2027-04-05')
  // The nights of 1, 2 and 4 April pay 20, 30 and 30. The 3rd adds nothing because the allowance
  // was switched off, nor does the 5th, after its deletion.
  expect(await extra('2027-04')).toBe(before + 20 + 30 + 30)
})

it('keeps the order’s price for its output after a worker was paid by the day by mistake', async () => {
  const order = { product_id, target_quantity: 10, unit_price: 3, assignee_id: me.id }
  const path = `/factory/dispatch-orders/${(await boss('POST', '/factory/dispatch-orders', order)).data.id}`
  await worker('POST', `${path}/accept`)
  await worker('POST', `${path}/complete`, { quantity: 10 })
  const amount = async () => (await worker('GET', '/factory/records?pageSize=1')).data.list[0].amount
  // Switching to daily pay sets the piece amount to 0. Switching back has to find the order's 3
  // per piece again, for 10 × 3 = 30, and not the price of the worker's tier.
  const pay = (terms: Fields) => boss('PUT', `/factory/wages/${me.id}`, terms)
  await pay({ salary_type: 'daily', daily_salary: 200 })
  expect(await amount()).toBe(0)
  await pay({ salary_type: 'piece' })
  expect(await amount()).toBe(30)
})

it('counts daily wages in the annual report, even if the worker has a monthly salary by the end of the month', async () => {
  const byTheDay = async () =>
    (await boss('GET', '/reports-v2/annual?year=2027&domain=salary')).data.domains.salary.by_mode.daily
  const agree = (wage: Fields) => boss('PUT', `/factory/wages/${me.id}`, wage)
  setClock('2027-04-02 09:00:00')
  const before = await byTheDay()
  await agree({ salary_type: 'daily', daily_salary: 220.5 })
  await worker('POST', '/factory/records', { product_id, quantity: 5 })
  setClock('2027-04-05 09:00:00')
  await agree({ salary_type: 'monthly', monthly_salary: 5000 })
  // One day of work under the daily wage adds 220.5, although the monthly salary agreed on the 5th
  // is the one in force later. Sums of fractions may be slightly off, hence toBeCloseTo.
  expect(await byTheDay()).toBeCloseTo(before + 220.5)
})
