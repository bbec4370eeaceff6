// @vitest-environment node
import { readFileSync } from 'node:fs'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'

/**
 * Read as text, because the worker is a plain script that expects its globals; `startWorker`
 * supplies them.
 */
const script = readFileSync('public/sw.js', 'utf8')
const SITE = 'https://kelvra.example'
/**
 * Two sessions, to check that neither gets the other's cached responses.
 */
const ANNA = { Authorization: 'Bearer anna' }
const BAO = { Authorization: 'Bearer bao' }

/**
 * A plain object takes the place of a real request, because the `Request` constructor rejects the
 * mode "navigate".
 */
interface Request {
  url: string
  mode: string
}

interface RequestOptions {
  method?: string
  mode?: string
  headers?: HeadersInit
}

/** Runs the service worker with caches that outlive it and a network that the test controls. */
function startWorker(stores = new Map<string, Map<string, Response>>()) {
  const network = vi.fn<(request: Request) => Promise<Response>>()
  const notifyPage = vi.fn()
  // The script's own event listeners by event name, so that a test can call them directly.
  const handlers: Record<string, (event: object) => void> = {}
  const urlOf = (key: string | { url: string }) => (typeof key === 'string' ? key : key.url)
  // Keeps the caches in memory. Entries are found by their full URL, whether the worker passes a
  // string or a request.
  const caches = {
    keys: async () => [...stores.keys()],
    delete: async (name: string) => stores.delete(name),
    async open(name: string) {
      // Creates a missing cache, as the browser does. After a deletion, opening the same name
      // therefore gives a new, empty one.
      const store = stores.get(name) ?? new Map<string, Response>()
      stores.set(name, store)
      return {
        put: async (key: string | { url: string }, response: Response) =>
          void store.set(urlOf(key), response),
        // A response body can be read only once. The clone leaves the stored response unread for
        // the next match.
        match: async (key: string | { url: string }) => store.get(urlOf(key))?.clone(),
      }
    },
  }
  const self = {
    addEventListener: (name: string, handler: (event: object) => void) => (handlers[name] = handler),
    skipWaiting: () => undefined,
    clients: { claim: async () => undefined, get: async () => ({ postMessage: notifyPage }) },
  }
  // The parameters hide the globals of the same names. Each call runs the script afresh, so its
  // variables start anew while `stores` can be handed on.
  new Function('self', 'caches', 'fetch', script)(self, caches, network)

  /** The worker's response to the page, or undefined if it leaves the request to the browser. */
  function open(path: string, how: RequestOptions = {}, background: Promise<unknown>[] = []) {
    const { method = 'GET', mode = 'cors', headers = {} } = how
    let response: Promise<Response> | undefined
    // Runs the listener synchronously. `respondWith` has to be called during the event, so
    // `response` is already set here if the worker wants to respond.
    handlers.fetch!({
      request: { url: new URL(path, SITE).href, method, mode, headers: new Headers(headers) },
      respondWith: (promise: Promise<Response>) => (response = promise),
      // Collects what the worker does after responding, such as caching, so that the caller
      // decides whether to wait for it.
      waitUntil: (promise: Promise<unknown>) => background.push(promise),
    })
    return response
  }
  /** The response as text: its status and content, or "network" without one. */
  async function answerTo(background: Promise<unknown>[], path: string, how?: RequestOptions) {
    const response = await open(path, how, background)
    if (!response) return 'network'
    const { status, headers } = response
    // The worker marks its cached responses with these headers. Tests compare the marks as text,
    // for example "200 old (copy)".
    const lacks = headers.has('X-Kept-Overtaken') ? ' that lacks an entry' : ''
    const copy = headers.has('X-Kept-Copy') ? ` (copy${lacks})` : ''
    const text = await response.text()
    // Takes the text between « and », which `bodyWith` puts into pages and JSON. Other content is
    // compared whole.
    return `${status} ${/«(.*)»/.exec(text)?.[1] ?? text}${copy}`
  }
  /** As `answerTo`, but also waits for the worker's background tasks. */
  async function ask(path: string, how?: RequestOptions) {
    const background: Promise<unknown>[] = []
    const response = await answerTo(background, path, how)
    // Without this wait, the next request could come before the response is cached.
    await Promise.all(background)
    return response
  }
  async function activate() {
    let done: Promise<unknown> | undefined
    handlers.activate!({ waitUntil: (promise: Promise<unknown>) => (done = promise) })
    await done
  }
  return { open, answerTo, ask, activate, caches, stores, network, notifyPage }
}

