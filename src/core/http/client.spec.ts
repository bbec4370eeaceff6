/*
 * Tests the HTTP client against a stubbed `fetch`: the requests it sends, the data it returns, the
 * `ApiError` it throws, and the toasts, reports, membership checks and reload events that go with
 * them. `respondWith` queues replies, which are used up in the order of the requests, whoever
 * sends them. `connectClient` installs the session and `notify` before each test, and tests that
 * need more callbacks connect again. The client remembers its last membership check from one test
 * to the next, so two tests first move a fake clock far ahead.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { onDataChanged } from '../events'
import { typing } from '../typing'
import { connectClient, httpClient, path, type RequestConfig } from './client'
import { isDegraded } from './degraded'
import { ApiError, errorText, isRejection } from './errors'

const fetched = vi.fn<typeof fetch>()
const notify = vi.fn()
/**
 * Both functions use `token` only when they are called, so it may be declared after them.
 */
const session = { token: () => token, expire: vi.fn(() => void (token = '')) }
let token = ''

beforeEach(() => {
  token = 'T1'
  vi.stubGlobal('fetch', fetched)
  connectClient({ session, notify })
})

// Resetting the mocks also drops replies that a test left in the queue, which would otherwise
// answer requests of the next one. `expire` gets its implementation after the reset, so that it
// surely empties the token again.
afterEach(() => {
  vi.useRealTimers()
  vi.resetAllMocks()
  session.expire.mockImplementation(() => void (token = ''))
})

/**
 * Queues a single reply. The `Response` is created when the request is made, one for each, because
 * a body can be read only once.
 */
const respondWith = (body: unknown, status = 200, headers = {}) =>
  fetched.mockImplementationOnce(async () => new Response(JSON.stringify(body), { status, headers }))

/**
 * `call` counts all calls of `fetch` in the test, including any reports.
 */
const sent = (call = 0) => {
  const [url, init] = fetched.mock.calls[call]!
  return { url, body: init?.body, method: init?.method, headers: init?.headers as Headers }
}
/**
 * Reports pass through the same stubbed `fetch` as other requests, so they are picked out by their
 * URL.
 */
const reports = () =>
  fetched.mock.calls
    .filter(([url]) => url === '/api/logs/report')
    .map(([, init]) => JSON.parse(String(init?.body)))

/**
 * Turns the rejection into a value for further checks. If the request succeeds, its data arrives
 * here instead and fails the check, so a missing error can't go unnoticed.
 */
async function failureOf(config: Partial<RequestConfig> = {}) {
  const failure = await httpClient
    .request({ url: '/factory/records', ...config })
    .catch((error: unknown) => error)
  expect(failure).toBeInstanceOf(ApiError)
  return failure as ApiError
}

it('checks membership when a response names another factory, and regularly if none is named', async () => {
  vi.useFakeTimers()
  const reviewMembership = vi.fn()
  connectClient({ session: { ...session, reviewMembership, factory: () => '3' }, notify })
  const reviewsAfter = async (headers: object) => {
    respondWith({ code: 0, data: [] }, 200, headers)
    await httpClient.get('/any')
    return reviewMembership.mock.calls.length
  }
  expect(await reviewsAfter({ 'X-Factory-Id': '3' })).toBe(0)
  expect(await reviewsAfter({ 'X-Factory-Id': '0' })).toBe(1)
  // After an hour, a response that names no factory leads to a check. The second request follows
  // at once and adds none, so both counts are 2; another hour later the count is 3.
  vi.advanceTimersByTime(3_600_000)
  expect([await reviewsAfter({}), await reviewsAfter({})]).toEqual([2, 2])
  vi.advanceTimersByTime(3_600_000)
  expect(await reviewsAfter({})).toBe(3)
})

