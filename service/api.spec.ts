/*
 * Sends requests to a service as different users and checks the rules that hold across endpoints:
 * repeated writes, body limits, outdated edits, initial passwords, ownership of rows and malformed
 * input. A service is created before each test and closed after it, and `worker` is signed in on
 * it; tests that need somebody else sign them in with `service.as`. Assertions look at the status,
 * `code`, `message` and `data` of a response, and often read the data back through a second
 * endpoint or user, to show what was really stored.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { today } from './clock'
import { type TestRequest, acceptInvitation, createTestService } from './testService'

const WORKER = '13800000001'
/**
 * Serves as a second user, to whom none of the worker's keys and rows belong.
 */
const OPERATOR = '13800000009'
let service: ReturnType<typeof createTestService>
let worker: TestRequest

beforeEach(async () => {
  service = createTestService()
  worker = await service.as(WORKER)
})
afterEach(() => service.close())

/**
 * `fields` comes last, so it replaces a default or adds a field: `daily({ amount_cents: 0 })`
 * keeps the mode and date. Calls with equal arguments give equal bodies, on which the digest of a
 * repeated write depends.
 */
const daily = (fields = {}) => ({
  settlement_mode: 'daily',
  work_date: today(),
  amount_cents: 30000,
  ...fields,
})
/**
 * Tests compare this count with an earlier one, so entries that exist from the start don't matter.
 */
const todaysCount = async (request: TestRequest) =>
  (await request('GET', '/independent/stats')).data.today_count as number

describe('a write with an idempotency key', () => {
  const key = { 'idempotency-key': 'k1' }

  it('is stored once if it is sent twice at once, later again, or with the key in its body', async () => {
    const before = await todaysCount(worker)
    // Both requests are sent before either is answered. Handling a write and storing its answer is
    // one synchronous transaction, so the second finds the first's answer.
    const [first, together] = await Promise.all([
      worker('POST', '/independent/records', daily(), key),
      worker('POST', '/independent/records', daily(), key),
    ])
    // Without the header, `writeKey` falls back to the field in the body. The digest leaves that
    // field out; otherwise this repetition would count as different content and get 409.
    const later = await worker('POST', '/independent/records', daily({ idempotency_key: 'k1' }))
    // Equal answers would prove little if none of the writes had been stored.
    expect(first.data.id).toBeGreaterThan(0)
    expect([together.data, later.data]).toEqual([first.data, first.data])
    expect(await todaysCount(worker)).toBe(before + 1)
  })

  it('is accepted after it was refused and corrected', async () => {
    // The refusal is thrown before `handleOnce` keeps an answer, so the key remains free for the
    // corrected form.
    const refused = await worker('POST', '/independent/records', daily({ amount_cents: 0 }), key)
    expect(refused).toMatchObject({ status: 400, code: 400, message: '请输入本日应得工资' })
    const corrected = await worker('POST', '/independent/records', daily(), key)
    expect(corrected).toMatchObject({ status: 200, data: { amount_cents: 30000 } })
  })

  it('is refused if another write has used the key', async () => {
    const before = await todaysCount(worker)
    await worker('POST', '/independent/records', daily(), key)
    // The digest covers address and body: the first write differs in its amount, the second in its
    // path. It's compared before the handler runs, so it doesn't matter that the second body is no
    // memo.
    const others = [
      await worker('POST', '/independent/records', daily({ amount_cents: 29000 }), key),
      await worker('POST', '/memos', daily(), key),
    ]
    expect(others.map(({ status }) => status)).toEqual([409, 409])
    expect(await todaysCount(worker)).toBe(before + 1)
  })

  it('is accepted if only another user has used the key', async () => {
    const other = await service.as(OPERATOR)
    // The worker's write is finished before the other starts. Accepted writes are looked up by
    // user and key, so "k1" of one user doesn't answer for another.
    const [mine, theirs] = [
      await worker('POST', '/independent/records', daily(), key),
      await other('POST', '/independent/records', daily({ amount_cents: 100 }), key),
    ]
    expect(theirs.data).toMatchObject({ amount_cents: 100 })
    expect(theirs.data.id).not.toBe(mine.data.id)
  })
})

// This endpoint is declared with `open`, so its limit is 64,000 bytes. The body with 10,000
// letters fits; the one with 1,000,000 doesn't, though it would be within the 2,000,000 for
// signed-in users.
it('refuses large bodies in requests without a session', async () => {
  const report = (length: number) =>
    service.request('POST', '/logs/report', { error: { message: 'x'.repeat(length) } })
  expect([(await report(10_000)).status, (await report(1e6)).status]).toEqual([200, 413])
})

it('refuses an edit of an outdated row, and accepts it for the current one', async () => {
  const { data: memo } = await worker('POST', '/memos', { content: '买手套' })
  await worker('PUT', `/memos/${memo.id}`, { content: '买两副手套' })
  // The snapshot has the content from before the second write, so the edit is based on an outdated
  // row.
  const edit = { content: '不买了', expected_snapshot: { content: '买手套' } }
  const late = await worker('PUT', `/memos/${memo.id}`, edit, { 'idempotency-key': 'edit' })
  expect(late).toMatchObject({
    status: 409,
    code: 'CONFLICT',
    data: { server: { content: '买两副手套' }, client: { content: '买手套' } },
  })
  // `is_done` is text here but a number in the row. The comparison must accept this, or unchanged
  // rows would seem to conflict.
  const upToDate = { ...edit, expected_snapshot: { content: '买两副手套', is_done: '0' } }
  const accepted = await worker('PUT', `/memos/${memo.id}`, upToDate, { 'idempotency-key': 'edit' })
  expect(accepted.data).toMatchObject({ content: '不买了', is_done: 0 })
})

