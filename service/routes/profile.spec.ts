/*
 * One scenario with two signed-in users, a factory's boss and a worker: the worker leaves the
 * factory, and the wages earned there must still show up in the worker's own profile.
 */
import { beforeAll, expect, it } from 'vitest'
import type { Fields } from '../database'
import { serveTests } from '../testService'

const { as } = serveTests(beforeAll)
const [boss, worker] = [as('13800000002'), as('13800000003')]

it('keeps the wages earned in a factory in the profile after the worker has left', async () => {
  const list = (await boss('GET', '/factory/staff?pageSize=100')).data.list as Fields[]
  const person = list.find(({ phone }) => phone === '13800000003')!
  // Read before the exit, to have the factory's own figures to compare with the profile
  // afterwards.
  const months = (await worker('GET', '/salary/my-salary')).data.list as Fields[]
  expect((await boss('POST', '/exits', { user_id: person.id, type: 'exit' })).message).toBe('ok')
  const { monthly, yearly } = (await worker('GET', '/independent/profile')).data.salary_stats
  const [settled] = months
  // Splits a month such as 2024-03 into the numbers 2024 and 3, the form used in the profile.
  const [year, month] = String(settled!.month).split('-').map(Number)
  expect((monthly as Fields[]).find((row) => row.year === year && row.month === month)).toMatchObject({
    amount: settled!.actual,
    work_days: settled!.work_days,
  })
  expect(yearly.total).toBeGreaterThan(0)
})
