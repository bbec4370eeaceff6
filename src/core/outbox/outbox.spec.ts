/*
 * Checks how the outbox stores, sends, retries, replaces and refuses writes. Before each test,
 * user 7 signs in with factory 3 and a page opens; opening a further page stands for closing and
 * reopening the application, with the stored writes still on the device. Some tests pass their own
 * `http` object, which fails in a scripted order and records its requests. Others let the page's
 * own client talk to the simulated world and read what arrived from `world.stored`. Many first
 * leave a write waiting after a failure, then change the conditions and flush, retry or discard
 * it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ApiError } from '@/core/http/errors'
import { checkSettlementReady, settlementBlockMessage } from './settlement'
import { testWorld } from './testWorld'

let world: ReturnType<typeof testWorld>
/**
 * Tests replace this when they reopen the page or change accounts. State in memory belongs to one
 * page, so a call on an earlier page would still use its old lanes and flags.
 */
let page: Awaited<ReturnType<typeof world.openPage>>

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  world = testWorld()
  world.signIn('7', 3)
  page = await world.openPage()
})
afterEach(() => world.end())

/** A service that fails with each of these errors in turn, then accepts everything. */
function service(...failures: object[]) {
  // Each request is recorded before its outcome is decided, so the list holds failed attempts too.
  // Its length is therefore the number of attempts, not of accepted writes.
  const requests: unknown[] = []
  return {
    requests,
    async request<T>({ method, url, data }: { method?: string; url: string; data?: unknown }) {
      requests.push([method, url, data])
      // An empty list yields undefined, which means acceptance. A test that expects no further
      // request must therefore check `requests`, because an unexpected one would succeed quietly.
      const facts = failures.shift()
      // The reloaded page has its own copy of the class.
      const { ApiError: PageError } = await import('@/core/http/errors')
      if (facts) throw new PageError((facts as ApiError).message, facts)
      return { id: 42 } as T
    },
  }
}

/**
 * Turns the expected rejection into a value, so that a test can inspect `outboxItem` and
 * `survivesPage`. Both handlers are passed to the same `then`; with a separate `catch`, the error
 * from `expect.fail` would be returned as if it were the write's failure.
 */
const failing = (write: Promise<unknown>) =>
  write.then(
    () => expect.fail('was accepted'),
    (error: ApiError) => error,
  )

describe('a write', () => {
  // `newItem` throws before `store` is called, so nothing is left in the list that could never be
  // sent.
  it('is neither sent nor stored without a URL', async () => {
    await expect(page.outboxRequest({ url: '' })).rejects.toThrow('url required')
    expect(await page.listOutboxItems()).toEqual([])
  })

  // The default parameter applies only to undefined. An empty string gets past it and is replaced
  // by the `||` in `newItem`, hence the two different names.
  it('has the domain "bookkeeping" by default, and "generic" if that is empty', async () => {
    const send = (domain?: string) => page.outboxRequest({ domain, url: '/a', http: service() })
    expect((await send()).item).toMatchObject({ domain: 'bookkeeping', status: 'acked', serverId: 42 })
    expect((await send('')).item.domain).toBe('generic')
  })

  const conflict = { server: { qty: 12 }, client: null, message: '数量已变化' }
  const conflictText = '数量已变化 · 服务器数量=12 / 本地=—'
  // The first four failures say nothing final about the write, so it stays `failed` and waits. A
  // 400 does too if it is marked as a transport error. A 401 isn't counted as an attempt, yet
  // `retries` is 1 after it: a failed write starts at 1. A plain 404 is final, and a conflict
  // keeps `retries` at 0 because the user has to decide.
  it.each([
    [{ httpStatus: 429 }, { status: 'failed', retries: 1 }],
    [{ httpStatus: 0 }, { status: 'failed', retries: 1 }],
    [{ httpStatus: 401 }, { status: 'failed', retries: 1 }],
    [
      { httpStatus: 400, isTransportError: true },
      { status: 'failed', retries: 1 },
    ],
    [
      { httpStatus: 404, message: '没有了' },
      { status: 'rejected', retries: 0, lastError: '没有了' },
    ],
    [
      { httpStatus: 409, conflict },
      { status: 'failed', retries: 0, lastError: conflictText },
    ],
  ])('that fails with %o is kept as %o', async (failure, kept) => {
    const error = await failing(page.outboxRequest({ url: '/a', http: service(failure) }))
    expect(error.outboxItem).toMatchObject(kept)
    expect(await page.listOutboxItems()).toMatchObject([kept])
  })

  // The storage key contains the user, the factory and the write's own key. The second page knows
  // the write only from there, and acceptance must delete the row, or it would be sent again after
  // the next start.
  it('is stored for its account until it is accepted', async () => {
    const key = 'tlx-outbox-v1:7_f3:sync_outbox:k'
    await failing(page.outboxRequest({ url: '/a', idempotencyKey: 'k', http: service({ httpStatus: 0 }) }))
    expect(localStorage.getItem(key)).toContain('"url":"/a"')
    page = await world.openPage()
    expect(await page.flushOutbox({ http: service() })).toEqual({ flushed: 1, failed: 0, skipped: 0 })
    expect(localStorage.getItem(key)).toBeNull()
  })
})