it('checks membership every 30 seconds at most, even if the check itself fails', async () => {
  vi.useFakeTimers()
  // The client remembers its last check, so the clock moves past those of other tests.
  vi.advanceTimersByTime(1e9)
  // These are replies to the check's own request: a refusal, a rate limit, and a success that
  // names factory 5 instead of 3. Each could call for another check and so start an endless loop.
  for (const reply of [
    () => respondWith({ code: 403, message: '请先修改默认密码' }, 403),
    () => respondWith({ code: 429 }, 429, { 'X-Factory-Id': '5' }),
    () => respondWith({ code: 0, data: {} }, 200, { 'X-Factory-Id': '5' }),
  ]) {
    fetched.mockClear()
    const reviewMembership = () => {
      // Ends the loop if the limit fails, so that the test reports a wrong count instead of
      // hanging.
      if (fetched.mock.calls.length > 20) return
      reply()
      void httpClient.get('/independent/auth-status').catch(() => undefined)
    }
    connectClient({ session: { ...session, reviewMembership, factory: () => '3' }, notify })
    // Lets time pass, has a request refused to prompt a check, and waits another 100 ms for the
    // check's request. Returns the number of checks so far, not just the new ones.
    const checksAfter = async (ms: number) => {
      await vi.advanceTimersByTimeAsync(ms)
      respondWith({ code: 403, message: '请先修改默认密码' }, 403)
      await httpClient.get('/any').catch(() => undefined)
      await vi.advanceTimersByTimeAsync(100)
      return fetched.mock.calls.filter(([url]) => url === '/api/independent/auth-status').length
    }
    // Counting the 100 ms of each step, the later requests come 1.1, 29.2 and 30.3 seconds after
    // the first. Only the last is beyond the 30 seconds and leads to a second check.
    expect([await checksAfter(60_000), await checksAfter(1000), await checksAfter(28_000)]).toEqual([1, 1, 1])
    expect(await checksAfter(1000)).toBe(2)
  }
})

it('checks membership at once only if an entry was refused for lack of it, otherwise after typing', async () => {
  vi.useFakeTimers()
  // The client remembers its last check, so the clock moves past those of other tests.
  vi.advanceTimersByTime(2e9)
  const reviewMembership = vi.fn()
  // The replacement only records the call and never runs what it is given. A delayed check
  // therefore can't be mistaken for an immediate one.
  const whenNothingTyped = vi.spyOn(typing, 'whenNothingTyped').mockImplementation(() => undefined)
  connectClient({ session: { ...session, reviewMembership, factory: () => '3' }, notify })
  // The same message leads to a check at once for a write, but waits for a read, when no entry was
  // refused. A disabled feature says nothing about membership and leads to neither.
  for (const [method, body, isChecked, isDelayed] of [
    ['get', { message: '无权查看' }, false, true],
    ['post', { message: '无权提交' }, false, true],
    ['get', { message: '非工厂用户' }, false, true],
    ['post', { message: '非工厂用户' }, true, false],
    ['get', { error: 'FEATURE_DISABLED' }, false, false],
  ] as const) {
    // Passes the 30 seconds between checks, so that one row can't suppress the check of the next.
    vi.advanceTimersByTime(60_000)
    reviewMembership.mockClear()
    whenNothingTyped.mockClear()
    // The response names the session's own factory, so only the refusal itself can be the reason
    // for a check.
    respondWith(body, 403, { 'X-Factory-Id': '3' })
    await failureOf({ method })
    // The body is compared too, so that a failure shows which row it belongs to.
    expect([body, reviewMembership.mock.calls.length > 0, whenNothingTyped.mock.calls.length > 0]).toEqual([
      body,
      isChecked,
      isDelayed,
    ])
  }
  // Other tests share the `typing` object, so its own method must come back.
  whenNothingTyped.mockRestore()
})

// A deletion has reached its goal if the record is already gone, so it succeeds, while changing
// such a record still fails. The 404 must be the service's own answer about the record: a bare
// "Not Found" or the framework's "Cannot DELETE" concerns the address, and the record may still
// exist.
it('accepts a deletion if the record is already deleted', async () => {
  respondWith({ code: 404, message: '记录不存在或已删除' }, 404)
  await expect(httpClient.delete('/independent/records/7')).resolves.toBeUndefined()
  respondWith({ code: 404, message: '记录不存在或已删除' }, 404)
  await expect(httpClient.put('/independent/records/7', {})).rejects.toThrow('已删除')
  respondWith('Not Found', 404)
  await expect(httpClient.delete('/independent/records/7')).rejects.toThrow()
  respondWith({ statusCode: 404, message: 'Cannot DELETE /api/independent/records/7' }, 404)
  await expect(httpClient.delete('/independent/records/7')).rejects.toThrow()
})

