/*
 * Sends requests to the service as several accounts and checks the status and data of the answers.
 * Each test starts with a new service and two signed-in accounts, an ordinary user and the
 * operator. A typical test lets a user write something and the operator read the result. A new
 * service already holds records, such as the worker's commissions, so tests compare figures before
 * and after a step instead of expecting fixed totals. The setting OPERATOR_PHONE decides who the
 * operator is, and a test that stubs it affects accounts that have already signed in.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { adminApi } from '@/core/api/admin'
import { httpClient } from '@/core/http/client'
import { operatorPhone } from '../../settings'
import { type TestRequest, createTestService } from '../../testService'

let service: ReturnType<typeof createTestService>
let worker: TestRequest
let operator: TestRequest

beforeEach(async () => {
  service = createTestService()
  worker = await service.as('13800000001')
  // Signs in before a test can stub the setting, so this account keeps the number that was set at
  // the start, even when the operator changes later.
  operator = await service.as(operatorPhone())
})
afterEach(() => {
  service.close()
  // A stubbed OPERATOR_PHONE would otherwise still apply when the next test signs in its operator.
  vi.unstubAllEnvs()
})

describe('operator rights', () => {
  it('refuses all console requests from anyone but the operator, whatever they contain', async () => {
    const consoleRequests: [string, string][] = []
    // The client's own functions supply the list of endpoints. Each HTTP method is replaced by a
    // recorder, so an endpoint added to `adminApi` is tested without a change here.
    for (const method of ['get', 'post', 'put', 'patch'] as const)
      vi.spyOn(httpClient, method).mockImplementation(
        async (url: string) => void consoleRequests.push([method.toUpperCase(), url]) as never,
      )
    // The arguments are placeholders, since only the method and path of the request matter.
    // Nothing is awaited, so each function has to call the client before it first yields.
    for (const operation of Object.values(adminApi) as ((...args: unknown[]) => unknown)[])
      operation(7, {}, {})
    vi.restoreAllMocks()
    // A function that sends no request, or uses a method without a recorder, makes this fail
    // instead of going untested.
    expect(consoleRequests).toHaveLength(Object.keys(adminApi).length)

    const boss = await service.as('13800000002')
    const administrator = await service.as('13800000011')
    // Fields with which a sender might claim the role or another identity. They must not change
    // the answer.
    const claims = { admin_role: 'super_admin', user_id: 1, id: 7, ids: [7] }
    for (const [method, url] of consoleRequests) {
      const body = method === 'GET' ? undefined : claims
      // Without a sign-in the answer is 401. A signed-in account without the right gets 403.
      expect((await service.request(method, url, body)).status, url).toBe(401)
      for (const request of [worker, boss, administrator])
        expect((await request(method, url, body)).status, url).toBe(403)
      // The operator may still get another error, because the placeholder 7 and the claims needn't
      // fit the endpoint. Only a refusal for lack of rights would be wrong.
      expect((await operator(method, url, body)).status, url).not.toBe(403)
    }
  })

  it('depend only on the setting', async () => {
    const claim = { admin_role: 'super_admin' }
    const boss = await service.as('13800000002')
    const { data: added } = await boss('POST', '/factory/staff', { ...claim, name: '小新' })
    // Writes that these users may make to their own data, so each is accepted and could carry a
    // role along with it.
    const writes: [TestRequest, string, string, object][] = [
      [worker, 'POST', '/independent/update-nickname', { nickname: '小满' }],
      [worker, 'PUT', '/independent/salary-settings', { salary_type: 'daily' }],
      [worker, 'PUT', '/independent/profile/skills', { skill_tags: ['焊工'] }],
      [boss, 'PUT', `/factory/staff/${added.id}`, { name: '小新2' }],
      [boss, 'PUT', '/factory/settings', { name: '宏达' }],
    ]
    // The claim is spread last, so it's part of each body. Status 200 shows that the write went
    // through, and the 403 afterwards that it granted nothing.
    for (const [request, method, path, body] of writes)
      expect((await request(method, path, { ...body, ...claim })).status, path).toBe(200)
    for (const request of [worker, boss]) expect((await request('GET', '/admin/stats')).status).toBe(403)

    // The operator is already signed in and still loses the rights at the next request, so they
    // can't be fixed at sign-in.
    vi.stubEnv('OPERATOR_PHONE', '13700000001')
    expect((await operator('GET', '/admin/stats')).status).toBe(403)
    // A phone number entered by a factory isn't verified.
    const phone = operatorPhone()
    // `phone` is now the new operator's number. A factory can neither add an account with it nor
    // give it to an existing one.
    expect((await boss('POST', '/factory/staff', { name: '小高', phone })).status).toBe(400)
    expect((await boss('PUT', `/factory/staff/${added.id}`, { phone })).status).toBe(400)
    // Registration takes a code sent to the number, which proves that the person holds it. The new
    // account therefore gets the role.
    const sms_code = await service.smsCode(phone, 'register')
    const person = { username: '小高', phone, sms_code, password: 'Geheim2027' }
    const { data } = await service.request('POST', '/independent/register', person)
    expect(data.user.admin_role).toBe('super_admin')
    expect((await (await service.as(phone, person.password))('GET', '/admin/stats')).status).toBe(200)
  })

  it('are refused to accounts created by a factory', async () => {
    // The setting names the number of an existing account here, and the answer is still 403: a
    // matching number alone isn't enough.
    vi.stubEnv('OPERATOR_PHONE', '13800000003')
    expect((await (await service.as(operatorPhone()))('GET', '/admin/stats')).status).toBe(403)
  })
})

it('counts repeated errors, and reopens a resolved one', async () => {
  const error = { name: 'TypeError', message: '<b>读不到单价</b>' }
  // Equal reports are counted as one error, so the component decides whether a report repeats a
  // known error or adds a new one. The level is sent as `warn`, which the filter `level=warning`
  // must find too.
  const report = (component = 'render') =>
    service.request('POST', '/logs/report', {
      error,
      component,
      extra: { source: 'frontend', level: 'warn' },
    })
  const found = async (query = '') =>
    (await operator('GET', `/logs/list?search=读不到单价${query}`)).data.list
  const { data: before } = await operator('GET', '/logs/stats')
  await report()
  await report()
  await report('promise')
  // The error that occurred last comes first, so the `render` error is the second entry.
  const [, first] = await found()
  expect(await found()).toHaveLength(2)
  expect(first).toMatchObject({ component: 'render', occurrence_count: 2, resolved: 0 })
  const { data: after } = await operator('GET', '/logs/stats')
  // Three reports add 3 to today's count but only 2 to the pending errors, because the two
  // `render` reports share one entry.
  expect(after.today_count - before.today_count).toBe(3)
  expect(after.dailyTrend.at(-1).error_count).toBe(after.today_count)
  expect(after.pending - before.pending).toBe(2)

  await operator('PUT', '/logs/resolve', { id: first.id, note: '已排查修复' })
  expect(await found('&resolved=0')).toHaveLength(1)
  // Repeating the resolved error makes it pending again, so the next search finds two instead of
  // one.
  await report()
  expect(await found('&resolved=0&level=warning&source=frontend&time=today')).toHaveLength(2)
  expect(await found('&source=backend')).toEqual([])
  const ids = (await found()).map(({ id }: { id: number }) => id)
  expect((await operator('POST', '/logs/batch-resolve', { ids })).data).toEqual({ count: 2 })
  expect(await found('&resolved=0')).toEqual([])
})

it('merges equal feature requests, and creates tickets from other feedback', async () => {
  const content = '想要 语音播报！'
  const feedback = { content, feedback_type: 'feature' }
  await worker('POST', '/independent/feedback', feedback)
  // Differs from the first text by a space and an exclamation mark, which don't count in the
  // comparison.
  await worker('POST', '/independent/feedback', { ...feedback, content: '想要语音播报' })
  await service.request('POST', '/independent/feedback', feedback)
  const { list } = (await operator('GET', '/admin/feature-requests')).data
  // The worker asked twice and someone without an account once. That makes three requests from two
  // users, as a missing user id counts as one user. The text shown is the first one sent.
  expect(list[0]).toMatchObject({ user_input: content, count: 3, user_count: 2, status: 'new' })

  const problem = { content: '打不开', feedback_type: 'problem', phone: '13911112222', rating: 2 }
  await service.request('POST', '/independent/feedback', problem)
  // The empty phone is replaced by the account's number, the first line becomes the subject, and
  // one star makes the ticket urgent.
  const ticket = { nickname: '小满', phone: '', content: '少了一笔\n是昨天的', rating: 1 }
  const { data } = await worker('POST', '/independent/feedback/ticket', ticket)
  const tickets = (await operator('GET', '/support-tickets?status=open')).data.list
  const own = tickets.find(({ id }: { id: number }) => id === data.data.ticket_id)
  expect(own).toMatchObject({ subject: '少了一笔', priority: 'urgent', resolution: '' })
  expect(own.description).toBe('少了一笔\n是昨天的\n\n姓名：小满\n手机：13800000001\n评分：1 星')
  expect(tickets.some(({ description = '' }) => description.includes('13911112222'))).toBe(true)
  // This endpoint needs a sign-in, unlike `/independent/feedback`, which took the problem above
  // without one.
  expect((await service.request('POST', '/independent/feedback/ticket', ticket)).status).toBe(401)
  expect((await worker('POST', '/independent/feedback/ticket', { content: ' ' })).status).toBe(400)
})

it('sends an announcement to all or to active users, once for each idempotency key', async () => {
  const notice = { title: '今晚维护', content: '22点起', target_path: '/reports' }
  const path = '/admin/notifications/broadcast'
  const all = await operator('POST', path, { ...notice, audience: 'all' }, { 'idempotency-key': 'a' })
  // The repeated key returns the first answer, and the worker has one notice afterwards, not two.
  expect(await operator('POST', path, { ...notice, audience: 'all' }, { 'idempotency-key': 'a' })).toEqual(
    all,
  )
  const own = async () =>
    (await worker('GET', '/platform-notices/unread')).data.list.filter(
      ({ title }: { title: string }) => title === notice.title,
    )
  expect(await own()).toHaveLength(1)
  // Without a key the same text is sent again, so the worker gets a second notice.
  const active = await operator('POST', path, { ...notice, audience: 'active' })
  expect(active.data.success_count).toBeLessThan(all.data.success_count)
  expect(await own()).toHaveLength(2)
  expect((await operator('POST', path, { ...notice, audience: 'some' })).status).toBe(400)
})

describe('the promoter programme', () => {
  it('stores its terms as typed, and rejects rates outside 0 to 1', async () => {
    const path = '/admin/promoter/activity-settings'
    // The empty end and the threshold of 0 must come back as they are, not as defaults. The rate
    // would show a conversion to percent, since 0.29 * 100 gives 28.999999999999996.
    const terms = {
      activity_active: true,
      activity_start_at: '2027-01-31T08:00',
      activity_end_at: '',
      commission_rate: 0.29,
      monthly_order_threshold: 0,
    }
    await operator('PUT', path, terms)
    expect((await operator('GET', path)).data).toMatchObject(terms)
    for (const commission_rate of [3, -0.1, 'x'])
      expect((await operator('PUT', path, { ...terms, commission_rate })).status).toBe(400)

    const earned = async () => (await worker('GET', '/promoter/commissions')).data.list
    const before = await earned()
    const [{ id }] = (await operator('GET', '/admin/promoter/rates?q=林小满')).data
    const rate = { commission_rate: 0.5, effective_at: '2027-02-01T00:00' }
    await operator('PUT', `/admin/promoter/rates/${id}`, rate)
    // An array must match in length too, so the search by number finds exactly one promoter.
    expect((await operator('GET', '/admin/promoter/rates?q=13800000001')).data).toMatchObject([
      { override: rate },
    ])
    // A rate set for one person leaves the commissions earned earlier as they were.
    expect(await earned()).toEqual(before)
  })

  it('pays out no more than the settled commission', async () => {
    const balance = async () => (await worker('GET', '/promoter/info')).data.balance
    const request = { payment_method: 'wechat', account: 'xiaoman', account_name: '林小满' }
    const withdraw = (amount: unknown) => worker('POST', '/promoter/withdraw', { ...request, amount })
    const before = await balance()
    // Leaves exactly 30: a balance of 100 would give '70.00'.
    const most = (before - 30).toFixed(2)
    // In order: too little, three decimals, a leading zero, no digit before the point, an
    // exponent, a space, a number instead of a string, and more than the balance.
    for (const amount of ['49.99', '50.123', '050', '.5', '5e1', ' 50', 50, `${before + 0.01}`])
      expect((await withdraw(amount)).status, String(amount)).toBe(400)
    expect((await withdraw(most)).status).toBe(200)
    // The withdrawal is still pending, but its amount has already left the balance.
    expect(await balance()).toBe(30)
    expect((await withdraw('50')).message).toBe('超出可提现余额')
    expect((await worker('GET', '/promoter/withdrawals')).data.list[0]).toMatchObject({
      amount: Number(most),
      status: 'pending',
    })
    const stranger = await service.as('13800000003')
    expect((await stranger('GET', '/promoter/withdrawals')).data.list).toEqual([])
    expect((await stranger('GET', '/promoter/commissions')).data.total).toBe(0)
  })
})

it('counts sales without reversed ones, and lists all of the last thirty days', async () => {
  const stats = async () => (await operator('GET', '/admin/stats')).data
  const before = await stats()
  const boss = await service.as('13800000002')
  const sale = { product_name: '外购件', quantity: 2, unit_price: 12.5, payment_mode: 'cash' }
  const { data } = await boss('POST', '/factory/sales', sale)
  const sold = await stats()
  expect(sold.sales.total).toBe(before.sales.total + 1)
  // The sale adds 2 * 12.5 = 25. The comparison allows for rounding in floating-point sums.
  expect(sold.sales.total_amount).toBeCloseTo(before.sales.total_amount + 25)
  await boss('DELETE', `/factory/sales/${data.id}`)
  // Deleting the sale restores both the number and the amount.
  expect((await stats()).sales).toEqual(before.sales)

  const { data: days } = await operator('GET', '/admin/daily')
  expect(days).toHaveLength(30)
  const { list } = (await operator('GET', '/admin/users?page=1&pageSize=20&keyword=13800000002')).data
  expect((await operator('GET', `/admin/users/${list[0].id}`)).data).toMatchObject({
    name: '周建国',
    user_type: 'factory_owner',
    owned_factory_count: 1,
    last_login_at: expect.stringMatching(/^\d{4}-/),
  })
})
