/*
 * Runs one work report through its life over the service's routes, from submission through
 * assignment to closing, as four users with different rights. The refusals are tried between the
 * successful steps, so an expectation depends on the state that earlier requests left behind. At
 * the end the history and the counts must agree with what was done.
 */
import { expect, it } from 'vitest'
import { today } from '../../../clock'
import { type TestRequest, createTestService } from '../../../testService'

it('passes on a work report only from the right state and with the right permission, and keeps its history', async () => {
  const service = createTestService()
  const [boss, manager, worker, finance] = (await Promise.all(
    ['2', '4', '3', '5'].map((number) => service.as(`1380000000${number}`)),
  )) as [TestRequest, TestRequest, TestRequest, TestRequest]
  const period = { period_type: 'day', period_start: today(), period_end: today() }
  const report = { ...period, category: 'risk', impact_level: 'high', content: '冲床异响' }
  // The period would end before it starts, because period_start is today.
  expect(
    (await worker('POST', '/factory/work-reports', { ...report, period_end: '2020-01-01' })).status,
  ).toBe(400)
  const { id } = (await worker('POST', '/factory/work-reports', report)).data as { id: number }
  const take = (request: TestRequest, step: string, target_user_id?: number) =>
    request('POST', `/factory/work-reports/${id}/${step}`, { target_user_id, reason: '请处理' })
  const managers = (await boss('GET', '/factory/staff')).data.list as { id: number; phone: string }[]
  const target = managers.find(({ phone }) => phone === '13800000004')!.id

  expect((await take(worker, 'close')).status).toBe(403)
  expect((await finance('GET', `/factory/work-reports/${id}/history`)).status).toBe(403)
  // The unknown recipient is refused before anything is written, so the report is still open for
  // the assignment that follows.
  expect((await take(boss, 'assign', 99_999_999)).status).toBe(404)
  expect((await take(boss, 'assign', target)).data).toMatchObject({
    status: 'assigned',
    assignee_user_id: target,
  })
  // The manager may see the report as its assignee, so what stops him is its status, which is no
  // longer submitted.
  expect((await take(manager, 'assign', target)).status).toBe(409)
  // A function, because the list is fetched once while the report is assigned and again after it
  // was closed.
  const waiting = async () =>
    (await manager('GET', '/factory/work-reports?view=assigned')).data.list.map(
      (row: { id: number }) => row.id,
    )
  expect(await waiting()).toContain(id)
  expect((await take(boss, 'close')).data.status).toBe('closed')
  expect(await waiting()).not.toContain(id)
  const { list } = (await worker('GET', `/factory/work-reports/${id}/history`)).data
  expect(list).toMatchObject([
    { action: 'submit', to_status: 'submitted' },
    { action: 'assign', from_status: 'submitted', to_status: 'assigned', target_user_id: target },
    { action: 'close', from_status: 'assigned', to_status: 'closed' },
  ])
  const own = (await worker('GET', '/factory/work-reports/summary?view=mine')).data
  expect(own.by_status.closed).toBe(1)
  expect((await worker('GET', '/factory/work-reports?view=scope')).data.total).toBe(own.total)
  service.close()
})