it('reloads pages once the service responds after a write without a response', async () => {
  const changed = vi.fn()
  const stop = onDataChanged(changed)
  fetched.mockRejectedValueOnce(new Error('offline'))
  await httpClient.delete('/independent/records/7').catch(() => undefined)
  // Whether the deletion took effect is unknown, and the service can't be reached yet, so a reload
  // would be too early.
  expect(changed).not.toHaveBeenCalled()
  // Two successful reads follow, but only the first may lead to a reload.
  for (const _ of [1, 2]) {
    respondWith({ code: 0, data: [] })
    await httpClient.get('/any')
  }
  // A rate limit means that nothing was changed.
  respondWith({ code: 429 }, 429)
  await httpClient.delete('/independent/records/7').catch(() => undefined)
  respondWith({ code: 0, data: [] })
  await httpClient.get('/any')
  // One event in all, for the deletion without a response; the second read and the rate-limited
  // deletion add none.
  expect(changed.mock.calls.map(([type]) => type)).toEqual(['record'])
  stop()
  await vi.dynamicImportSettled()
})

it('reloads pages after a write without a response, even if the user sends nothing more', async () => {
  vi.useFakeTimers()
  const changed = vi.fn()
  const stop = onDataChanged(changed)
  // The first failure is for the deletion, the second for whichever request comes next. So nothing
  // has been announced after 1.5 seconds, and the reply queued then is fetched without any request
  // by the test.
  fetched.mockRejectedValueOnce(new Error('offline')).mockRejectedValueOnce(new Error('offline'))
  await httpClient.delete('/independent/records/7').catch(() => undefined)
  await vi.advanceTimersByTimeAsync(1500)
  expect(changed).not.toHaveBeenCalled()
  respondWith({ code: 0, data: null })
  await vi.advanceTimersByTimeAsync(2000)
  expect(changed.mock.calls.map(([type]) => type)).toEqual(['record'])
  stop()
})