// The decision waited, and meanwhile somebody else decided. If the result is the same,
// `recordFailure` removes the write in the phase `needless`; both "approved" and "deducted" count
// as the same as this approval. Otherwise it stays as a conflict whose text names the other
// decision and its reason, or just says that it was handled elsewhere if the status is missing.
it.each([
  ['approved', undefined],
  ['deducted', undefined],
  ['rejected', '已在别处驳回（先借一半），您的「通过」没有生效'],
  [undefined, '已在别处处理（先借一半），您的「通过」没有生效'],
])('keeps a late decision in the list only if the earlier one, "%s", differs', async (status, text) => {
  const decision = { url: '/factory/borrowing-requests/7/approve', data: { status: 'approved' } }
  await failing(page.outboxRequest({ ...decision, http: service({ httpStatus: 0 }) }))
  const server = { status, reject_reason: '先借一半' }
  const conflict = { server, client: null, message: '单据状态已变化' }
  await page.flushOutbox({ http: service({ httpStatus: 409, conflict }) })
  const kept = await page.listOutboxItems()
  expect(kept.map((item) => item.conflict?.message)).toEqual(text ? [text] : [])
})

// A 409 without conflict details is a refusal, not a conflict. It must not be mistaken for an
// earlier decision by somebody else, which would hide the real reason from the user.
it('shows the service’s message when a decision is refused for another reason', async () => {
  const decision = { url: '/factory/borrowing-requests/7/approve', data: { status: 'approved' } }
  const refusal = { httpStatus: 409, message: '超过本月可借额度' }
  const failure = await failing(page.outboxRequest({ ...decision, http: service(refusal) }))
  expect(failure).toMatchObject({ message: '超过本月可借额度', outboxItem: { status: 'rejected' } })
})

// Storage that throws must not stop the write. The page keeps it in memory, so a flush in the same
// page still finds it, while `survivesPage: false` lets the form warn the user that closing the
// page loses it.
it('reports a write that full storage refused, and still sends it while the page is open', async () => {
  const { localStorage: roomy } = window
  const full = {
    getItem: (key: string) => roomy.getItem(key),
    setItem() {
      throw new DOMException('full', 'QuotaExceededError')
    },
  }
  vi.stubGlobal('localStorage', full)
  const enter = () => failing(page.outboxRequest({ url: '/a', http: service({ httpStatus: 0 }) }))
  expect(await enter()).toMatchObject({ survivesPage: false, outboxItem: { status: 'failed' } })
  expect(await page.flushOutbox({ http: service() })).toMatchObject({ flushed: 1 })
  vi.stubGlobal('localStorage', roomy)
  expect(await enter()).toMatchObject({ survivesPage: true })
})

// Both writes have the key "k", so storing the second overwrites the refused first. That happens
// before the second is sent, which is why the reopened page finds only the value 2 and sends it
// once.
it('replaces a refused entry with the corrected one, even if the page closes at once', async () => {
  const enter = (data: number, failure: object) =>
    failing(page.outboxRequest({ url: '/a', data, idempotencyKey: 'k', http: service(failure) }))
  await enter(1, { httpStatus: 400 })
  await enter(2, { httpStatus: 0 })
  page = await world.openPage()
  const well = service()
  await page.flushOutbox({ http: well })
  expect(well.requests).toEqual([['post', '/a', 2]])
})

