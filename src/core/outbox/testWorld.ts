import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { vi } from 'vitest'
import { installNativeShell } from '../../../service/native/shell'
import { createNativeSqlite, type NativeSqlite } from '../../../service/native/sqlite'

/**
 * What can happen to a request. "proxy": a proxy's page is returned instead of a response. "closed": the page
 * closes before the response arrives.
 */
export const FAULTS = [
  'none',
  'noResponse',
  'lostResponse',
  'serverError',
  'proxy',
  'refused',
  'expired',
  'closed',
] as const
export type Fault = (typeof FAULTS)[number]

interface StoredWrite {
  user: string
  key: string
  /** URL and body that were sent with the key. */
  sent: string
  data: unknown
  /** The time of entry, which is sent only with writes that have waited. */
  enteredAt?: number
  enteredFor?: string
}

/**
 * Simulates a device with a browser or a native shell, and a service that returns its first response again
 * for a repeated key. Pages can be reloaded; the device's storage remains.
 */
export function testWorld({ native = false } = {}) {
  const stored: StoredWrite[] = []
  const editedRecords = new Map<string, Record<string, number>>()
  const decisions = new Map<string, number>()
  const faults: Fault[] = []
  const folder = native ? mkdtempSync(join(tmpdir(), 'kelvra-native-')) : ''
  let sqlite: NativeSqlite | undefined
  let broken = false
  let pageClosed: () => void = () => undefined

  /** Timers of the current page. They are cancelled when it closes. */
  const timers = new Set<NodeJS.Timeout>()
  const start = globalThis.setTimeout
  vi.stubGlobal('setTimeout', (...planned: Parameters<typeof start>) => {
    const timer = start(...planned)
    timers.add(timer)
    return timer
  })
  let later = 0
  const { performance } = globalThis
  vi.stubGlobal('performance', { now: () => performance.now() + later })
  const endPage = () => timers.forEach((timer) => clearTimeout(timer))

  localStorage.clear()
  vi.stubEnv('VITE_BUILD_TARGET', native ? 'android' : 'web')
  if (native) {
    sqlite = createNativeSqlite(folder)
    const call = async (_plugin: string, operation: string, options?: object) => {
      if (broken) throw new Error('out of order')
      return sqlite!.call(operation, options)
    }
    // The platform layer keeps the first shell that it finds, so a later one is merged into it.
    const known = (window as { Capacitor?: object }).Capacitor
    installNativeShell(window, { CapacitorSQLite: sqlite.operations }, call)
    if (known) Object.assign(window, { Capacitor: Object.assign(known, Reflect.get(window, 'Capacitor')) })
  } else {
    Reflect.deleteProperty(window, 'androidBridge')
  }

  /** Set for a service without `X-Service-Time`, which only tells the user's factory. */
  let plainFactory: number | undefined
  const response = (status: number, body: object) =>
    new Response(JSON.stringify(body), {
      status,
      headers: plainFactory ? undefined : { 'X-Service-Time': String(Date.now()) },
    })
  const refused = (message: string) => response(400, { code: 400, message })

  /**
   * Stores a write and returns its id. A PUT changes the given fields, a POST adds a record. A known key
   * returns the first id, or undefined if the data differs.
   */
  function take(user: string, headers: Headers, method: string, asked: string, body: string) {
    const key = headers.get('Idempotency-Key') ?? ''
    const [path, query] = asked.split('?')
    const address = path!
    const waited = new URLSearchParams(query)
    const enteredAt = Number(waited.get('entered_at')) || undefined
    const enteredFor = waited.get('entered_for') ?? undefined
    const sent = address + body
    const known = stored.findIndex((write) => write.user === user && write.key === key)
    if (known >= 0) return stored[known]!.sent === sent ? known + 1 : undefined
    const data = JSON.parse(body) as object
    // Both endpoints change the same person.
    const record = address.replace(/wages/, 'staff')
    if (method === 'PUT') editedRecords.set(record, { ...editedRecords.get(record), ...data })
    if (address.includes('/decisions/')) decisions.set(user, (data as { number: number }).number)
    return stored.push({ user, key, sent, data, enteredAt, enteredFor })
  }

  async function serve(address: string, init: RequestInit = {}): Promise<Response> {
    if (address.endsWith('/logs/report')) return response(200, { code: 0 })
    const { method = 'GET', body } = init
    const headers = init.headers as Headers
    const user = /^Bearer (\d+)/.exec(headers.get('Authorization') ?? '')?.[1]
    const fault = faults.shift() ?? 'none'
    if (fault === 'noResponse') throw new TypeError('Failed to fetch')
    if (fault === 'serverError') return response(503, { code: 503, message: '服务维护中' })
    if (fault === 'proxy') return new Response('<h1>Forbidden</h1>', { status: 403 })
    if (fault === 'expired' || !user) return response(401, { message: '请登录' })
    const data = plainFactory && { capability_snapshot: { factory_id: plainFactory } }
    if (method === 'GET') return response(200, { code: 0, data: data ?? {} })
    const key = headers.get('Idempotency-Key') ?? ''
    if (fault === 'refused' && !stored.some((write) => write.user === user && write.key === key))
      return refused('不能这样记')
    const id = take(user, headers, method, address, String(body ?? '{}'))
    if (fault === 'lostResponse') throw new TypeError('Failed to fetch')
    if (fault === 'closed') {
      pageClosed()
      return new Promise(() => undefined)
    }
    return id ? response(200, { code: 0, data: { id } }) : refused('这个编号下已有另一笔')
  }
  vi.stubGlobal('fetch', serve)

  async function signOut() {
    for (const key of ['token', 'userInfo', 'factoryInfo', 'context']) localStorage.removeItem(key)
    const { clearLocalDatabase } = await import('@/core/mirror/localDatabase')
    await clearLocalDatabase()
  }

  return {
    /** Writes that the service has accepted, in order. */
    stored,
    /** The fields that edits have set, by the record's URL. */
    editedRecords,
    /** Each user's last decision, which may be sent to two URLs. */
    decisions,
    /** Faults of the next requests, in order. Those after them succeed. */
    setFaults: (...next: Fault[]) => void faults.splice(0, faults.length, ...next),
    signIn(user: string, factory?: number) {
      localStorage.setItem('token', `${user}-${Math.random()}`)
      localStorage.setItem('userInfo', JSON.stringify({ id: user, factory_id: factory ?? null }))
    },
    signOut,
    /** From now on, the service doesn't support times of entry, and names this factory as the user's. */
    dropEntryTimes: (factory: number) => void (plainFactory = factory),
    /** Moves the clock forward. */
    advanceClock: (ms: number) => void (later += ms),
    /** Reloads the page: nothing in its memory survives. */
    async openPage() {
      endPage()
      vi.resetModules()
      const { connectClient, httpClient } = await import('@/core/http/client')
      const page = await import('./outbox')
      const token = () => localStorage.getItem('token') ?? ''
      connectClient({
        session: { token, expire: () => void signOut() },
        notify: () => undefined,
        follow: page.followRequest,
        ...(native && { responseCache: (await import('@/core/mirror/storedResponses')).responseOrCopy }),
      })
      // The sync bar does this on every page.
      await page.listOutboxItems()
      return { ...page, httpClient }
    },
    /** Runs `work` until it ends or the page closes. */
    async untilClosed(work: () => unknown) {
      const closed = new Promise<void>((resolve) => (pageClosed = resolve))
      await Promise.race([closed, Promise.resolve(work()).catch(() => undefined)])
    },
    breakDatabase: (isBroken: boolean) => (broken = isBroken),
    loseSecret: () => sqlite?.call('clearEncryptionSecret'),
    secret: () =>
      existsSync(join(folder, 'secret')) ? readFileSync(join(folder, 'secret'), 'utf8') : undefined,
    sql: (database: string, statement: string) => sqlite?.call('run', { database, statement }),
    end() {
      endPage()
      vi.unstubAllGlobals()
      sqlite?.close()
      if (folder) rmSync(folder, { recursive: true })
      vi.unstubAllEnvs()
    },
  }
}