it('refuses other requests until the user has replaced the initial password', async () => {
  const boss = await service.as('13800000002')
  const phone = '13911115555'
  await boss('POST', '/factory/staff', { name: '小周', phone, password: 'fromboss1' })
  // Signs in with a plain request, because `service.as` would already replace the initial
  // password.
  const signedIn = await service.request('POST', '/independent/login-by-id', {
    id: phone,
    password: 'fromboss1',
  })
  const headers = { authorization: `Bearer ${signedIn.data.token as string}` }
  expect(await service.request('GET', '/factory/records', undefined, headers)).toMatchObject({
    status: 403,
    message: '请先修改默认密码',
  })
  // The same request now succeeds with the same starting password, since `as` has replaced it.
  const chosen = await service.as(phone, 'fromboss1')
  expect((await chosen('GET', '/factory/records')).status).toBe(200)
})

it('lets a boss reset the password of an account that he created, until the worker has left', async () => {
  const boss = await service.as('13800000002')
  const opened = (await boss('POST', '/factory/staff', { name: '小吴', phone: '13911116666' })).data
  const reset = { password: 'fromboss2' }
  expect((await boss('PUT', `/factory/staff/${opened.id}`, reset)).status).toBe(200)
  // Signing in with the new password shows that the reset took effect.
  const member = await service.as('13911116666', reset.password)
  expect((await member('GET', '/notifications')).data.list[0].title).toBe('登录密码已重置')

  // After the worker has left, the account is his own, even if he comes back.
  await boss('DELETE', `/factory/staff/${opened.id}`)
  await boss('PUT', `/exits/${opened.id}/reemploy`)
  await acceptInvitation(member)
  // The phone number is checked too, because it's what `login-by-id` takes as the `id`.
  for (const change of [reset, { phone: '13911117777' }])
    expect((await boss('PUT', `/factory/staff/${opened.id}`, change)).status).toBe(403)
})

it("keeps a member's own pay settings separate from the factory's wage", async () => {
  const [boss, member] = [await service.as('13800000002'), await service.as('13800000003')]
  const { data: own } = await member('PUT', '/independent/salary-settings', {
    salary_type: 'monthly',
    monthly_salary: 99000,
  })
  expect(own).toMatchObject({ salary_type: 'monthly', monthly_salary: 99000 })
  const { list } = (await boss('GET', '/factory/staff')).data as { list: { phone: string }[] }
  expect(list.find(({ phone }) => phone === '13800000003')).toMatchObject({
    salary_type: 'piece',
    monthly_salary: null,
  })

  // Now the settings come first and the factory second: joining must not copy them into the wage,
  // and leaving must not lose them.
  await worker('PUT', '/independent/salary-settings', { salary_type: 'monthly', monthly_salary: 88000 })
  await worker('POST', '/factory/invite-codes/redeem', (await boss('POST', '/factory/invite')).data)
  expect((await worker('GET', '/factory/staff')).data.list).toContainEqual(
    expect.objectContaining({ phone: WORKER, salary_type: 'piece', monthly_salary: null }),
  )
  await worker('POST', '/factory/leave')
  const { salary_settings: settings } = (await worker('GET', '/independent/profile')).data
  expect(settings).toMatchObject({ salary_type: 'monthly', monthly_salary: 88000 })
})

it("refuses access to another user's rows", async () => {
  const other = await service.as(OPERATOR)
  const { data: record } = await worker('POST', '/independent/records', daily())
  const { data: places } = await worker('GET', '/independent/places')
  const { data: memos } = await worker('GET', '/memos')
  const { data: messages } = await worker('GET', '/notifications')
  const placeId = places.list[0].id as number
  // A row of somebody else gets the same 404 as a missing one, so the answer doesn't reveal that
  // it exists.
  const attempts = [
    await other('PUT', `/independent/records/${record.id}`, { amount: 1, edit_reason: '试试' }),
    await other('DELETE', `/independent/records/${record.id}`),
    await other('PUT', `/independent/places/${placeId}`, { name: 'x' }),
    await other('POST', `/independent/places/${placeId}/archive`),
    await other('DELETE', `/memos/${memos.list[0].id}`),
    await other('GET', `/notifications/${messages.list[0].id}`),
  ]
  expect(attempts.map(({ status }) => status)).toEqual(attempts.map(() => 404))
  // Here the foreign place is in the body instead of the URL, so the entry is refused as invalid
  // input.
  expect((await other('POST', '/independent/records', daily({ place_id: placeId }))).status).toBe(400)
  expect((await other('GET', '/memos')).data.total).toBe(0)
})

it('handles malformed queries and bodies without failing', async () => {
  const boss = await service.as('13800000002')
  for (const query of ['page=1e99', 'offset=1e99', 'page=2&pageSize=1e99'])
    expect((await boss('GET', `/factory/sales?${query}`)).status).toBe(400)
  const member = await service.as('13800000003')
  // 1500 levels exceed the 50 that `isDeep` allows, so the body is refused before a handler sees
  // it.
  const deep = JSON.parse('{"a":'.repeat(1500) + '1' + '}'.repeat(1500)) as object
  expect((await member('POST', '/attendance/overtime', { deep })).status).toBe(400)
  // The brackets make `__proto__` an ordinary property, which is sent; without them it would set
  // the prototype and be missing from the JSON.
  const odd = { hours: '\ud800', reason: '\u0000', more: [null, { ['__proto__']: 1e308 }] }
  expect((await member('POST', '/attendance/overtime', odd)).status).toBe(200)
})