describe('a waiting write', () => {
  // The direct send makes `retries` 1, and seven flushes raise it to 8, when the status becomes
  // `dead`. The last two flushes skip it, so there are 8 requests, not 10. These failures count
  // only because `isServiceUp` is set. The hour between flushes is there to outlast the growing
  // retry pause.
  it('is sent only by hand after eight failures', async () => {
    const phases: string[] = []
    // This listener is registered first on purpose: the one after it must still be called.
    page.subscribeOutbox(() => {
      throw new Error('a listener that fails stops nobody')
    })
    page.subscribeOutbox(({ phase, item }) => phases.push(`${phase} ${item?.status}`))
    const broken = service(...Array.from({ length: 8 }, () => ({ httpStatus: 0 })))
    await failing(page.outboxRequest({ url: '/a', http: broken }))
    for (let flush = 0; flush < 9; flush++) {
      world.advanceClock(3_600_000)
      await page.flushOutbox({ http: broken, isServiceUp: true })
    }
    expect(broken.requests).toHaveLength(8)
    expect(phases.at(-1)).toBe('failed dead')

    // A retry by hand starts a dead write at 0 again. The 503 then leaves it `failed` with
    // `retries` 1, so automatic sending goes on instead of ending at once.
    const [dead] = await page.listOutboxItems()
    await page.retryOutboxItem(dead!, service({ httpStatus: 503 })).catch(() => undefined)
    expect(await page.listOutboxItems()).toMatchObject([{ status: 'failed', retries: 1 }])
  })

  // Flushes without `isServiceUp` and retries by hand can't tell whether the service is reachable,
  // so their failures aren't counted. Twelve failures cover the direct send, ten flushes and one
  // retry; the write must still have `retries` 1 afterwards and be accepted by the next flush.
  it.each([
    ['without a connection', { httpStatus: 0 }],
    ['during maintenance', { httpStatus: 503, apiCode: 503 }],
    ['at the rate limit', { httpStatus: 429, apiCode: 429 }],
  ])('is still retried after many attempts %s', async (_, failure) => {
    const dead = service(...Array.from({ length: 12 }, () => failure))
    await failing(page.outboxRequest({ url: '/a', http: dead }))
    for (let look = 0; look < 10; look++) await page.flushOutbox({ http: dead })
    const [waiting] = await page.listOutboxItems()
    await failing(page.retryOutboxItem(waiting!, dead))
    expect(await page.listOutboxItems()).toMatchObject([{ status: 'failed', retries: 1 }])
    const well = service()
    await page.flushOutbox({ http: well })
    expect(well.requests).toHaveLength(1)
  })

  const busy = (retryAfter: string) => {
    const headers = new Headers({ 'Retry-After': retryAfter })
    return { httpStatus: 503, response: { status: 503, data: {}, headers } }
  }
  // The first 503 pauses the whole queue, so "/a" fails and "/b" is skipped without a request.
  // With "120", both are still skipped after 119 seconds and both are sent after 121. With "1",
  // the lower limit of 30 seconds applies instead, so the limits are 29 and 31.
  it.each([
    ['120', 120],
    ['1', 30],
  ])('is not sent before the time in Retry-After, and never within 30 seconds: %s', async (time, seconds) => {
    await failing(page.outboxRequest({ url: '/a', http: service({ httpStatus: 0 }) }))
    await failing(page.outboxRequest({ url: '/b', http: service({ httpStatus: 0 }) }))
    const http = service(busy(time))
    expect(await page.flushOutbox({ http })).toEqual({ flushed: 0, failed: 1, skipped: 1 })
    world.advanceClock((seconds - 1) * 1000)
    expect(await page.flushOutbox({ http })).toMatchObject({ skipped: 2 })
    world.advanceClock(2000)
    expect(await page.flushOutbox({ http })).toMatchObject({ flushed: 2 })
  })

  // An accepted write proves that the service works again, so `followRequest` ends the pause and
  // starts a flush. That flush isn't awaited by the request, so the test has to poll for the empty
  // list.
  it('is sent before the time in Retry-After if the service has accepted another write', async () => {
    await failing(page.outboxRequest({ url: '/a', http: service(busy('3600')) }))
    await page.httpClient.post('/b', {})
    await vi.waitFor(async () => expect(await page.listOutboxItems()).toEqual([]))
  })

  it('does not count an attempt with an expired session', async () => {
    await failing(page.outboxRequest({ url: '/a', http: service({ httpStatus: 0 }) }))
    await page.flushOutbox({ http: service({ httpStatus: 401, apiCode: 401 }) })
    expect(await page.listOutboxItems()).toMatchObject([{ status: 'failed', retries: 1 }])
  })

  // A 403 would normally make the write `rejected`, which can't be undone. While the password must
  // be changed, the service refuses everything, so the status says nothing about this write. Once
  // the flag is gone from `userInfo`, the same write is sent.
  it('is kept while its user has to choose a password', async () => {
    const user = { id: '7', factory_id: 3 }
    localStorage.setItem('userInfo', JSON.stringify({ ...user, need_change_password: true }))
    const strict = service({ httpStatus: 403, apiCode: 403 }, { httpStatus: 403, apiCode: 403 })
    await failing(page.outboxRequest({ url: '/a', http: strict }))
    await page.flushOutbox({ http: strict })
    expect(await page.listOutboxItems()).toMatchObject([{ status: 'failed', retries: 1 }])
    localStorage.setItem('userInfo', JSON.stringify(user))
    expect(await page.flushOutbox({ http: service() })).toMatchObject({ flushed: 1 })
  })

  // Only "/c" is sendable by a flush, hence one flushed and two skipped. The retry of the refused
  // write throws in `maySend`, before any request, so the two requests are "/c" and the
  // conflicting "/a".
  it('is sent again only by hand after a conflict, and never after a refusal', async () => {
    const conflict = { server: null, client: null, message: 'M' }
    await failing(page.outboxRequest({ url: '/a', http: service({ httpStatus: 409, conflict }) }))
    await failing(page.outboxRequest({ url: '/b', http: service({ httpStatus: 400 }) }))
    await failing(page.outboxRequest({ url: '/c', http: service({ httpStatus: 0 }) }))
    const well = service()
    expect(await page.flushOutbox({ http: well })).toEqual({ flushed: 1, failed: 0, skipped: 2 })
    const [conflicting, refused] = await page.listOutboxItems()
    await expect(page.retryOutboxItem(refused!, well)).rejects.toThrow('was rejected')
    await page.retryOutboxItem(conflicting!, well)
    expect(well.requests).toHaveLength(2)
    expect(await page.discardOutboxItem(refused!)).toBe(true)
    expect(await page.listOutboxItems()).toEqual([])
  })

  // The snapshot takes the service's current quantity, 12 instead of 20, although the service
  // calls the field `qty`; the unit, which the conflict doesn't mention, stays. Without this the
  // retry would meet the same conflict again. A PUT has a subject and gets a new time of entry, a
  // POST to this URL has none and keeps its own.
  it.each([
    ['put', 'an edit counts from now'],
    ['post', 'new work keeps its time of entry'],
  ])('expects the current values when a conflicting %s is sent again; %s', async (method) => {
    const data = { quantity: -4, expected_snapshot: { quantity: 20, unit: 'kg' } }
    const conflict = { server: { qty: 12 }, client: null, message: 'M' }
    const http = service({ httpStatus: 409, conflict })
    await failing(page.outboxRequest({ method, url: '/stock', data, http }))
    const [item] = await page.listOutboxItems()
    const well = service()
    // Only `Date` is faked, so timers still run. It stands still one minute ahead, which makes the
    // new time of entry exact to compare and different from the original one.
    vi.useFakeTimers({ now: Date.now() + 60_000, toFake: ['Date'] })
    const request = vi.spyOn(well, 'request')
    await page.retryOutboxItem(item!, well)
    const read = { ...data, expected_snapshot: { quantity: 12, unit: 'kg' } }
    expect(well.requests).toEqual([[method, '/stock', read]])
    const entered_at = method === 'put' ? Date.now() : item!.enteredAt
    expect(request.mock.lastCall![0]).toMatchObject({ params: { entered_at } })
    vi.useRealTimers()
  })

  // An earlier edit to 8100 may have arrived although its response was lost. If the service then
  // reports 8100 where 6500 was expected, the difference comes from the user's own edit, so the
  // write is sent again at once with 8100 as the expected value. An edit to 0 matches a reported
  // null in the same way. 8000 matches neither edit, so it is a real conflict.
  it.each([
    ['a lost response', 8100, 'is sent again', []],
    ['a lost response that ended the wage', null, 'is sent again', []],
    ['a colleague’s change', 8000, 'stays for the user to decide', [8000]],
  ])('after %s, an edit that expects the older value %s', async (_, current, _end, conflicts) => {
    const edit = (monthly_salary: number) => ({
      method: 'put',
      url: '/factory/staff/5',
      data: { name: '小韦', monthly_salary, expected_snapshot: { monthly_salary: 6500 } },
    })
    await failing(page.outboxRequest({ ...edit(current ? 8100 : 0), http: service({ httpStatus: 0 }) }))
    await failing(page.outboxRequest({ ...edit(8250), http: service({ httpStatus: 0 }) }))
    const conflict = { server: { monthly_salary: current }, client: null, message: 'M' }
    const http = service({ httpStatus: 409, conflict })
    await page.flushOutbox({ http })
    const kept = (await page.listOutboxItems()).filter((item) => item.conflict)
    expect(kept.map((item) => item.conflict!.server!.monthly_salary)).toEqual(conflicts)
    const again = { ...edit(8250).data, expected_snapshot: { monthly_salary: current } }
    if (!kept.length) expect(http.requests).toEqual([expect.anything(), ['put', '/factory/staff/5', again]])
  })

  it('is sent as entered, even if the form was cleared', async () => {
    const form = { amount: 80 }
    await failing(page.outboxRequest({ url: '/a', data: form, http: service({ httpStatus: 0 }) }))
    form.amount = 0
    const well = service()
    await page.flushOutbox({ http: well })
    expect(well.requests).toEqual([['post', '/a', { amount: 80 }]])
  })

  // After a lost connection, the service may already have booked the write. Discarding it would
  // tell the user that it is gone, so `discardOutboxItem` allows this only for refused and
  // conflicting writes.
  it('cannot be discarded while it may still be accepted', async () => {
    await failing(page.outboxRequest({ url: '/a', http: service({ httpStatus: 0 }) }))
    const [waiting] = await page.listOutboxItems()
    expect(await page.discardOutboxItem(waiting!)).toBe(false)
  })

  // A stored status of `syncing` looks the same for a running request and for one cut off by
  // closing the page. The `lanes` map tells them apart, because it exists only in memory. Putting
  // a running write back to `pending` could send it twice.
  it('is not recovered while this page is sending it', async () => {
    let respond: (value: object) => void = () => undefined
    const http = { request: () => new Promise<never>((resolve) => (respond = resolve as typeof respond)) }
    const sent = page.outboxRequest({ url: '/a', http })
    const states = async () => (await page.listOutboxItems()).map(({ status }) => status)
    await vi.waitFor(async () => expect(await states()).toEqual(['syncing']))
    expect(await page.recoverSyncingOutboxItems()).toEqual([])
    respond({ id: 42 })
    await sent
    expect(await states()).toEqual([])
  })

  // The `flushing` flag is set before the first `await`, so the second call already sees it, even
  // though both start in the same turn.
  it('is sent by one flush at a time', async () => {
    const [first, second] = await Promise.all([page.flushOutbox(), page.flushOutbox()])
    expect([first.reason, second.reason]).toEqual([undefined, 'in-progress'])
  })
})

