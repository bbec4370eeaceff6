import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { vi } from 'vitest'
import type { RequestConfig } from '@/core/http/client'
import { installNativeShell } from '../../../service/native/shell'
import { createNativeSqlite, type NativeSqlite } from '../../../service/native/sqlite'

/** What happens to one request on its way. "closed": the page goes while it waits for the answer. */
export type Fault = 'none' | 'noAnswer' | 'lostAnswer' | 'serverError' | 'refused' | 'expired' | 'closed'

interface StoredWrite {
  user: string
  key: string
  data: unknown
}

/**
 * A device with one browser or one native shell, and a service at the other end that answers a repeated key with the
 * first success. A page can be opened again and again; what the device stores stays.
 */
export function testWorld({ native = false } = {}) {
  const stored: StoredWrite[] = []
  const faults: Fault[] = []
  const folder = native ? mkdtempSync(join(tmpdir(), 'kelvra-native-')) : ''
  let sqlite: NativeSqlite | undefined
  let broken = false
  let pageClosed: () => void = () => undefined

  /** What a page has planned ends with it. */
  const timers = new Set<NodeJS.Timeout>()
  const start = globalThis.setTimeout
  vi.stubGlobal('setTimeout', (...planned: Parameters<typeof start>) => {
    const timer = start(...planned)
    timers.add(timer)
    return timer
  })
  const endPage = () => timers.forEach((timer) => clearTimeout(timer))

  localStorage.clear()
  vi.stubEnv('VITE_BUILD_TARGET', native ? 'android' : 'web')
  if (native) {
    sqlite = createNativeSqlite(folder)
    const call = async (_plugin: string, operation: string, options?: object) => {
      if (broken) throw new Error('out of order')
      return sqlite!.call(operation, options)
    }
    // The platform layer holds on to the first shell it meets, so a later one moves into it.
    const known = (window as { Capacitor?: object }).Capacitor
    installNativeShell(window, { CapacitorSQLite: sqlite.operations }, call)
    if (known) Object.assign(window, { Capacitor: Object.assign(known, Reflect.get(window, 'Capacitor')) })
  } else {
    Reflect.deleteProperty(window, 'androidBridge')
  }

  const service = {
    stored,
    async request<T>({ data, idempotencyKey }: RequestConfig): Promise<T> {
      const { ApiError } = await import('@/core/http/errors')
      const user = (localStorage.getItem('token') ?? '').split('-')[0]!
      const fault = faults.shift() ?? 'none'
      if (fault === 'noAnswer') throw new ApiError('没有网络', { httpStatus: 0, isTransportError: true })
      if (fault === 'serverError') throw new ApiError('服务器错误', { httpStatus: 503 })
      if (fault === 'expired' || !user) {
        await signOut()
        throw new ApiError('登录已过期，请重新登录')
      }
      const known = stored.findIndex((write) => write.user === user && write.key === idempotencyKey)
      if (known < 0 && fault === 'refused') throw new ApiError('不能这样记', { httpStatus: 400 })
      const id = known < 0 ? stored.push({ user, key: idempotencyKey!, data }) : known + 1
      if (fault === 'lostAnswer') throw new ApiError('没有网络', { httpStatus: 0, isTransportError: true })
      if (fault === 'closed') {
        pageClosed()
        return new Promise(() => undefined)
      }
      return { id } as T
    },
  }

  async function signOut() {
    for (const key of ['token', 'userInfo', 'factoryInfo', 'context']) localStorage.removeItem(key)
    const { clearLocalDatabase } = await import('@/core/mirror/localDatabase')
    await clearLocalDatabase()
  }

  return {
    service,
    /** Faults of the next requests, in this order; after them all is well. */
    willMeet: (...next: Fault[]) => void faults.splice(0, faults.length, ...next),
    signIn(user: string, factory?: number) {
      localStorage.setItem('token', `${user}-${Math.random()}`)
      localStorage.setItem('userInfo', JSON.stringify({ id: user, factory_id: factory ?? null }))
    },
    signOut,
    /** Loads the page anew: nothing in its memory survives. */
    async openPage() {
      endPage()
      vi.resetModules()
      const { connectClient } = await import('@/core/http/client')
      const token = () => localStorage.getItem('token') ?? ''
      connectClient({ session: { token, expire: () => undefined }, notify: () => undefined })
      return import('./outbox')
    },
    /** Runs the work until it ends or the page is closed in the middle of it. */
    untilClosed: (work: Promise<unknown>) =>
      Promise.race([work.catch(() => undefined), new Promise<void>((resolve) => (pageClosed = resolve))]),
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
