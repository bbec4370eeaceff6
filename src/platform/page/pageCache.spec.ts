// @vitest-environment node
import { readFileSync } from 'node:fs'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'

const script = readFileSync('public/sw.js', 'utf8')
const SITE = 'https://kelvra.example'
const ANNA = { Authorization: 'Bearer anna' }
const BAO = { Authorization: 'Bearer bao' }

interface Request {
  url: string
  mode: string
}

interface How {
  method?: string
  mode?: string
  headers?: HeadersInit
}

/** Runs the service worker with caches that outlive it and a network that the test controls. */
function startWorker(stores = new Map<string, Map<string, Response>>()) {
  const network = vi.fn<(request: Request) => Promise<Response>>()
  const told = vi.fn()
  const handlers: Record<string, (event: object) => void> = {}
  const urlOf = (key: string | { url: string }) => (typeof key === 'string' ? key : key.url)
  const caches = {
    keys: async () => [...stores.keys()],
    delete: async (name: string) => stores.delete(name),
    async open(name: string) {
      const store = stores.get(name) ?? new Map<string, Response>()
      stores.set(name, store)
      return {
        put: async (key: string | { url: string }, answer: Response) => void store.set(urlOf(key), answer),
        match: async (key: string | { url: string }) => store.get(urlOf(key))?.clone(),
      }
    },
  }
  const self = {
    addEventListener: (name: string, handler: (event: object) => void) => (handlers[name] = handler),
    skipWaiting: () => undefined,
    clients: { claim: async () => undefined, get: async () => ({ postMessage: told }) },
  }
  new Function('self', 'caches', 'fetch', script)(self, caches, network)

  /** The worker's response to the page, or undefined if it leaves the request to the browser. */
  function open(path: string, how: How = {}, background: Promise<unknown>[] = []) {
    const { method = 'GET', mode = 'cors', headers = {} } = how
    let answer: Promise<Response> | undefined
    handlers.fetch!({
      request: { url: new URL(path, SITE).href, method, mode, headers: new Headers(headers) },
      respondWith: (promise: Promise<Response>) => (answer = promise),
      waitUntil: (promise: Promise<unknown>) => background.push(promise),
    })
    return answer
  }
  /** The response as text: its status and content, or "network" without one. */
  async function answerTo(background: Promise<unknown>[], path: string, how?: How) {
    const answer = await open(path, how, background)
    if (!answer) return 'network'
    const { status, headers } = answer
    const lacks = headers.has('X-Kept-Overtaken') ? ' that lacks an entry' : ''
    const copy = headers.has('X-Kept-Copy') ? ` (copy${lacks})` : ''
    const text = await answer.text()
    return `${status} ${/«(.*)»/.exec(text)?.[1] ?? text}${copy}`
  }
  /** As `answerTo`, but also waits for the worker's background tasks. */
  async function ask(path: string, how?: How) {
    const background: Promise<unknown>[] = []
    const answer = await answerTo(background, path, how)
    await Promise.all(background)
    return answer
  }
  async function activate() {
    let done: Promise<unknown> | undefined
    handlers.activate!({ waitUntil: (promise: Promise<unknown>) => (done = promise) })
    await done
  }
  return { open, answerTo, ask, activate, caches, stores, network, told }
}

/** A response body as the web server or the service would send it, with this text in it. */
function dressed({ url, mode }: Request, text: string, status = 200) {
  const { pathname } = new URL(url)
  if (mode === 'navigate')
    return /\.|manual/.test(pathname) ? `<link href="pages.css">«${text}»` : `<div id="app">«${text}»</div>`
  if (!pathname.startsWith('/api/') || /\.\w+$/.test(pathname)) return text
  return JSON.stringify({ code: status === 200 ? 0 : status, message: `«${text}»` })
}

let worker: ReturnType<typeof startWorker>
const online = (text: string, status = 200) =>
  worker.network.mockImplementation(
    async (request) => new Response(dressed(request, text, status), { status }),
  )
const cutOff = () => worker.network.mockRejectedValue(new TypeError('Failed to fetch'))

beforeEach(() => {
  worker = startWorker()
})