describe('a write without a response', () => {
  const enter = (key: string) => page.outboxRequest({ url: '/a', idempotencyKey: key })
  /** Lets another request succeed after this time. Returns how many writes the service has stored. */
  async function storedAfter(ms: number) {
    world.advanceClock(ms)
    // Any response makes `followRequest` start a flush in the background if a retry is due. The
    // loop below asks for another flush until the answer is no longer "in-progress", so the count
    // is taken only after the background one has finished.
    await page.httpClient.get('/any').catch(() => undefined)
    await vi.waitFor(async () =>
      expect((await page.flushOutbox({ isServiceUp: true })).reason).toBeUndefined(),
    )
    return world.stored.length
  }

  // The first pause is 30 seconds: nothing is sent after 29, but the write goes out after 31. The
  // GET takes the fault "none" and the resent write takes "serverError", so the pause becomes 60
  // seconds. Nothing happens after 59 more, and after 61 the write is stored.
  it('is sent again when the service responds, after a pause that doubles', async () => {
    world.setFaults('noResponse')
    await failing(enter('k'))
    expect(await storedAfter(29_000)).toBe(0)
    world.setFaults('none', 'serverError')
    await storedAfter(2000)
    expect(await storedAfter(59_000)).toBe(0)
    expect(await storedAfter(2000)).toBe(1)
  })

  // Part 1 is booked, part 2 gets no response and part 3 isn't tried, so it stays `pending`. Part
  // 3 has no failure of its own and goes out at the next response, which makes 2 stored; part 2
  // follows after its 30 seconds.
  it('keeps the rest of its series waiting too', async () => {
    const series = (key: string) =>
      page.outboxSeries(
        [1, 2, 3].map((part) => ({ part, url: '/a', data: { part } })),
        { idempotencyKey: key },
      )
    world.setFaults('none', 'noResponse')
    expect(await failing(series('k'))).toMatchObject({ outboxItem: { status: 'failed' }, survivesPage: true })
    expect((await page.listOutboxItems()).map(({ status }) => status).sort()).toEqual(['failed', 'pending'])
    expect(await storedAfter(0)).toBe(2)
    expect(await storedAfter(31_000)).toBe(3)

    // The booked part keeps the key, so the corrected form needs a new one.
    world.setFaults('refused')
    // A refusal doesn't stop the series: part 1 is refused, parts 2 and 3 are booked, and the
    // total rises from 3 to 5. The error keeps its message but loses its HTTP status, so that
    // callers don't take the whole series for refused.
    const refusal = await failing(series('r'))
    expect([refusal.message, refusal.httpStatus]).toEqual(['不能这样记', undefined])
    expect(world.stored).toHaveLength(5)
  })
})

