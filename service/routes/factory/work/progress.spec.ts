/*
 * Runs one scenario against the dashboard endpoint: it reads the figures, adds orders and output,
 * then reads them again and checks how they moved. Totals are compared with the earlier reading
 * and not with fixed numbers, so data already in the service doesn't matter. The last part limits
 * a manager to one team and expects smaller figures from the same endpoint.
 */
import { expect, it } from 'vitest'
import type { ProgressBoard } from '../../../../src/core/model/work/progress'
import { addDays, today } from '../../../clock'
import { createTestService } from '../../../testService'

it('compares the month’s output with the orders due, and counts a team’s goods once', async () => {
  const { as, close } = createTestService()
  const boss = await as('13800000002')
  const board = async (): Promise<ProgressBoard> => (await boss('GET', '/factory/progress/dashboard')).data
  const before = await board()
  const { list: products } = (await boss('GET', '/factory/products?keyword=加厚角码')).data
  const { id: product_id, name } = products[0]
  const order = { product_id, target_quantity: 5000, unit_price: 0 }
  // Without a deadline, an order counts in the month it was created. The second one is due in 40
  // days, which is later than the end of any current month, so only one 5000 is added to the
  // target.
  await boss('POST', '/factory/dispatch-orders', order)
  await boss('POST', '/factory/dispatch-orders', { ...order, deadline: addDays(today(), 40) })

  const { list: groups } = (await boss('GET', '/factory/groups')).data
  // Each member gets a record of the full 90,000, so counting twice would only show with two or
  // more members.
  const group = groups.find(({ member_count }: { member_count: number }) => member_count > 1)
  const made = { group_id: group.id, product_id, total_quantity: 90_000 }
  expect(await boss('POST', '/factory/records/group-report', made)).toMatchObject({ status: 200 })

  // Kilograms and pieces can't be added up.
  const { data: rod } = await boss('POST', '/factory/products', { name: '铜棒', unit: '千克', unit_price: 1 })
  await boss('POST', '/factory/records', { product_id: rod.id, quantity: 7 })

  const after = await board()
  expect(after.target).toBe(before.target! + 5000)
  expect(after.completed).toBe(before.completed! + 90_000)
  // The rate is rounded to one decimal, so it is compared with a tolerance of half a percent.
  expect(after.rate).toBeCloseTo((after.completed! / after.target!) * 100, 0)
  expect(after.by_product![0]).toMatchObject({ name, pct: 100 })
  expect(after.by_worker).toHaveLength(5)
  expect(after.trend).toHaveLength(7)
  // The trend ends with today, so index 6 is the day of the team's report.
  expect(after.trend![6]!.qty).toBe(before.trend![6]!.qty + 90_000)
  expect((await (await as('13800000003'))('GET', '/factory/progress/dashboard')).status).toBe(403)

  // A manager of one team sees its figures only.
  const { list: staff } = (await boss('GET', '/factory/staff?pageSize=100')).data
  const { id } = staff.find(({ factory_role }: { factory_role: string }) => factory_role === 'manager')
  await boss('PUT', `/factory/roles/users/${id}/scopes`, { group_ids: [group.id] })
  const ofTeam: ProgressBoard = (await (await as('13800000004'))('GET', '/factory/progress/dashboard')).data
  const team = staff.filter(({ group_id }: { group_id: number }) => group_id === group.id)
  // The ranking must be contained in the team, not equal to it, because members without output
  // don't appear in it.
  expect(team.map(({ name }: { name: string }) => name)).toEqual(
    expect.arrayContaining(ofTeam.by_worker!.map(({ name }) => name)),
  )
  expect(ofTeam.target!).toBeLessThan(after.target!)
  close()
})
