/*
 * Runs one contract through its termination endpoint to check who may use it, that a repeat is
 * harmless and that other states are refused.
 */
import { expect, it } from 'vitest'
import { createTestService } from '../../../testService'

it('accepts a status change once and refuses it from other states', async () => {
  const service = createTestService()
  const boss = await service.as('13800000002')
  const worker = await service.as('13800000003')
  const [person] = (await boss('GET', '/factory/staff')).data.list
  const term = { worker_id: person.id, contract_type: '固定期限', start_date: '2026-01-01' }
  const { id } = (await boss('POST', '/factory/contracts', term)).data
  const end = (request = boss) => request('PUT', `/factory/contracts/${id as number}/terminate`)
  expect((await end(worker)).status).toBe(403)
  const { data } = await end()
  expect(data).toMatchObject({ status: 'terminated' })
  // The contract already has the target state, so the same row comes back instead of a conflict.
  expect((await end()).data).toEqual(data)
  // An ordinary edit moves the contract to a state from which termination isn't allowed.
  await boss('PUT', `/factory/contracts/${id as number}`, { status: 'expired' })
  expect(await end()).toMatchObject({ status: 409, message: '单据状态已变化，请刷新后重试' })
  service.close()
})