// Here the rows lie together in one object under the account's key, not each under its own. Scope,
// factory and `enteredAt` are missing, so reading must supply a scope, and the time of entry sent
// along falls back to `createdAt`.
it('sends a stored write that lacks the optional fields', async () => {
  const item = {
    idempotencyKey: 'old',
    domain: 'records.submit',
    payload: { method: 'post', url: '/a', data: { n: 1 } },
    status: 'pending',
    retries: 0,
    serverId: null,
    lastError: null,
    createdAt: 1,
    updatedAt: 1,
    _pk: 'old',
  }
  localStorage.setItem('tlx-outbox-v1:7_f3:sync_outbox', JSON.stringify({ old: item }))
  await page.flushOutbox()
  expect(world.stored).toMatchObject([{ key: 'old', data: { n: 1 } }])
  expect(await page.listOutboxItems()).toEqual([])
})

// The row has no payload and its key is an object. It must neither break the reading of the other
// rows nor vanish silently, so it appears as a refused write that the user can discard.
it('shows a damaged write as refused, and still sends the others', async () => {
  const damaged = { _pk: 'odd', idempotencyKey: { odd: 1 }, domain: 'records.submit', status: 'pending' }
  localStorage.setItem('tlx-outbox-v1:7_f3:sync_outbox:odd', JSON.stringify(damaged))
  await page.outboxRequest({ url: '/a', data: { n: 1 }, http: service({ httpStatus: 0 }) }).catch(() => {})
  await page.flushOutbox()
  expect(world.stored).toHaveLength(1)
  const [item] = await page.listOutboxItems()
  expect(item).toMatchObject({ summary: '无法读取的单据', status: 'rejected' })
  expect(await page.discardOutboxItem(item!)).toBe(true)
  expect(await page.listOutboxItems()).toEqual([])
})

