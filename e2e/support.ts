import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Page,
} from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect } from 'vitest'
import { clockOfPage } from '../scripts/clock.mjs'
import type { Service } from '../service/app'
import { demoPassword } from '../service/settings'
import { launchOptions, restoreSettings, type Setup, sharedBrowser, startApp, startService } from './stage'

/** The password of all demonstration accounts. */
export const PASSWORD = demoPassword()

/** The phone numbers of the demonstration accounts, by role. `worker` works independently. */
export const people = {
  worker: '13800000001',
  boss: '13800000002',
  factoryWorker: '13800000003',
  manager: '13800000004',
  finance: '13800000005',
  inspector: '13800000006',
  warehouse: '13800000007',
  director: '13800000008',
  operator: '13800000009',
  admin: '13800000011',
}

export const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

/** Lets the next request to this address reach the service, but loses the response. */
export const loseResponse = (page: Page, address: string) =>
  page.route(
    address,
    async (route) => {
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )

/**
 * Matches writes to an address, in which `*` stands for one part. Queued writes, which contain the time of
 * entry, match too; those with other parameters don't.
 */
export const writeUrlPattern = (address: string) =>
  new RegExp(`/api${address.replace(/\*/g, '[^/]+')}(\\?entered_at=[^/]*)?$`)

/** Signs out, on the user's page (我的) or where a phone number or new password is demanded. */
export async function signOut(page: Page) {
  await button(page, /^退出登录/).click()
  await page.getByRole('dialog', { name: '确认退出' }).getByRole('button', { name: '确定' }).click()
}

/**
 * Tells the page that the connection is restored, a moment later because this may open another page. If one
 * is already loading, the event isn't needed.
 */
export const backOnline = (page: Page) =>
  page
    .evaluate(() => void setTimeout(() => dispatchEvent(new Event('online'))))
    .catch((failure: Error) => {
      if (!failure.message.includes('context was destroyed')) throw failure
    })

/** Texts of toasts and the sync bar, by page, that no journey has waited for yet. */
const toastTexts = new WeakMap<Page, string[]>()

async function recordToasts(visitor: BrowserContext) {
  await visitor.exposeBinding('recordToast', ({ page }, text: string) => {
    const texts = toastTexts.get(page)
    if (texts) texts.push(text)
    else toastTexts.set(page, [text])
  })
  await visitor.addInitScript(() => {
    const PASSING = '.toast, .sync-bar'
    const { recordToast } = window as unknown as { recordToast: (text: string) => void }
    new MutationObserver((changes) => {
      const places = changes.flatMap(({ target, addedNodes }) => [target, ...addedNodes])
      const touched = places.map((place) =>
        (place instanceof Element ? place : place.parentElement)?.closest(PASSING),
      )
      for (const place of new Set(touched)) if (place?.isConnected) recordToast(place.textContent!.trim())
    }).observe(document, { subtree: true, childList: true, characterData: true })
  })
}

/**
 * Waits for a text that is only shown briefly, even if it has disappeared by now. Earlier texts are dropped,
 * so the same text must appear again for the next call.
 */
export async function waitForToast(page: Page, text: string) {
  await expect.poll(() => toastTexts.get(page) ?? []).toContainEqual(expect.stringContaining(text))
  const texts = toastTexts.get(page)!
  texts.splice(0, texts.findIndex((words) => words.includes(text)) + 1)
}

/** Texts of toasts and the sync bar that were shown after the last one that `waitForToast` found. */
export const unreadToasts = (page: Page) => toastTexts.get(page) ?? []

/** Waits until a closed sheet has left the browser's history. Opening a page before that would be undone. */
export const waitForClosedOverlay = (page: Page) =>
  page.waitForFunction(() => !(history.state as { overlay?: number } | null)?.overlay)

/** Shown for an entry that is queued on the phone. */
export const KEPT_OFFLINE_TEXT = '已离线保存，网络恢复后自动上传'
/** Shown instead after an error or a rate limit of the service. */
export const SERVICE_BUSY_TEXT = '服务繁忙，稍后自动上传'

/** Enters 88.80 yuan of overtime on the home page, which is queued until the service accepts it. */
export async function enterOvertime(page: Page) {
  await button(page, '记 工').click()
  await page.getByRole('tab', { name: '切换到月薪模式' }).click()
  await button(page, /^类型/).click()
  await button(page, '加班').click()
  await page.getByLabel('金额（元）').fill('88.8')
  await button(page, '登记考勤').click()
}

interface Visit {
  /** The phone number of a user who is already signed in. */
  as?: string
  width?: number
  /** False for a first start, which asks for consent. */
  consent?: boolean
  context?: BrowserContextOptions
  /** Uses a browser profile of its own, because pages can't be installed from the usual private windows. */
  installable?: boolean
  /** Prepares the page before it is opened. */
  before?: (page: Page) => unknown
}

/**
 * Starts the application for the tests of a file, and stops it afterwards. Each test has its own windows and,
 * except with `native`, its own service.
 */
export function useApp(setup: Setup = {}) {
  const { args } = setup
  let browser: Browser
  let service: Service
  let server: Awaited<ReturnType<typeof startApp>>
  let sessions: Record<string, ReturnType<typeof app.signIn>>
  const visitors: BrowserContext[] = []
  /** Scripts blocked by the page's Content-Security-Policy. */
  const blocked: string[] = []
  const app = {
    url: '',

    async signIn(phone: string) {
      const response = await fetch(`${app.url}/api/independent/login-by-id`, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify({ id: phone, password: PASSWORD }),
      })
      return ((await response.json()) as { data: { token: string; user: Record<string, unknown> } }).data
    },

    /**
     * Sends a request to the service as this person: a read or, with `change`, a write. Returns the data,
     * which is null if the service refused.
     */
    async request<T>(phone: string, path: string, change?: object, method = 'POST'): Promise<T> {
      // Signing in is slow, so it is done once for each person.
      const { token } = await (sessions[phone] ??= app.signIn(phone))
      const response = await fetch(`${app.url}/api${path}`, {
        headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
        ...(change && { method, body: JSON.stringify(change) }),
      })
      if (response.status === 401) {
        delete sessions[phone]
        return app.request(phone, path, change, method)
      }
      return ((await response.json()) as { data: T }).data
    },

    /** Returns a function that counts the worker's new records since this call. */
    async countEntries() {
      const all = async () =>
        (await app.request<{ total: number }>(people.worker, '/independent/records')).total
      const before = await all()
      return async () => (await all()) - before
    },

    /** Opens a page in a window with its own storage, signed in as `as` if given. */
    async open(path: string, visit: Visit = {}): Promise<Page> {
      const { as, width = 390, consent = true, context, installable, before } = visit
      const session = as ? await app.signIn(as) : undefined
      const settings: BrowserContextOptions = {
        viewport: { width, height: width < 768 ? 844 : 860 },
        hasTouch: width < 768,
        isMobile: width < 768,
        locale: 'zh-CN',
        timezoneId: 'Asia/Shanghai',
        serviceWorkers: 'block',
        ...context,
      }
      const visitor = installable
        ? await chromium.launchPersistentContext('', { ...launchOptions(args), ...settings })
        : await browser.newContext(settings)
      visitors.push(visitor)
      await recordToasts(visitor)
      visitor.on('console', (message) => {
        if (message.text().includes('Content Security Policy')) blocked.push(message.text())
      })
      await visitor.addInitScript(clockOfPage())
      await visitor.addInitScript(
        ({ session, consent }) => {
          if (localStorage.getItem('prepared')) return
          localStorage.setItem('prepared', 'yes')
          if (consent) localStorage.setItem('privacy_agreed', 'true')
          const day = new Date().toLocaleDateString('sv')
          localStorage.setItem('brand_splash_v1', JSON.stringify({ day, count: 9 }))
          if (!session) return
          // A product that doesn't exist, so that forms open without one.
          localStorage.setItem('lastUsedProductId', '0')
          const { token, user } = session
          localStorage.setItem('token', token)
          localStorage.setItem('userInfo', JSON.stringify(user))
          if (!user.factory_id) return
          const factory = { id: user.factory_id, name: user.factory_name, role: user.factory_role }
          localStorage.setItem('factoryInfo', JSON.stringify(factory))
          localStorage.setItem('context', 'factory')
        },
        { session, consent },
      )
      const page = await visitor.newPage()
      // Only a page that never loads needs this long, even on a busy machine.
      page.setDefaultTimeout(25_000)
      await before?.(page)
      await page.goto(app.url + path)
      return page
    },
  }

  beforeAll(async () => {
    server = await startApp(setup, () => service)
    app.url = server.url
    browser = await (args ? chromium.launch(launchOptions(args)) : sharedBrowser())
  })
  beforeEach(() => {
    service = startService()
    sessions = {}
  })
  afterEach(async () => {
    await Promise.all(visitors.splice(0).map((visitor) => visitor.close()))
    service.close()
    expect(blocked.splice(0)).toEqual([])
  })
  afterAll(async () => {
    if (args) await browser?.close()
    await server?.close()
    restoreSettings()
  })
  return app
}
