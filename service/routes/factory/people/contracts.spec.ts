/*
 * Runs the contract endpoints through a test service, from creating contracts to signing and
 * changing one. The four contracts created at the start are shared by the later steps, so the
 * order of the steps matters.
 */
import { expect, it } from 'vitest'
import { addDays, today } from '../../../clock'
import { createTestService } from '../../../testService'

it('lists a contract before it expires, expires it after its last day, and accepts only images as signatures', async () => {
  const service = createTestService()
  const boss = await service.as('13800000002')
  const worker = (await boss('GET', '/factory/staff/employees')).data.list[0]
  // Contracts that are already in the test data are subtracted from the later result.
  const before = (await boss('GET', '/factory/contracts/expiring')).data.list
  // The start lies 60 days back, because an end date before the start date would be refused.
  const create = async (days: number) =>
    (
      await boss('POST', '/factory/contracts', {
        worker_id: worker.id,
        contract_type: '临时',
        start_date: addDays(today(), -60),
        end_date: addDays(today(), days),
      })
    ).data.id as number
  // The end dates lie on both sides of each limit: -1 is over, 0 is the last valid day, 30 is the
  // last day in the window and 31 is just outside.
  const [yesterday, last, month, later] = [
    await create(-1),
    await create(0),
    await create(30),
    await create(31),
  ]

  const soon = (await boss('GET', '/factory/contracts/expiring')).data
  const added = soon.list.filter(
    ({ id }: { id: number }) => !before.some((row: { id: number }) => row.id === id),
  )
  // The arrays must have the same length and order, so this also proves that the contracts for -1
  // and 31 are missing.
  expect(added).toMatchObject([
    { id: last, days_remaining: 0 },
    { id: month, days_remaining: 30 },
  ])
  const found = (await boss('GET', `/factory/contracts?status=expired&keyword=${worker.phone as string}`))
    .data.list
  // No request set this status; it follows from the end date.
  expect(found.map(({ id }: { id: number }) => id)).toContain(yesterday)
  expect(found.map(({ id }: { id: number }) => id)).not.toContain(later)

  const sign = (image_url: string) =>
    boss('POST', `/factory/contracts/${later}/signature`, { sign_type: 'signature', image_url })
  for (const bad of [
    '',
    'https://example.com/a.png',
    'data:image/svg+xml;base64,PHN2Zz4=',
    'data:text/html;base64,PGI+',
  ])
    expect((await sign(bad)).status).toBe(400)
  expect((await sign('data:image/jpeg;base64,/9j/4AAQ')).status).toBe(200)
  const { signatures } = (await boss('GET', `/factory/contracts/${later}`)).data
  expect(signatures).toMatchObject([{ sign_type: 'signature', image_url: 'data:image/jpeg;base64,/9j/4AAQ' }])

  // Other members need the right to contracts.
  const helper = await service.as('13800000003')
  const role = (await boss('POST', '/factory/roles', { name: '合同', permissions: ['contract'] })).data
  const people = (await boss('GET', '/factory/staff?pageSize=100')).data.list as {
    id: number
    phone: string
  }[]
  const { id } = people.find(({ phone }) => phone === '13800000003')!
  const change = async () => (await helper('PUT', `/factory/contracts/${later}`, { remark: '改' })).status
  // The same change is sent before and after the role is assigned, so only the role can explain
  // the different answers.
  const refused = await change()
  await boss('PUT', `/factory/roles/users/${id}`, { role_id: role.id })
  expect([refused, await change()]).toEqual([403, 200])
  service.close()
})