describe('edits of the same record', () => {
  const lost = { httpStatus: 0 }
  const edit = (data: object, ...failures: object[]) =>
    page.outboxRequest({ method: 'PUT', url: '/products/5', data, http: service(...failures) })

  const waiting = async () => (await page.listOutboxItems()).map(({ payload }) => payload.data)

  // In the second edit the accepted price 6 takes the place of 5, and `price` leaves its snapshot,
  // so that only the name is still compared with the service. The first edit has no change of its
  // own left and disappears.
  it('removes the fields of an accepted edit from older waiting ones', async () => {
    const seen = { price: 4, name: 'M' }
    await failing(edit({ price: 5, expected_snapshot: seen }, lost))
    await failing(edit({ price: 5, name: 'N', expected_snapshot: seen }, lost))
    await edit({ price: 6 })
    expect(await waiting()).toEqual([{ price: 6, name: 'N', expected_snapshot: { name: 'M' } }])
  })

  // A direct edit gets its moment when the request starts, not when the response arrives. The PUT
  // is deliberately not awaited until the edit to 7 has been made: that edit is newer and stays
  // whole, while the older one loses its price and keeps the name.
  it('removes the fields of a direct edit too, but not from edits made after it', async () => {
    await failing(edit({ price: 5, name: 'N' }, lost))
    const direct = page.httpClient.put('/products/5', { price: 6 })
    await failing(edit({ price: 7 }, lost))
    await direct
    expect(await waiting()).toEqual(expect.arrayContaining([{ name: 'N' }, { price: 7 }]))
  })

  // Edits are ordered by `createdAt`. The stored one is dated tomorrow, so after the correction a
  // new edit must still get a later moment than that. Taken straight from the clock, it would seem
  // older, and the waiting price 5 would later overwrite 6.
  it('does not restore an old price after the phone’s clock is corrected', async () => {
    const tomorrow = Date.now() + 86_400_000
    const clock = vi.spyOn(Date, 'now').mockReturnValue(tomorrow)
    await failing(edit({ price: 5 }, lost))
    clock.mockRestore()
    page = await world.openPage()
    await page.recoverSyncingOutboxItems()
    await edit({ price: 6 })
    expect(await page.listOutboxItems()).toEqual([])
  })

  // The flush comes to the older edit first, but `resend` sends the newer one before it.
  // Acceptance of price 6 reduces the older edit to its name, and this remainder is a new item
  // that the flush finds in its next round.
  it('sends the newest edit first, then what remains of older ones', async () => {
    await failing(edit({ price: 5, name: 'N' }, lost))
    await failing(edit({ price: 6 }, lost))
    const well = service()
    await page.flushOutbox({ http: well })
    expect(well.requests).toEqual([
      ['put', '/products/5', { price: 6 }],
      ['put', '/products/5', { name: 'N' }],
    ])
  })

  // Both URLs lead to the same kind of record, so the lookup goes by subject and id. The change
  // for employee 8 must not appear among those for 7.
  it('returns waiting changes of a record, whichever URL they are for', async () => {
    const { waitingChanges } = await import('./waitingChanges')
    const put = (url: string, data: object) =>
      failing(page.outboxRequest({ method: 'put', url, data, http: service(lost) }))
    await put('/factory/3/fixed-salary-employees/7', { monthly_salary: 8200 })
    await put('/factory/staff/8', { monthly_salary: 1 })
    expect(await waitingChanges('staff.update', 7)).toEqual({ monthly_salary: 8200 })
  })

  // The edit to 5 can't go before 7, and the failure of 7 ends that attempt. The edit to 6 is held
  // back by 7 as well, and 7 itself has already been tried in this flush.
  it('tries only the newest edit, and only once, while the service is down', async () => {
    for (const price of [5, 6, 7]) await failing(edit({ price }, lost))
    const down = service(...Array.from({ length: 9 }, () => ({ httpStatus: 503, apiCode: 503 })))
    await page.flushOutbox({ http: down })
    expect(down.requests).toEqual([['put', '/products/5', { price: 7 }]])
  })

  // Both edits have the same subject and so share a lane, in which the second send starts only
  // after the first has settled.
  it('sends a newer edit only after a slow older one', async () => {
    const arrived: unknown[] = []
    const slowFirst = {
      async request<T>({ data }: { data?: unknown }) {
        if (!arrived.length) await new Promise((resolve) => setTimeout(resolve, 20))
        arrived.push(data)
        return {} as T
      },
    }
    const send = (data: number) =>
      page.outboxRequest({ method: 'put', url: '/products/5', data, http: slowFirst })
    await Promise.all([send(5), send(6)])
    expect(arrived).toEqual([5, 6])
  })
})