describe('a response', () => {
  // An envelope inside `data` is unwrapped too, but not if that would lose a field: `total` keeps
  // its list wrapped, while a list alone is returned bare. Marks such as `degraded` are added to
  // objects; a list or number comes back without a visible one. Even an empty `degraded` list in
  // `meta` counts as a mark.
  it.each<[body: object, expected: unknown, headers?: object]>([
    [{ code: 0, data: [1, 2], degraded: true }, [1, 2]],
    [
      { code: 200, data: { a: 1 }, meta: { degraded: [] }, message: 'M' },
      { a: 1, meta: { degraded: [] }, degraded: true, message: 'M' },
    ],
    [{ code: 0, data: null }, null],
    [{ code: 0, data: 7, degraded: true }, 7],
    [{ code: 0, data: { a: 1 } }, { a: 1, degraded: true }, { 'X-Kept-Copy': '1' }],
    [{ code: 0, data: { success: true, data: { a: 1 } } }, { a: 1 }],
    [{ code: 0, data: { data: { list: null } } }, { list: [] }],
    [{ code: 0, data: { data: [1] } }, [1]],
    [
      { code: 0, data: { data: { a: 1 }, meta: { at: 'T' } } },
      { a: 1, meta: { at: 'T' } },
    ],
    [
      { code: 0, data: { data: { a: 1 }, degraded: true } },
      { a: 1, degraded: true },
    ],
    [
      { code: 0, data: { data: [1], total: 40 } },
      { data: [1], total: 40 },
    ],
    [{ code: 0, data: { data: null } }, { data: null }],
  ])('returns the data of %j', async (body, expected, headers = {}) => {
    respondWith(body, 200, headers)
    expect(await httpClient.get('/any')).toEqual(expected)
    expect(notify).not.toHaveBeenCalled()
  })

  // A list has no field for the mark, yet `isDegraded` must recognise it. The same data from the
  // service follows, to show that the mark belongs to one response and not to equal content.
  it.each([{ list: [1] }, [1]])('marks data from a copy on this device: %j', async (data) => {
    respondWith({ code: 0, data }, 200, { 'X-Kept-Copy': '1' })
    respondWith({ code: 0, data })
    expect([isDegraded(await httpClient.get('/any')), isDegraded(await httpClient.get('/any'))]).toEqual([
      true,
      false,
    ])
  })

  // A row without `toast` or `reported` demands that there is none. In a 200 response, a code in
  // words gives the status 400, while a number becomes the status itself, such as 1001 or 503.
  // Ordinary refusals aren't reported, because they need no attention beyond the toast.
  it.each<[string, number, unknown, { toast?: string; failure: Partial<ApiError>; reported?: string }]>([
    [
      'a coded refusal',
      200,
      { code: 'E_RULE', message: '库存不足' },
      {
        toast: '库存不足',
        failure: { message: '库存不足', httpStatus: 400, apiCode: 'E_RULE', isTransportError: false },
      },
    ],
    [
      'a numbered refusal',
      200,
      { code: 1001 },
      { toast: '请求失败', failure: { httpStatus: 1001 }, reported: 'ApiBusinessError' },
    ],
    [
      'an error code in a 2xx response',
      200,
      { code: 503, message: '库存不足' },
      { toast: '库存不足', failure: { httpStatus: 503 }, reported: 'ApiBusinessError' },
    ],
    [
      'a response without an envelope',
      200,
      null,
      { toast: '请求失败', failure: { httpStatus: 400, isTransportError: true } },
    ],
    [
      'a user without a factory',
      200,
      { code: 403, message: ' 非工厂用户 ' },
      { failure: { message: ' 非工厂用户 ', httpStatus: 403 } },
    ],
    [
      'a conflict',
      409,
      { code: 'CONFLICT', message: '库存不足', data: { server: { qty: 5 }, client: { quantity: 4 } } },
      { toast: '库存不足 · 服务器数量=5 / 本地=4', failure: { httpStatus: 409, apiCode: 'CONFLICT' } },
    ],
    [
      'a disabled feature',
      403,
      { error: 'FEATURE_DISABLED', data: { capability: 'sms' } },
      {
        failure: {
          message: '该功能暂未开放',
          httpStatus: 403,
          apiCode: 'FEATURE_DISABLED',
          capability: 'sms',
        },
      },
    ],
    [
      'a server error',
      502,
      { message: '库存不足' },
      { toast: '库存不足', failure: { httpStatus: 502, isTransportError: false }, reported: 'HttpError:502' },
    ],
    [
      'a refusal',
      422,
      { code: 422, message: '库存不足' },
      { toast: '库存不足', failure: { httpStatus: 422, apiCode: 422 } },
    ],
  ])('throws an error for %s', async (_, status, body, { toast, failure, reported }) => {
    respondWith(body, status, { 'x-request-id': 'r-1' })
    // The query differs with the toast, but the report must name only the method and the path.
    expect(
      await failureOf({ method: 'post', url: `/factory/records?page=${toast}`, data: { password: 'p' } }),
    ).toMatchObject(failure)
    expect(notify.mock.calls.flat()).toEqual(toast ? [toast] : [])
    // Waits for modules that are imported on demand; without this, the reports might not have been
    // sent when they are counted.
    await vi.dynamicImportSettled()
    expect(reports().map(({ error, component, extra }) => [error.name, component, extra.requestId])).toEqual(
      reported ? [[reported, 'POST /factory/records', 'r-1']] : [],
    )
  })

  it('aborts after ten seconds without a response, with a transport error', async () => {
    vi.useFakeTimers()
    // Like the real `fetch`, this never settles by itself and rejects only when its signal aborts.
    fetched.mockImplementationOnce(
      (_, init) =>
        new Promise((_, reject) =>
          init?.signal?.addEventListener('abort', () => reject(new Error('aborted'))),
        ),
    )
    // Not awaited yet, because the request can end only after the clock below has moved.
    const failure = failureOf({ url: '/slow' })
    await vi.advanceTimersByTimeAsync(9999)
    expect(notify).not.toHaveBeenCalled()
    // The last millisecond completes the ten seconds, so the limit is exact. Status 0 means that
    // there was no response.
    await vi.advanceTimersByTimeAsync(1)
    expect(await failure).toMatchObject({ isTransportError: true, httpStatus: 0 })
    expect(notify).toHaveBeenCalledWith('网络错误，请检查网络后重试')
    await vi.dynamicImportSettled()
    expect(reports()[0].error.name).toBe('HttpError:0')
  })

  it.each(['get', 'post'])(
    'loads a slow %s as long as data arrives, and aborts it after ten seconds without any',
    async (method) => {
      vi.useFakeTimers()
      // The JSON is cut within its structure, so no chunk can be parsed before the others have
      // arrived.
      const allChunks = ['{"code":0,', '"data":', '"工价"', '}'].map((text) => new TextEncoder().encode(text))
      /** Sends a chunk every 8 seconds. */
      const respondInChunks = (chunks: Uint8Array[]) =>
        fetched.mockImplementationOnce(async (_, init) => {
          const body = new ReadableStream({
            start(stream) {
              init?.signal?.addEventListener('abort', () => stream.error(new Error('aborted')))
              chunks.forEach((chunk, index) => setTimeout(() => stream.enqueue(chunk), 8000 * (index + 1)))
              // Only the full list closes the stream. A slice is another array, even with equal
              // content, so its stream stays open and falls silent. This timer is set after the
              // last chunk's for the same moment, and so fires after it.
              if (chunks === allChunks) setTimeout(() => stream.close(), 8000 * chunks.length)
            },
          })
          return new Response(body)
        })
      respondInChunks(allChunks)
      const long = httpClient.request({ method, url: '/long' })
      // Four chunks at intervals of 8 seconds take 32 seconds, far more than ten, but no single
      // pause reaches the limit.
      await vi.advanceTimersByTimeAsync(32_000)
      expect(await long).toBe('工价')

      respondInChunks(allChunks.slice(0, 2))
      const failure = failureOf({ method, url: '/cut' })
      // The second chunk arrives after 16 seconds, and the request is aborted after ten more
      // without data.
      await vi.advanceTimersByTimeAsync(16_000 + 10_000)
      expect(await failure).toMatchObject({ isTransportError: true, httpStatus: 0 })
    },
  )

  it('shows no English message of a framework, but reports it', async () => {
    // The framework's text would mean nothing to users, so they see a general message, while the
    // report keeps the original for finding the cause.
    respondWith({ statusCode: 500, message: 'Internal Server Error' }, 500)
    expect(errorText(await failureOf())).toBe('网络错误')
    expect(notify.mock.calls).toEqual([['网络错误']])
    await vi.dynamicImportSettled()
    expect(reports()[0].error.message).toBe('Internal Server Error')
  })

  // `get` is silent by itself. A plain `request` shows a toast, as in the test above, unless it is
  // marked as quiet.
  it('shows no toast for a failed read or background request', async () => {
    respondWith({ message: '库存不足' }, 500)
    await expect(httpClient.get('/list')).rejects.toThrow('库存不足')
    respondWith({ message: '库存不足' }, 500)
    await failureOf({ quiet: true, url: '/quiet' })
    expect(notify).not.toHaveBeenCalled()
  })
})

