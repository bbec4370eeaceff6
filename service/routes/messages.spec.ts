/*
 * Tests the message, memo and announcement endpoints through requests by two users, a worker and
 * an operator. Messages are created by the broadcast endpoint or are already in the test data, as
 * the invitation is, and the effects are read back through other endpoints. This shows that
 * different routes work on the same stored rows.
 */
import { beforeEach, expect, it } from 'vitest'
import { minutesFromNow } from '../clock'
import { type TestRequest, serveTests } from '../testService'

const { as } = serveTests(beforeEach)
const [worker, operator] = [as('13800000001'), as('13800000009')]

const unreadNotices = async (request: TestRequest) =>
  (await request('GET', '/platform-notices/unread')).data.list
const unreadCount = async (request: TestRequest) =>
  (await request('GET', '/notifications/unread-count')).data.count

it('shares the read state of an announcement between the notice and the message centre, for each user', async () => {
  const notice = { title: '今晚维护', content: '22点起停用半小时。' }
  expect((await worker('POST', '/admin/notifications/broadcast', notice)).status).toBe(403)
  const { data: delivery } = await operator('POST', '/admin/notifications/broadcast', notice)
  expect(delivery.success_count).toBeGreaterThan(9)

  // Counted after the broadcast, so the number includes the new announcement and must drop by
  // exactly one once it is read.
  const before = await unreadCount(worker)
  const [workerNotice] = await unreadNotices(worker)
  expect(workerNotice).toMatchObject(notice)
  await worker('POST', `/platform-notices/${workerNotice.id}/read`)
  expect(await unreadNotices(worker)).toEqual([])
  expect(await unreadCount(worker)).toBe(before - 1)

  const [operatorNotice] = await unreadNotices(operator)
  // Each recipient has a separate row with its own id, so the operator's notice doesn't exist for
  // the worker.
  expect((await worker('POST', `/platform-notices/${operatorNotice.id}/read`)).status).toBe(404)
  // Opening the message in the message centre marks it as read too, which also removes it from the
  // unread notices.
  await operator('GET', `/notifications/${operatorNotice.id}`)
  expect(await unreadNotices(operator)).toEqual([])
})

it('lists open memos by reminder, and updates only the given fields', async () => {
  const inMinutes = (minutes: number) => minutesFromNow(minutes).slice(0, 16)
  await worker('POST', '/memos', { content: '没有提醒' })
  const { data: late } = await worker('POST', '/memos', { content: '晚', remind_at: inMinutes(5) })
  await worker('POST', '/memos', { content: '早', tags: '急，工资', remind_at: inMinutes(-5) })
  const open = async () => (await worker('GET', '/memos?done=0&page=1&pageSize=50')).data.list
  // The later reminder was stored first, so this order comes from sorting. The memo without a
  // reminder sorts behind both.
  expect((await open()).slice(0, 2).map(({ content }: { content: string }) => content)).toEqual(['早', '晚'])
  expect((await worker('GET', '/memos?tag=急')).data.total).toBe(1)

  const { data: done } = await worker('PUT', `/memos/${late.id}`, { is_done: 1 })
  expect(done).toMatchObject({ content: '晚', remind_at: late.remind_at, is_done: 1 })
  expect((await open()).map(({ id }: { id: number }) => id)).not.toContain(late.id)
  // A word, a date without a time, and a day that February doesn't have.
  for (const remind_at of ['明天', '2027-01-31', '2027-02-30 08:00'])
    expect((await worker('POST', '/memos', { content: '试', remind_at })).status).toBe(400)
})

it('keeps the first response to an invitation, and only from the invited person', async () => {
  const worker = as('13800000001')
  const messages = (await worker('GET', '/notifications?unreadOnly=1')).data.list as {
    id: number
    type: string
  }[]
  const { id } = messages.find(({ type }) => type === 'employment_invite')!
  // The list leaves out `content`, so the invitation's id has to come from the single message.
  const { content, invite_answer } = (await worker('GET', `/notifications/${id}`)).data
  expect(invite_answer).toBeUndefined()
  const path = `/factory/staff/employment-invites/${JSON.parse(content as string).invite_id}/respond`
  const stranger = as('13800000009')
  expect((await stranger('POST', path, { decision: 'accept' })).status).toBe(404)

  const accepted = await worker('POST', path, { decision: 'accept' })
  expect(accepted.data).toMatchObject({ factory_name: '宏达五金厂', role: 'worker' })
  // Repeating the same answer returns the same result, so a client can send it again. The opposite
  // answer is refused.
  expect((await worker('POST', path, { decision: 'accept' })).data).toEqual(accepted.data)
  expect((await worker('POST', path, { decision: 'reject' })).message).toBe('您已接受这份邀请')
  expect((await worker('GET', `/notifications/${id}`)).data.invite_answer).toBe('accept')
  expect((await worker('GET', '/factory/permissions/effective')).data.capability_snapshot).toMatchObject({
    factory_id: accepted.data.factory_id,
    role: 'worker',
  })
})