describe('writes of several accounts', () => {
  // "/a" is sent, "/b" meets the expired session, and "/c" is skipped because the token has
  // changed. User 8 sees none of these writes; they go out only when user 7 is signed in again.
  it('are not sent after the session ends', async () => {
    await page.httpClient.get('/any')
    for (const url of ['/a', '/b', '/c'])
      await failing(page.outboxRequest({ url, http: service({ httpStatus: 0 }) }))
    world.setFaults('none', 'expired')
    expect(await page.flushOutbox()).toEqual({ flushed: 1, failed: 1, skipped: 1 })
    world.signIn('8', 3)
    expect(await page.flushOutbox()).toEqual({ flushed: 0, failed: 0, skipped: 0 })
    world.signIn('7', 3)
    await page.flushOutbox()
    expect(world.stored.map(({ user }) => user)).toEqual(['7', '7', '7'])
  })

  // Windows share `localStorage`, but this page still sends with the token it was opened with. A
  // new write must belong to that token's user, not to the one who signed in last, or it would be
  // booked for the wrong person.
  it('stay with their user when another window signs in someone else', async () => {
    const mine = localStorage.getItem('token')!
    const { connectClient } = await import('@/core/http/client')
    connectClient({ session: { token: () => mine, expire: () => undefined }, notify: () => undefined })
    world.signIn('8', 3)
    await failing(page.outboxRequest({ url: '/a', http: service({ httpStatus: 0 }) }))
    expect(localStorage.getItem('tlx-outbox-v1:8_f3:sync_outbox')).toBeNull()
    expect(await page.listOutboxItems()).toHaveLength(1)
  })
})

// Joining a factory changes the account's storage scope, so the new page has to take over the
// writes of the personal one. The last check returns to the personal scope: an original left
// behind there would be sent a second time.
it.each([false, true])(
  'sends waiting entries of the personal ledger after the user joins a factory (native: %s)',
  async (native) => {
    world.end()
    world = testWorld({ native })
    world.signIn('7')
    page = await world.openPage()
    world.setFaults('noResponse')
    await failing(page.outboxRequest({ url: '/independent/records', data: { quantity: 10 } }))
    world.signIn('7', 3)
    page = await world.openPage()
    await page.flushOutbox()
    expect(world.stored).toMatchObject([{ user: '7', data: { quantity: 10 } }])
    world.signIn('7')
    page = await world.openPage()
    expect(await page.listOutboxItems()).toEqual([])
  },
)