/** A response body as the web server or the service would send it, with this text in it. */
function bodyWith({ url, mode }: Request, text: string, status = 200) {
  const { pathname } = new URL(url)
  // A document's address has a dot or "manual" in it, and any other navigation gets the
  // application's page with its `app` element. The worker is thus given different markup for the
  // two.
  if (mode === 'navigate')
    return /\.|manual/.test(pathname) ? `<link href="pages.css">«${text}»` : `<div id="app">«${text}»</div>`
  if (!pathname.startsWith('/api/') || /\.\w+$/.test(pathname)) return text
  // The service's envelope: code 0 means success, otherwise the code repeats the HTTP status.
  return JSON.stringify({ code: status === 200 ? 0 : status, message: `«${text}»` })
}

let worker: ReturnType<typeof startWorker>
/**
 * Builds a new response for each request, since a body that was read once can't be returned again.
 */
const online = (text: string, status = 200) =>
  worker.network.mockImplementation(
    async (request) => new Response(bodyWith(request, text, status), { status }),
  )
/**
 * `fetch` rejects with a `TypeError` when there is no connection.
 */
const goOffline = () => worker.network.mockRejectedValue(new TypeError('Failed to fetch'))

beforeEach(() => {
  // Starts with empty caches and no recorded calls, so that no test depends on an earlier one.
  worker = startWorker()
})

/**
 * The status and message expected when there is neither a connection nor a usable copy.
 */
const OFFLINE = '503 离线状态，请连接网络后重试'
const page = { mode: 'navigate' }

