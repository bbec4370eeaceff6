/*
 * Runs one device through the service's endpoints, from creation through two maintenance records
 * to a refused deletion.
 */
import { expect, it } from 'vitest'
import { addDays, today } from '../../../clock'
import { createTestService } from '../../../testService'

it('sets the next maintenance date after a maintenance, and refuses to delete a device that has any', async () => {
  const service = createTestService()
  const boss = await service.as('13800000002')
  // The date has passed, so the device starts overdue. The cycle differs from the default of 90
  // days, which shows that the device's own cycle is used.
  const device = { name: '冲床', next_maintain_date: addDays(today(), -3), maintain_cycle_days: 30 }
  const { id } = (await boss('POST', '/factory/equipment', { ...device, photo: 'data:image/jpeg;base64,AA' }))
    .data
  const now = async () => (await boss('GET', `/factory/equipment/${id}`)).data
  expect(await now()).toMatchObject({ maintain_overdue: true })

  const maintain = (body: object) =>
    boss('POST', `/factory/equipment/${id}/maintenance`, { fault_desc: '漏油', ...body })
  await maintain({ maintain_date: today() })
  const next = { maintain_overdue: false, next_maintain_date: addDays(today(), 30) }
  expect(await now()).toMatchObject(next)
  // This record would give a date 370 days ago, so the later one must stay.
  await maintain({ maintain_date: addDays(today(), -400) })
  expect(await now()).toMatchObject(next)
  expect((await boss('DELETE', `/factory/equipment/${id}`)).status).toBe(400)
  service.close()
})