// A move writes the copy before it deletes the original. When the copy can't be written, the
// original must still be listed, and after the later move there must be one entry, neither lost
// nor doubled.
it('keeps the original of a moved write until the device has room for the copy', async () => {
  world.signIn('7')
  page = await world.openPage()
  await failing(page.outboxRequest({ url: '/independent/records', http: service({ httpStatus: 0 }) }))
  world.signIn('7', 3)
  const { localStorage: roomy } = window
  const refuse = () => {
    throw new DOMException('full', 'QuotaExceededError')
  }
  // Storage methods work only with a real store as `this`, so they are bound to it instead of to
  // the proxy. Only `setItem` is replaced; reading and deleting work as usual.
  const read = (store: Storage, name: string) => {
    const value: unknown = Reflect.get(store, name)
    return name === 'setItem' ? refuse : typeof value === 'function' ? value.bind(store) : value
  }
  vi.stubGlobal('localStorage', new Proxy(roomy, { get: read as never }))
  page = await world.openPage()
  expect(await page.listOutboxItems()).toHaveLength(1)
  vi.stubGlobal('localStorage', roomy)
  page = await world.openPage()
  expect(await page.listOutboxItems()).toHaveLength(1)
})

it.each([false, true])(
  'sends waiting entries with their time and factory after the user has left the factory (native: %s)',
  async (native) => {
    world.end()
    world = testWorld({ native })
    world.signIn('7', 3)
    page = await world.openPage()
    // The phone's clock is a day ahead.
    const yesterday = Date.now() - 86_400_000
    // Imported after the page has opened, so that the service's time reaches the copy of the
    // module that the page uses.
    const { learnServiceTime } = await import('../clock')
    learnServiceTime(String(yesterday))
    world.setFaults('noResponse')
    await failing(page.outboxRequest({ url: '/factory/records', data: { quantity: 10 } }))
    world.signIn('7')
    // The write has moved to the personal scope but still names factory 3, which is sent as
    // `entered_for`. Its time of entry comes from `serviceNow()`, so it matches the service's time
    // and not the phone's, which is a day off.
    expect(await page.listOutboxItems()).toMatchObject([{ factory: '3', scope: { copy: '7_personal' } }])
    await page.flushOutbox()
    expect(world.stored).toMatchObject([{ user: '7', enteredFor: '3' }])
    expect(Math.abs(world.stored[0]!.enteredAt! - yesterday)).toBeLessThan(60_000)
  },
)

// Without support for entry times, `needSameFactory` asks for the current factory before each
// stored write. The first answer is 3, so the advance of 100 is sent; the second is 5, so the
// advance of 200 is refused on the device and never reaches the service.
it('refuses a waiting entry with an explanation after its worker has changed factories', async () => {
  world.dropEntryTimes(3)
  const advance = (amount: number) =>
    failing(page.outboxRequest({ url: '/factory/borrowing-requests', data: { amount } }))
  world.setFaults('noResponse')
  await advance(100)
  await page.flushOutbox()
  world.setFaults('noResponse')
  await advance(200)
  world.dropEntryTimes(5)
  await page.flushOutbox()
  expect(world.stored).toMatchObject([{ data: { amount: 100 } }])
  expect(await page.listOutboxItems()).toMatchObject([
    { status: 'rejected', lastError: '这笔是在原来的工厂记的，您已不在那里，没有入账' },
  ])
})

it('announces an entry sent by another window, but only to its own user', async () => {
  const phases: string[] = []
  const changed = vi.fn()
  const { item } = await page.outboxRequest({ url: '/factory/products', http: service() })
  // Subscribed only after the write was sent, so the list holds nothing but phases announced by
  // the other window.
  page.subscribeOutbox(({ phase }) => phases.push(phase))
  page.followOtherWindows(page.isOwn)
  window.addEventListener('data-changed', changed)
  const newValue = JSON.stringify({ phase: 'acked', item })
  // Browsers fire `storage` only in the other windows, so the event is made by hand. The same news
  // comes twice, and the second time user 8 is signed in, so neither the listener nor
  // `data-changed` may react.
  const announce = () =>
    window.dispatchEvent(Object.assign(new Event('storage'), { key: 'outbox_news', newValue }))
  announce()
  world.signIn('8', 3)
  announce()
  expect(phases).toEqual(['acked'])
  expect(changed).toHaveBeenCalledOnce()
})

// Accepted entries and unknown states don't block the payment. A refused one does, because it
// isn't booked and the wages would be calculated without it.
it('allows paying wages only when nothing waits', async () => {
  expect(await checkSettlementReady({ outboxItems: [] })).toEqual({ ok: true })
  expect(await checkSettlementReady({ outboxItems: [{ status: 'acked' }, { status: 'other' }] })).toEqual({
    ok: true,
  })
  const { reason } = await checkSettlementReady({ outboxItems: [{ status: 'rejected' }] })
  expect(settlementBlockMessage(reason)).toBe('还有单据未入账，请先到「未入账」处理后再结算')
})