describe('page-cache worker', () => {
  it.each([
    ['a write', '/api/factory/records', { method: 'POST' }],
    ['the reachability check', '/api/health', {}],
    ['a redirect for sign-in', '/api/independent/wechat-oa/authorize?redirect=%2Fhome', page],
    ['a slow export', '/api/independent/export-personal-data', { headers: ANNA }],
    ['a payslip', '/api/salary/payslip/by-user-pdf?user_id=1&month=2027-03', { headers: ANNA }],
    ['a private file', '/api/files/payslip.png', { headers: ANNA }],
    ['another protocol', 'blob:https://kelvra.example/1', {}],
  ])('leaves %s to the network', async (_, path, request) => {
    online('fresh')
    // The network has a response ready, so "network" proves that the worker never called
    // `respondWith`, not that loading failed.
    expect(await worker.ask(path, request)).toBe('network')
  })

  // Scripts, pictures and videos come back without the copy mark, screens and data with it. One
  // cached page serves all screens: "/records" gets the page stored for "/home", but a document
  // needs its own copy.
  it.each([
    ['a script of the application', '/assets/index-1a2b.js', {}, '200 old'],
    ['an uploaded picture', '/api/uploads/product.PNG', {}, '200 old'],
    ['a video', '/videos/intro', {}, '200 old'],
    ['a screen under another query', '/home?_init=1', page, '200 old (copy)'],
    ['a screen only reached from another one', '/records', page, '200 old (copy)'],
    ['a document that was never opened', '/manual/', page, OFFLINE],
    [
      'a response that this session has loaded',
      '/api/independent/stats',
      { headers: ANNA },
      '200 old (copy)',
    ],
    ['a response that another session has loaded', '/api/independent/stats', { headers: BAO }, OFFLINE],
    ['a response loaded without a session', '/api/independent/auth-capabilities', {}, OFFLINE],
    ['a script that was never loaded', '/assets/other.js', {}, '503 离线状态，资源不可用'],
  ])('responds without a connection to a request for %s', async (_, path, request, expected) => {
    // Fills the caches in one session before the connection is lost. Requests run one after
    // another, each with its background work.
    online('old')
    for (const [seen, how] of [
      ['/assets/index-1a2b.js', {}],
      ['/api/uploads/product.PNG', {}],
      ['/videos/intro', {}],
      ['/home', page],
      ['/api/independent/stats', { headers: ANNA }],
      ['/api/independent/auth-capabilities', {}],
    ] as const)
      await worker.ask(seen, how)
    goOffline()
    expect(await worker.ask(path, request)).toBe(expected)
  })

  it('stores no session token in its cache keys', async () => {
    online('wages')
    await worker.ask('/api/independent/stats?month=2027-03', { headers: ANNA })
    // The name includes the worker's cache version, so it must change together with the script's.
    const keys = [...worker.stores.get('tlx-api-tlx-v2')!.keys()]
    // Makes sure that something was cached; otherwise the next check would pass on an empty list.
    expect(keys).toHaveLength(1)
    expect(keys[0]).not.toContain('anna')
  })

  it.each([401, 403, 409])('passes on the status %i instead of a cached response', async (status) => {
    online('old')
    await worker.ask('/api/independent/stats', { headers: ANNA })
    online('refused', status)
    expect(await worker.ask('/api/independent/stats', { headers: ANNA })).toBe(`${status} refused`)
    goOffline()
    // The refusal has neither replaced nor deleted the earlier copy.
    expect(await worker.ask('/api/independent/stats', { headers: ANNA })).toBe('200 old (copy)')
  })

  // The last column says whether the cached copy is preferred. A refusal by the service itself is
  // an answer and is passed on, whereas server errors, rate limits and content without the
  // service's envelope count as no answer.
  it.each([
    ['a refusal without a code', 422, { message: 'no' }, false],
    ['a refusal in a successful response', 200, { code: 1001, message: 'no' }, false],
    ['the same without a code', 200, { success: false, message: 'no' }, false],
    ['a server error', 500, { code: 500 }, true],
    ['a server error in a successful response', 200, { code: 503 }, true],
    ['a rate limit', 429, { code: 429 }, true],
    ['JSON of a proxy', 200, { success: true }, true],
    ['the page of a portal', 403, '<h1>Sign in</h1>', true],
  ])(
    'after %s, returns it or the cached response as the client would',
    async (_, status, body, isCopyBetter) => {
      online('old')
      await worker.ask('/api/independent/stats', { headers: ANNA })
      const text = typeof body === 'string' ? body : JSON.stringify(body)
      // Bypasses `bodyWith`, because the exact body decides here.
      worker.network.mockImplementation(async () => new Response(text, { status }))
      const expected = isCopyBetter ? '200 old (copy)' : `${status} ${text}`
      expect(await worker.ask('/api/independent/stats', { headers: ANNA })).toBe(expected)
    },
  )

  it('caches documents separately from the application’s page', async () => {
    online('host page')
    await worker.ask('/home', page)
    online('privacy policy')
    await worker.ask('/privacy-policy.html', page)
    goOffline()
    // "/" was never opened; it gets the copy stored for "/home", which the policy page must not
    // have overwritten.
    expect(await worker.ask('/', page)).toBe('200 host page (copy)')
    expect(await worker.ask('/privacy-policy.html', page)).toBe('200 privacy policy (copy)')
  })

  it('opens the cached page when the web server fails', async () => {
    online('host page')
    await worker.ask('/home', page)
    online('bad gateway', 502)
    // The status 502 is an answer at the HTTP level, but for a page it counts like a lost
    // connection.
    expect(await worker.ask('/home', page)).toBe('200 host page (copy)')
  })

  it('passes on redirects, partial responses and those of other hosts without caching them', async () => {
    // An error response has status 0 and no body, hence the expected text "0 " with nothing after
    // the space.
    worker.network.mockImplementation(async () => Response.error())
    expect(await worker.ask('/old-address', page)).toBe('0 ')
    expect(await worker.ask('https://pictures.example/qr.png', { mode: 'no-cors' })).toBe('0 ')
    online('first bytes', 206)
    expect(await worker.ask('/videos/intro.mp4')).toBe('206 first bytes')
    // Looks through every cache, whatever its name. A cache may exist as long as it has no
    // entries.
    expect([...worker.stores.values()].flatMap((store) => [...store])).toEqual([])
  })

  it('still responds when the cache is full', async () => {
    // Rejects each attempt to open a cache, so both reading and storing fail. The network's
    // response must still reach the page.
    worker.caches.open = () => Promise.reject(new DOMException('full', 'QuotaExceededError'))
    online('fresh')
    expect(await worker.ask('/assets/index.js')).toBe('200 fresh')
    expect(await worker.ask('/api/independent/stats', { headers: ANNA })).toBe('200 fresh')
  })

  describe('on a slow connection', () => {
    const stats = '/api/independent/stats'
    const own = { headers: ANNA }

    // Fakes `setTimeout` alone, so that the time limits can be tested without really waiting.
    beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout'] }))
    afterEach(() => void vi.useRealTimers())

    /**
     * Sends a request while each response takes this long. Returns the response and the seconds until it
     * arrived.
     */
    async function askSlowly(path: string, how: RequestOptions, seconds: number, text = 'late') {
      // Also forgets earlier calls, so that the wait below is for this request and not a previous
      // one.
      worker.network.mockReset().mockImplementation(async (request) => {
        await new Promise((resolve) => setTimeout(resolve, seconds * 1000))
        return new Response(bodyWith(request, text))
      })
      let response: string | undefined
      void worker.answerTo([], path, how).then((text) => (response = text))
      // The clock is moved on only after the request has reached the network, so that the delay of
      // the response is counted from there.
      await vi.waitFor(() => expect(worker.network).toHaveBeenCalled())
      let waited = 0
      // Moves on one second at a time until the page has its response, and gives up after 60.
      for (; !response && waited < 60; waited++) await vi.advanceTimersByTimeAsync(1000)
      // Lets a response that lost against the cached copy still arrive, so that the worker can
      // store it.
      await vi.advanceTimersByTimeAsync(60_000)
      return `${waited} s: ${response}`
    }

    it('waits for a page that is not cached, and caches every late response', async () => {
      expect(await askSlowly('/home', page, 9, 'first')).toBe('9 s: 200 first')
      // The page gets its copy after 5 seconds, although the network needs 9. The late response is
      // stored all the same, as the offline request below shows.
      expect(await askSlowly('/home', page, 9, 'second')).toBe('5 s: 200 first (copy)')
      goOffline()
      expect(await worker.ask('/home', page)).toBe('200 second (copy)')
    })

    it('streams a long response that is not cached', async () => {
      let line!: ReadableStreamDefaultController<Uint8Array>
      const body = new ReadableStream<Uint8Array>({ start: (opened) => void (line = opened) })
      worker.network.mockResolvedValue(new Response(body))
      // If the worker waited for the end of the body, the timer would win and `first` would give
      // undefined, so reading its body would fail.
      const first = Promise.race([worker.open(stats, own), new Promise((end) => setTimeout(end, 60_000))])
      const send = (text: string) => line.enqueue(new TextEncoder().encode(text))
      send('{"code":0,')
      await vi.waitFor(() => expect(worker.network).toHaveBeenCalled())
      await vi.advanceTimersByTimeAsync(60_000)
      const reader = ((await first) as Response).body!.getReader()
      // Ten bytes are the first part, `{"code":0,`. They arrive while the stream is still open;
      // the nine bytes of the rest follow later.
      expect((await reader.read()).value).toHaveLength(10)
      send('"data":1}')
      line.close()
      expect((await reader.read()).value).toHaveLength(9)
      // The entry appears once the whole body has arrived, after the page has already read it.
      await vi.waitFor(() => expect([...worker.stores.get('tlx-api-tlx-v2')!.keys()]).toHaveLength(1))
    })

    it('notifies the page of a late response, and returns it to the next request', async () => {
      expect(await askSlowly(stats, own, 9, 'first')).toBe('9 s: 200 first')
      // Without a copy, the page waited for this response itself, so there is nothing to announce.
      expect(worker.notifyPage).not.toHaveBeenCalled()
      expect(await askSlowly(stats, own, 9, 'second')).toBe('3 s: 200 first (copy)')
      expect(worker.notifyPage).toHaveBeenCalledOnce()
      goOffline()
      // The late response is handed out once as current, without the copy mark and even offline.
      // The request after it gets the same content as an ordinary copy.
      expect(await worker.ask(stats, own)).toBe('200 second')
      expect(await worker.ask(stats, own)).toBe('200 second (copy)')
    })

    it('never returns a late response as current when a write followed its request', async () => {
      online('before')
      await worker.ask(stats, own)
      let arrive!: () => void
      const line = new Promise<void>((resolve) => (arrive = resolve))
      // Holds back just the next response until `arrive` is called, so that the write can be
      // placed between request and response.
      worker.network.mockImplementationOnce((request) =>
        line.then(() => new Response(bodyWith(request, 'before'))),
      )
      const background: Promise<unknown>[] = []
      const shown = worker.answerTo(background, stats, own)
      // The first call filled the cache; the second is the one held back.
      await vi.waitFor(() => expect(worker.network).toHaveBeenCalledTimes(2))
      await vi.advanceTimersByTimeAsync(3000)
      expect(await shown).toBe('200 before (copy)')
      // The worker leaves this request to the browser but must take note of it: the response on
      // its way may have been made before the write.
      await worker.ask('/api/independent/records', { method: 'POST', ...own })
      arrive()
      await Promise.all(background)
      // The page is still told to ask again, and then gets "booked" from the network instead of
      // the late "before".
      expect(worker.notifyPage).toHaveBeenCalledOnce()
      online('booked')
      expect(await worker.ask(stats, own)).toBe('200 booked')
    })

    it('waits longer after a write, because the cached response lacks it', async () => {
      online('before')
      await worker.ask(stats, own)
      await worker.ask('/api/independent/records', { method: 'POST', ...own })
      // Four seconds exceed the usual limit of 3, at which the old copy would have been returned.
      // The new response includes the write, so the next request is back to 3 seconds.
      expect(await askSlowly(stats, own, 4, 'booked')).toBe('4 s: 200 booked')
      expect(await askSlowly(stats, own, 4)).toBe('3 s: 200 booked (copy)')
    })

    it('marks a cached response from before the last write, also after a restart of the worker', async () => {
      online('before')
      await worker.ask(stats, own)
      await worker.ask('/api/independent/records', { method: 'POST', ...own })
      // The new worker shares nothing with the old one but the stored caches, so the knowledge of
      // the write must come from there.
      worker = startWorker(worker.stores)
      // After a write, the worker waits 8 seconds before it falls back on the copy, and marks it
      // as lacking an entry.
      expect(await askSlowly(stats, own, 9)).toBe('8 s: 200 before (copy that lacks an entry)')
    })

    it('caches no response that arrives after signing out, also when another user has signed in', async () => {
      worker.network.mockImplementation(async (request) => {
        // Deletes the cache while the request is underway, as signing out would. The response
        // still goes to the page but must not be stored again.
        await worker.caches.delete('tlx-api-tlx-v2')
        return new Response(bodyWith(request, 'wages of Anna'))
      })
      expect(await worker.ask(stats, own)).toBe('200 wages of Anna')
      online('wages of Bao')
      await worker.ask(stats, { headers: BAO })
      goOffline()
      // Bao's request has created the cache anew, so this also shows that Anna's response didn't
      // get into it.
      expect(await worker.ask(stats, own)).toBe(OFFLINE)
      expect(await worker.ask(stats, { headers: BAO })).toBe('200 wages of Bao (copy)')
    })
  })

  // A page or document shows the sign-in page itself, while data and scripts are answered from the
  // cache. In no case may the sign-in page replace the stored copy.
  it.each([
    ['the page', '/home', page, '200 Log in to this Wi-Fi'],
    ['a document', '/manual/', page, '200 Log in to this Wi-Fi'],
    ['a response of the service', '/api/independent/stats', { headers: ANNA }, '200 good (copy)'],
    ['a script', '/assets/app.js', {}, '200 good'],
  ])('keeps the cached copy when a Wi-Fi sign-in page replaces %s', async (_, path, how, expected) => {
    online('good')
    await worker.ask(path, how)
    const html = { headers: { 'Content-Type': 'text/html' } }
    worker.network.mockImplementation(async () => new Response('Log in to this Wi-Fi', html))
    expect(await worker.ask(path, how)).toBe(expected)
    goOffline()
    // Compares the beginning only, because scripts lack the "(copy)" that the other rows have.
    expect(await worker.ask(path, how)).toMatch(/^200 good/)
  })

  it('returns a cached script at once and updates it in the background', async () => {
    online('first')
    await worker.ask('/assets/app.css')
    online('second')
    // This response comes from the cache, but `ask` also waits for the update, so "second" is
    // stored by the next line.
    expect(await worker.ask('/assets/app.css')).toBe('200 first')
    goOffline()
    expect(await worker.ask('/assets/app.css')).toBe('200 second')
  })

  it('updates cached files one at a time, also after a failure', async () => {
    const files = ['/assets/a.js', '/assets/b.js', '/assets/c.js']
    online('first')
    for (const file of files) await worker.ask(file)
    let underway = 0
    worker.network.mockImplementation(async ({ url }) => {
      // An overlapping request would fail here like a lost connection. Its file would stay at
      // "first", which the last expectation would show.
      expect(++underway).toBe(1)
      // Keeps each request open for a moment; without that, an overlap would go unnoticed.
      await new Promise((resolve) => setTimeout(resolve))
      underway--
      if (url.endsWith('a.js')) throw new TypeError('Failed to fetch')
      return new Response('second')
    })
    expect(await Promise.all(files.map((file) => worker.ask(file)))).toEqual(Array(3).fill('200 first'))
    goOffline()
    // "a.js" keeps its old copy after the failure, and the two files waiting behind it are still
    // updated.
    expect(await Promise.all(files.map((file) => worker.ask(file)))).toEqual([
      '200 first',
      '200 second',
      '200 second',
    ])
  })

  it('keeps a cached script when the web server returns a page for its address', async () => {
    online('script')
    await worker.ask('/assets/index-1a2b.js')
    worker.network.mockImplementation(
      async () => new Response('host page', { headers: { 'Content-Type': 'text/html' } }),
    )
    // The first load starts the background update that receives the page. The second would return
    // "host page" if that had been stored.
    for (let load = 0; load < 2; load++) expect(await worker.ask('/assets/index-1a2b.js')).toBe('200 script')
  })

  it('deletes the caches of earlier versions and no others', async () => {
    // One name of an earlier version, one without a version, the current one, and one that isn't
    // the worker's.
    for (const name of ['tlx-static-tlx-v1', 'tlx-videos', 'tlx-api-tlx-v2', 'other'])
      await worker.caches.open(name)
    await worker.activate()
    expect(await worker.caches.keys()).toEqual(['tlx-api-tlx-v2', 'other'])
  })
})