const OFFLINE = '503 离线状态，请连接网络后重试'
const page = { mode: 'navigate' }

describe('page-cache worker', () => {
  it.each([
    ['a write', '/api/factory/records', { method: 'POST' }],
    ['the reachability check', '/api/health', {}],
    ['a sign-in round trip', '/api/independent/wechat-oa/authorize?redirect=%2Fhome', page],
    ['an export that takes its time', '/api/independent/export-personal-data', { headers: ANNA }],
    ['a payslip', '/api/salary/payslip/by-user-pdf?user_id=1&month=2027-03', { headers: ANNA }],
    ['a private file', '/api/files/payslip.png', { headers: ANNA }],
    ['another protocol', 'blob:https://kelvra.example/1', {}],
  ])('leaves %s to the network', async (_, path, request) => {
    online('fresh')
    expect(await worker.ask(path, request)).toBe('network')
  })

  it.each([
    ['a script of the application', '/assets/index-1a2b.js', {}, '200 old'],
    ['an uploaded picture', '/api/uploads/product.PNG', {}, '200 old'],
    ['a video', '/videos/intro', {}, '200 old'],
    ['a screen under another query', '/home?_init=1', page, '200 old (copy)'],
    ['a screen only reached from another one', '/records', page, '200 old (copy)'],
    ['a document never opened', '/manual/', page, OFFLINE],
    ['what this session read', '/api/independent/stats', { headers: ANNA }, '200 old (copy)'],
    ['what another session read', '/api/independent/stats', { headers: BAO }, OFFLINE],
    ['what nobody signed in for', '/api/independent/auth-capabilities', {}, OFFLINE],
    ['a script never fetched', '/assets/other.js', {}, '503 离线状态，资源不可用'],
  ])('without a connection answers %s', async (_, path, request, expected) => {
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
    cutOff()
    expect(await worker.ask(path, request)).toBe(expected)
  })

  it('keeps no token in the clear', async () => {
    online('wages')
    await worker.ask('/api/independent/stats?month=2027-03', { headers: ANNA })
    const keys = [...worker.stores.get('tlx-api-tlx-v2')!.keys()]
    expect(keys).toHaveLength(1)
    expect(keys[0]).not.toContain('anna')
  })

  it.each([401, 403, 409])('never hides a %i of the service behind an old success', async (status) => {
    online('old')
    await worker.ask('/api/independent/stats', { headers: ANNA })
    online('refused', status)
    expect(await worker.ask('/api/independent/stats', { headers: ANNA })).toBe(`${status} refused`)
    cutOff()
    expect(await worker.ask('/api/independent/stats', { headers: ANNA })).toBe('200 old (copy)')
  })

  it('shows what the service said last while it is down', async () => {
    online('old')
    await worker.ask('/api/independent/stats', { headers: ANNA })
    online('sorry', 500)
    expect(await worker.ask('/api/independent/stats', { headers: ANNA })).toBe('200 old (copy)')
  })

  it('keeps documents and the application apart', async () => {
    online('host page')
    await worker.ask('/home', page)
    online('privacy policy')
    await worker.ask('/privacy-policy.html', page)
    cutOff()
    expect(await worker.ask('/', page)).toBe('200 host page (copy)')
    expect(await worker.ask('/privacy-policy.html', page)).toBe('200 privacy policy (copy)')
  })

  it('opens the last good page while the host is failing', async () => {
    online('host page')
    await worker.ask('/home', page)
    online('bad gateway', 502)
    expect(await worker.ask('/home', page)).toBe('200 host page (copy)')
  })

  it('passes redirects, outside answers and parts on without storing them', async () => {
    worker.network.mockImplementation(async () => Response.error())
    expect(await worker.ask('/old-address', page)).toBe('0 ')
    expect(await worker.ask('https://pictures.example/qr.png', { mode: 'no-cors' })).toBe('0 ')
    online('first bytes', 206)
    expect(await worker.ask('/videos/intro.mp4')).toBe('206 first bytes')
    expect([...worker.stores.values()].flatMap((store) => [...store])).toEqual([])
  })

  it('still answers when the store is full', async () => {
    worker.caches.open = () => Promise.reject(new DOMException('full', 'QuotaExceededError'))
    online('fresh')
    expect(await worker.ask('/assets/index.js')).toBe('200 fresh')
    expect(await worker.ask('/api/independent/stats', { headers: ANNA })).toBe('200 fresh')
  })

  describe('on a slow line', () => {
    const stats = '/api/independent/stats'
    const own = { headers: ANNA }

    beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout'] }))
    afterEach(() => void vi.useRealTimers())

    /**
     * Sends a request while each response takes this long. Returns the response and the seconds until it
     * arrived.
     */
    async function askSlowly(path: string, how: How, seconds: number, text = 'late') {
      worker.network.mockReset().mockImplementation(async (request) => {
        await new Promise((resolve) => setTimeout(resolve, seconds * 1000))
        return new Response(dressed(request, text))
      })
      let answer: string | undefined
      void worker.answerTo([], path, how).then((given) => (answer = given))
      await vi.waitFor(() => expect(worker.network).toHaveBeenCalled())
      let waited = 0
      for (; !answer && waited < 60; waited++) await vi.advanceTimersByTimeAsync(1000)
      await vi.advanceTimersByTimeAsync(60_000)
      return `${waited} s: ${answer}`
    }

    it('a page is waited for while there is no copy, and every late answer makes a new one', async () => {
      expect(await askSlowly('/home', page, 9, 'first')).toBe('9 s: 200 first')
      expect(await askSlowly('/home', page, 9, 'second')).toBe('5 s: 200 first (copy)')
      cutOff()
      expect(await worker.ask('/home', page)).toBe('200 second (copy)')
    })

    it('a long answer without a copy reaches the page piece by piece', async () => {
      let line!: ReadableStreamDefaultController<Uint8Array>
      const body = new ReadableStream<Uint8Array>({ start: (opened) => void (line = opened) })
      worker.network.mockResolvedValue(new Response(body))
      const first = Promise.race([worker.open(stats, own), new Promise((end) => setTimeout(end, 60_000))])
      const send = (text: string) => line.enqueue(new TextEncoder().encode(text))
      send('{"code":0,')
      await vi.waitFor(() => expect(worker.network).toHaveBeenCalled())
      await vi.advanceTimersByTimeAsync(60_000)
      const reader = ((await first) as Response).body!.getReader()
      expect((await reader.read()).value).toHaveLength(10)
      send('"data":1}')
      line.close()
      expect((await reader.read()).value).toHaveLength(9)
      await vi.waitFor(() => expect([...worker.stores.get('tlx-api-tlx-v2')!.keys()]).toHaveLength(1))
    })

    it('the page hears of a late answer of the service, and gets it without another wait', async () => {
      expect(await askSlowly(stats, own, 9, 'first')).toBe('9 s: 200 first')
      expect(worker.told).not.toHaveBeenCalled()
      expect(await askSlowly(stats, own, 9, 'second')).toBe('3 s: 200 first (copy)')
      expect(worker.told).toHaveBeenCalledOnce()
      cutOff()
      expect(await worker.ask(stats, own)).toBe('200 second')
      expect(await worker.ask(stats, own)).toBe('200 second (copy)')
    })

    it('a late answer from before the last entry is never shown as the newest', async () => {
      online('before')
      await worker.ask(stats, own)
      let arrive!: () => void
      const line = new Promise<void>((resolve) => (arrive = resolve))
      worker.network.mockImplementationOnce((request) =>
        line.then(() => new Response(dressed(request, 'before'))),
      )
      const background: Promise<unknown>[] = []
      const shown = worker.answerTo(background, stats, own)
      await vi.waitFor(() => expect(worker.network).toHaveBeenCalledTimes(2))
      await vi.advanceTimersByTimeAsync(3000)
      expect(await shown).toBe('200 before (copy)')
      await worker.ask('/api/independent/records', { method: 'POST', ...own })
      arrive()
      await Promise.all(background)
      expect(worker.told).toHaveBeenCalledOnce()
      online('booked')
      expect(await worker.ask(stats, own)).toBe('200 booked')
    })

    it('what was just booked is waited for, since no copy shows it', async () => {
      online('before')
      await worker.ask(stats, own)
      await worker.ask('/api/independent/records', { method: 'POST', ...own })
      expect(await askSlowly(stats, own, 4, 'booked')).toBe('4 s: 200 booked')
      expect(await askSlowly(stats, own, 4)).toBe('3 s: 200 booked (copy)')
    })

    it('a copy from before the last entry says so, also after the browser has stopped the worker', async () => {
      online('before')
      await worker.ask(stats, own)
      await worker.ask('/api/independent/records', { method: 'POST', ...own })
      worker = startWorker(worker.stores)
      expect(await askSlowly(stats, own, 9)).toBe('8 s: 200 before (copy that lacks an entry)')
    })

    it('an answer after signing out is not kept, also when somebody else has signed in by then', async () => {
      worker.network.mockImplementation(async (request) => {
        await worker.caches.delete('tlx-api-tlx-v2')
        return new Response(dressed(request, 'wages of Anna'))
      })
      expect(await worker.ask(stats, own)).toBe('200 wages of Anna')
      online('wages of Bao')
      await worker.ask(stats, { headers: BAO })
      cutOff()
      expect(await worker.ask(stats, own)).toBe(OFFLINE)
      expect(await worker.ask(stats, { headers: BAO })).toBe('200 wages of Bao (copy)')
    })
  })

  it.each([
    ['the page', '/home', page, '200 Log in to this Wi-Fi'],
    ['a document', '/manual/', page, '200 Log in to this Wi-Fi'],
    ['what the service said', '/api/independent/stats', { headers: ANNA }, '200 good (copy)'],
    ['a script', '/assets/app.js', {}, '200 good'],
  ])('a Wi-Fi portal that answers for everything does not replace %s', async (_, path, how, meanwhile) => {
    online('good')
    await worker.ask(path, how)
    const html = { headers: { 'Content-Type': 'text/html' } }
    worker.network.mockImplementation(async () => new Response('Log in to this Wi-Fi', html))
    expect(await worker.ask(path, how)).toBe(meanwhile)
    cutOff()
    expect(await worker.ask(path, how)).toMatch(/^200 good/)
  })

  it('answers a stored script at once and renews it behind the page', async () => {
    online('first')
    await worker.ask('/assets/app.css')
    online('second')
    expect(await worker.ask('/assets/app.css')).toBe('200 first')
    cutOff()
    expect(await worker.ask('/assets/app.css')).toBe('200 second')
  })

  it('renews its copies one at a time, also after one that failed', async () => {
    const files = ['/assets/a.js', '/assets/b.js', '/assets/c.js']
    online('first')
    for (const file of files) await worker.ask(file)
    let underway = 0
    worker.network.mockImplementation(async ({ url }) => {
      expect(++underway).toBe(1)
      await new Promise((resolve) => setTimeout(resolve))
      underway--
      if (url.endsWith('a.js')) throw new TypeError('Failed to fetch')
      return new Response('second')
    })
    expect(await Promise.all(files.map((file) => worker.ask(file)))).toEqual(Array(3).fill('200 first'))
    cutOff()
    expect(await Promise.all(files.map((file) => worker.ask(file)))).toEqual([
      '200 first',
      '200 second',
      '200 second',
    ])
  })

  it('keeps a script whose address the host answers with a page by now', async () => {
    online('script')
    await worker.ask('/assets/index-1a2b.js')
    worker.network.mockImplementation(
      async () => new Response('host page', { headers: { 'Content-Type': 'text/html' } }),
    )
    for (let load = 0; load < 2; load++) expect(await worker.ask('/assets/index-1a2b.js')).toBe('200 script')
  })

  it('empties the caches of earlier versions and no one else’s', async () => {
    for (const name of ['tlx-static-tlx-v1', 'tlx-videos', 'tlx-api-tlx-v2', 'other'])
      await worker.caches.open(name)
    await worker.activate()
    expect(await worker.caches.keys()).toEqual(['tlx-api-tlx-v2', 'other'])
  })
})