describe('a response from a proxy', () => {
  // A page of HTML can't be the service's answer, so its status says nothing about what the
  // service decided.
  const page = (status: number) =>
    fetched.mockImplementationOnce(async () => new Response('<h1>Forbidden</h1>', { status }))

  it.each([403, 404, 405])('is a transport error, not a refusal, with status %i', async (status) => {
    page(status)
    const failure = await failureOf({ method: 'post' })
    expect([failure.isTransportError, isRejection(failure)]).toEqual([true, false])
  })

  // A 401 in the service's own form would end the session; from a proxy, it doesn't prove that the
  // token is invalid.
  it('does not end the session', async () => {
    page(401)
    await failureOf()
    expect(session.expire).not.toHaveBeenCalled()
  })
})

// The follower receives true for an accepted write and false for a refused one. It isn't called if
// the outcome is open: a copy on this device comes without the service, and after a server error,
// maintenance or a rate limit the write may still have to be repeated.
it.each([
  ['an accepted write', 200, { code: 0 }, {}, [true]],
  ['a refusal', 422, { code: 422 }, {}, [false]],
  ['a copy on this device', 200, { code: 0 }, { 'X-Kept-Copy': '1' }, []],
  ['a server error', 503, { code: 503 }, {}, []],
  ['a refusal without a code', 403, { message: '没有权限' }, {}, [false]],
  ['a maintenance code in a 2xx response', 200, { code: 503 }, {}, []],
  ['a rate limit', 429, { code: 429 }, {}, []],
])(
  'calls the follower only if the service was reached: %s',
  async (_, status, body, headers, followerCalls) => {
    const answered = vi.fn(async () => undefined)
    connectClient({ session, notify, follow: () => answered })
    respondWith(body, status, headers)
    // Several rows fail on purpose, and only the follower's calls matter here.
    await httpClient.post('/a').catch(() => undefined)
    expect(answered.mock.calls.flat()).toEqual(followerCalls)
  },
)

