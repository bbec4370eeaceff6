/*
 * Sends three kinds of write through `useSubmit` to a stubbed `fetch` and checks how each response
 * ends for the user. The table holds the response and the expected outcomes. For each write, the
 * test compares the outcome with the table, then the growth of the outbox and, if refused or
 * queued, the toast.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { connectClient, httpClient } from '@/core/http/client'
import { listOutboxItems, outbox } from '@/core/outbox/outbox'
import { useSubmit } from './useSubmit'

/**
 * Never reset, so that no case gets the id of an earlier one and finds its queued writes.
 */
let user = 0
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  localStorage.clear()
  localStorage.setItem('token', 'T')
  // Each case has an empty queue.
  localStorage.setItem('userInfo', JSON.stringify({ id: ++user }))
  connectClient({ session: { token: () => 'T', expire: () => undefined }, notify: () => undefined })
})

type Options = { idempotencyKey?: string; quiet?: boolean }
/**
 * The direct write bypasses the outbox, so it ends as unclear where the other two are queued.
 */
const WRITES = {
  direct: (options: Options) => httpClient.post('/feedback', {}, options),
  queued: (options: Options) => outbox.post('advance.review', '/factory/advances', {}, options),
  deletion: (options: Options) => outbox.delete('records.delete', '/factory/records/7', undefined, options),
}

const WHY = '超过本月可借额度，不能批准'
const BUSY = '服务繁忙，稍后自动上传'
const OFFLINE = '已离线保存，网络恢复后自动上传'
const PAGE = '<h1>Forbidden</h1>'

/** "unclear": the form stays open, because the service may or may not have saved the entry. */
type Outcome = 'done' | 'refused' | 'queued' | 'unclear'
/**
 * The outcomes stand in the order of `WRITES`. The text is compared only after a refused or queued
 * write.
 */
type Case = [
  status: number,
  body: unknown,
  direct: Outcome,
  queued: Outcome,
  deletion: Outcome,
  text?: string,
]

// The body counts as well as the status: under status 200, code 1001 is a refusal and code 503
// means busy. A record that is already gone fulfils a deletion, which ends as done, but a 404 with
// another reason, such as a settled record, stays a refusal. A 403 with an HTML page leaves open
// what happened.
it.each<Case>([
  [200, { code: 0 }, 'done', 'done', 'done'],
  [400, { message: WHY }, 'refused', 'refused', 'refused', WHY],
  [409, { msg: WHY }, 'refused', 'refused', 'refused', WHY],
  [422, { error: WHY }, 'refused', 'refused', 'refused', WHY],
  [422, { error: 'LIMIT_EXCEEDED', detail: [{ msg: WHY }] }, 'refused', 'refused', 'refused', WHY],
  [200, { code: 1001, message: WHY }, 'refused', 'refused', 'refused', WHY],
  [200, { code: 'E_LIMIT', message: WHY }, 'refused', 'refused', 'refused', WHY],
  [
    404,
    { code: 404, message: '已结算的记录不能删除' },
    'refused',
    'refused',
    'refused',
    '已结算的记录不能删除',
  ],
  [404, { code: 404, message: '记录不存在' }, 'refused', 'refused', 'done', '记录不存在'],
  [200, { code: 404, msg: '记录已被删除' }, 'refused', 'refused', 'done', '记录已被删除'],
  [404, { code: 404 }, 'refused', 'refused', 'done', '网络错误'],
  [404, { error: 'FEATURE_DISABLED' }, 'refused', 'refused', 'refused', '该功能暂未开放'],
  [429, { code: 429, message: '请求太频繁' }, 'unclear', 'queued', 'queued', BUSY],
  [408, PAGE, 'unclear', 'queued', 'queued', BUSY],
  [503, { code: 503, message: '服务维护中' }, 'unclear', 'queued', 'queued', BUSY],
  [502, PAGE, 'unclear', 'queued', 'queued', BUSY],
  [200, { code: 503, message: '服务维护中' }, 'unclear', 'queued', 'queued', BUSY],
  [200, { success: false, message: WHY }, 'refused', 'refused', 'refused', WHY],
  // Could also come from a proxy, so the entry may or may not be saved.
  [200, { success: true, data: { id: 7 } }, 'unclear', 'queued', 'queued', OFFLINE],
  [200, {}, 'unclear', 'queued', 'queued', OFFLINE],
  [200, PAGE, 'unclear', 'queued', 'queued', OFFLINE],
  [403, PAGE, 'unclear', 'queued', 'queued', OFFLINE],
  [0, undefined, 'unclear', 'queued', 'queued', OFFLINE],
])('handles the response %i %j: direct write %s, queued write %s, deletion %s', async (...given) => {
  const [status, body, direct, queued, deletion, text] = given
  vi.stubGlobal('fetch', async () => {
    // Status 0 stands for no response at all, for which `fetch` rejects with a TypeError.
    if (!status) throw new TypeError('Failed to fetch')
    return new Response(typeof body === 'string' ? body : JSON.stringify(body), { status })
  })
  for (const [name, expected] of Object.entries({ direct, queued, deletion })) {
    // The three writes of a case share one queue, so only the growth is compared: with status 503
    // it is 0 for the direct write and 1 for each of the others.
    const before = (await listOutboxItems()).length
    const { submit, noResponse } = useSubmit()
    const send = (_: unknown, options: Options) => WRITES[name as keyof typeof WRITES](options)
    const end = await submit({ body: () => ({}), send })
    // `submit` returns `refused` in both cases; `noResponse` tells an unclear result from a real
    // refusal.
    const outcome = { saved: 'done', kept: 'queued', refused: noResponse.value ? 'unclear' : 'refused' }
    expect([name, outcome[end as keyof typeof outcome]]).toEqual([name, expected])
    expect((await listOutboxItems()).length - before).toBe(expected === 'queued' ? 1 : 0)
    if (expected === 'refused' || expected === 'queued')
      expect(document.querySelector('.toast')?.textContent).toBe(text)
  }
})