describe('an expired session', () => {
  it('is ended once, even if several requests fail', async () => {
    respondWith({ message: '请登录' }, 401)
    respondWith({ message: '请登录' }, 401)
    // Both requests leave before either answer arrives, so both carry the same expired token. The
    // first failure ends the session and takes over the message for it; the second keeps the
    // service's message and status, and shows no further toast.
    const [first, second] = await Promise.all([failureOf(), failureOf()])
    expect(session.expire).toHaveBeenCalledTimes(1)
    expect(notify.mock.calls).toEqual([['登录已过期，请重新登录']])
    expect(first.message).toBe('登录已过期，请重新登录')
    expect(first.httpStatus).toBeUndefined()
    expect(second).toMatchObject({ message: '请登录', httpStatus: 401 })
  })

  it('is not assumed when the password is wrong', async () => {
    // At sign-in, a 401 concerns the password that was typed, not the session, so the current
    // token must survive.
    respondWith({ message: '密码错误' }, 401)
    expect(
      await failureOf({ method: 'post', url: '/independent/login', data: { password: 'secret' } }),
    ).toMatchObject({
      message: '密码错误',
      httpStatus: 401,
    })
    expect(session.expire).not.toHaveBeenCalled()
    expect(notify).not.toHaveBeenCalled()
  })
})

it('leaves the password out of the error', async () => {
  respondWith({ message: '库存不足' }, 400)
  // Serialising the error reveals whatever fields it carries, including a kept request with its
  // body or headers; "T1" is the token.
  expect(JSON.stringify(await failureOf({ method: 'post', data: { password: 'secret' } }))).not.toMatch(
    /secret|T1/,
  )
})

describe('a request', () => {
  // A key in the headers wins over the option, whatever the case of its name. Keys are trimmed, a
  // blank one is left out, and a read carries none even if one is given.
  it.each<[string, Partial<RequestConfig>, string | null]>([
    ['none for a read', { idempotencyKey: 'k' }, null],
    ['from the options', { method: 'post', idempotencyKey: ' k ' }, 'k'],
    ['from the headers', { method: 'DELETE', headers: { 'idempotency-key': 'h' }, idempotencyKey: 'k' }, 'h'],
    ['none if it is blank', { method: 'put', idempotencyKey: '  ' }, null],
  ])('sends the right idempotency key: %s', async (_, config, key) => {
    respondWith({ code: 0 })
    await httpClient.request({ url: '/x', ...config })
    expect(sent().headers.get('Idempotency-Key')).toBe(key)
  })

  it('carries the token, except for a sign-in', async () => {
    respondWith({ code: 0 })
    respondWith({ code: 0 })
    await httpClient.get('/independent/records', {
      params: { month: '2026-03', place_id: undefined, q: 'a&b' },
    })
    // The query shows that a sign-in is recognised by its path alone, not by the whole URL.
    await httpClient.post('/independent/login?from=share', {})
    // The undefined parameter is missing from the URL, and "&" in a value is encoded, as it would
    // otherwise begin another parameter.
    expect(sent()).toMatchObject({ url: '/api/independent/records?month=2026-03&q=a%26b', method: 'GET' })
    expect(sent().headers.get('Authorization')).toBe('Bearer T1')
    expect(sent().headers.get('X-Client-Platform')).toBe('web')
    expect(sent(1).headers.has('Authorization')).toBe(false)
  })

  it('distinguishes no body from an empty object', async () => {
    respondWith({ code: 0 })
    respondWith({ code: 0 })
    await httpClient.post('/independent/logout')
    await httpClient.post('/independent/mark-leave', {})
    expect([sent().body, sent(1).body]).toEqual([undefined, '{}'])
  })

  it('returns an empty list for null', async () => {
    // Only the null in `list` becomes an empty list, so that pages can go through it; `name` stays
    // null.
    respondWith({ code: 0, data: { list: null, name: null } })
    expect(await httpClient.get('/factory/sales')).toEqual({ list: [], name: null })
  })

  it('encodes the values in a path', () => {
    // Encoding the slashes and the question mark keeps the value within one segment, so it can't
    // lead to another path or add a query.
    expect(path`/factory/staff/${'7/../../admin?x'}/notes`).toBe(
      '/factory/staff/7%2F..%2F..%2Fadmin%3Fx/notes',
    )
  })
})

// The service's message comes before the error's own text, except for a conflict, whose text adds
// both quantities. An ordinary error gives its own message, and the fallback serves only when
// there is no error at all.
it.each([
  [new ApiError('toast', { response: { status: 400, data: { message: '库存不足' } } }), '库存不足'],
  [
    new ApiError('库存不足 · 服务器数量=5 / 本地=4', {
      response: { status: 409, data: { message: '库存不足' } },
      conflict: { message: '库存不足', server: { quantity: 5 }, client: { quantity: 4 } },
    }),
    '库存不足 · 服务器数量=5 / 本地=4',
  ],
  [new Error('own'), 'own'],
  [undefined, 'F'],
])('prefers the service’s own message', (error, expected) => {
  expect(errorText(error, 'F')).toBe(expected)
})
