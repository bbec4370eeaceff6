/*
 * Tests the factory store through the real HTTP client, with `fetch` replaced by a table of
 * answers. A test fills `responses`, calls the store, then checks the store's state and the calls
 * noted in `requests`. The cases cover saving switches in order and undoing them, reloading lists
 * after writes, responses that arrive out of order, and where the factory's id comes from.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { factoryToday } from '../format/dates'
import { connectClient } from '../http/client'
import { clearGetCache } from '../http/getCache'
import { forgetStores } from './defineStore'
import { useFactoryStore } from './factory'
import { useUserStore } from './user'

type Store = ReturnType<typeof useFactoryStore>
const notify = vi.fn()

/** The service's data or error for each request, such as "GET /factory/staff". */
let responses: Record<string, unknown>
/**
 * Each entry is the endpoint, followed by the parsed body if one was sent. The array is a
 * constant, so it is emptied through its length between tests.
 */
const requests: [string, unknown?][] = []

beforeEach(() => {
  localStorage.clear()
  clearGetCache()
  notify.mockClear()
  connectClient({ session: { token: () => '', expire: () => undefined }, notify })
  // Stores outlive a test because they are kept in a module-wide map. Without this, the switches
  // and rows of one test would show up in the next.
  forgetStores()
  responses = {}
  requests.length = 0
  vi.stubGlobal('fetch', async (url: string, { method, body }: RequestInit) => {
    const endpoint = `${method} ${url.replace('/api', '')}`
    requests.push(body ? [endpoint, JSON.parse(String(body))] : [endpoint])
    // Awaiting lets a test put a promise in the table and decide itself when the response arrives.
    // An endpoint without an entry gives undefined, which counts as success without data.
    const response = await responses[endpoint]
    // Errors also arrive with HTTP status 200; the failure is told by `code` in the body, so these
    // tests depend on the client turning that code into an exception.
    return Response.json(
      response instanceof Error ? { code: 500, message: response.message } : { code: 0, data: response },
    )
  })
})
afterEach(() => vi.unstubAllGlobals())

describe('feature switches', () => {
  const GET = 'GET /factory/config'
  const PUT = 'PUT /factory/config'
  const quality = (value: string, config_revision = '4') => ({ quality_enabled: value, config_revision })

  it('change at once, and change back if saving fails', async () => {
    responses[GET] = quality('1')
    const factory = useFactoryStore()
    await factory.loadConfig()
    responses[PUT] = new Error('忙')
    const saving = factory.updateConfig({ quality_enabled: '0' })
    // Checked before awaiting `saving`, while the request is still running: this proves that the
    // switch doesn't wait for the service.
    expect(factory.isEnabled('quality_enabled')).toBe(false)
    await expect(saving).rejects.toThrow('忙')
    expect(factory.isEnabled('quality_enabled')).toBe(true)
  })

  it('keep a saved change if only reloading fails, without a message', async () => {
    responses[GET] = quality('1')
    const factory = useFactoryStore()
    await factory.loadConfig()
    responses[GET] = new Error('忙')
    await factory.updateConfig({ quality_enabled: '0' })
    expect(factory.isEnabled('quality_enabled')).toBe(false)
    expect(notify).not.toHaveBeenCalled()
    await factory.updateConfig({ rework_enabled: '1' })
    // The first save cleared the known revision, and the reload that would have brought a new one
    // failed. The second body therefore has no `expectedConfigRevision`, rather than the outdated
    // "4".
    expect(requests.filter(([endpoint]) => endpoint === PUT).at(-1)![1]).toEqual({
      updates: { rework_enabled: '1' },
    })
  })

  it('send the latest revision with each of several quick changes', async () => {
    // The configuration is deliberately not loaded first, so the first save knows no revision. The
    // reload after it brings "5", which the second save must send; if both ran at once, neither
    // would have it.
    const factory = useFactoryStore()
    responses[GET] = quality('0', '5')
    await Promise.all([
      factory.updateConfig({ quality_enabled: '0' }),
      factory.updateConfig({ rework_enabled: '1' }),
    ])
    expect(requests.filter(([endpoint]) => endpoint === PUT).map(([, body]) => body)).toEqual([
      { updates: { quality_enabled: '0' } },
      { updates: { rework_enabled: '1' }, expectedConfigRevision: '5' },
    ])
  })

  // The text "true" counts as off: of texts, "1" is the one shown here to switch something on.
  it.each([
    ['1', true],
    [1, true],
    [true, true],
    ['0', false],
    ['', false],
    ['true', false],
    [undefined, false],
  ])('%j is on: %s', (value, on) => {
    const factory = useFactoryStore()
    factory.config = { dispatch_enabled: value }
    expect(factory.isEnabled('dispatch_enabled')).toBe(on)
  })
})

describe('the lists', () => {
  const STAFF = 'GET /factory/staff'

  it('reload after a write, without using the cache', async () => {
    const factory = useFactoryStore()
    responses[STAFF] = { list: [{ id: 1, status: 'active' }], total: 30 }
    await factory.fetchStaff()
    expect(factory.staffTotal).toBe(30)
    // The service may also answer with a bare array. It has no total of its own, so the total
    // becomes the number of rows, 2 instead of 30.
    responses[STAFF] = [
      { id: 1, status: 'resigned' },
      { id: 2, status: 'active' },
    ]
    responses['POST /factory/staff'] = { id: 2 }
    expect(await factory.addStaff({ name: '阿强' })).toEqual({ id: 2 })
    // The write resolves before its list has reloaded, hence the waiting.
    await vi.waitFor(() => expect(factory.staffTotal).toBe(2))
    expect(factory.activeStaff).toEqual([{ id: 2, status: 'active' }])
  })

  it.each([
    ['purchases', (factory: Store) => factory.submitPurchase({} as never)],
    ['sales', (factory: Store) => factory.submitSale({} as never)],
    ['staff', (factory: Store) => factory.addStaff({ name: '阿强' })],
    ['products', (factory: Store) => factory.addProduct({ name: '轴套' })],
    ['records', (factory: Store) => factory.updateRecord(1, {})],
  ])('report no error for a saved entry if only the list of %s fails to reload', async (list, save) => {
    const lost = vi.fn()
    process.on('unhandledRejection', lost)
    responses[`GET /factory/${list}`] = new Error('忙')
    await save(useFactoryStore())
    // Makes sure that the reload was really attempted; otherwise the test would pass without any
    // failure having happened.
    await vi.waitFor(() => expect(requests).toContainEqual([`GET /factory/${list}`]))
    // Node reports an unhandled rejection a little after it happens, so the listener stays on for
    // another 20 ms.
    await new Promise((resolve) => setTimeout(resolve, 20))
    process.off('unhandledRejection', lost)
    expect([notify.mock.calls, lost.mock.calls]).toEqual([[], []])
  })

  it('show the rows of the latest request, even if an older response arrives last', async () => {
    const factory = useFactoryStore()
    let late: (rows: unknown) => void = () => undefined
    responses[`${STAFF}?keyword=a`] = new Promise((resolve) => (late = resolve))
    responses[`${STAFF}?keyword=b`] = [{ id: 2 }]
    const older = factory.fetchStaff({ keyword: 'a' })
    await factory.fetchStaff({ keyword: 'b' })
    // The older request is still running, so one of two finished requests isn't enough to end
    // loading.
    expect(factory.loading).toBe(true)
    late([{ id: 1 }])
    // The overtaken caller still gets its own rows; just the shared list ignores them.
    expect(await older).toEqual([{ id: 1 }])
    expect([factory.staffList, factory.loading]).toEqual([[{ id: 2 }], false])
  })

  it('throw the error and stop loading', async () => {
    responses[`GET /factory/dashboard?today=${factoryToday()}`] = new Error('忙')
    const factory = useFactoryStore()
    await expect(factory.fetchDashboard()).rejects.toThrow('忙')
    expect(factory.loading).toBe(false)
  })
})

it('knows the factory after sign-in, and a new one right after joining it', async () => {
  const user = useUserStore()
  const factory = useFactoryStore()
  expect(factory.factoryId).toBeNull()
  user.setUserInfo({ id: 3, factory_id: 8 })
  expect(factory.factoryId).toBe(8)
  user.setFactoryInfo({ id: 9 })
  expect(factory.factoryId).toBe(9)
  responses['POST /factory/invite-codes/redeem'] = { factory_id: 10, factory_name: '五金厂' }
  await factory.joinFactory('K7M2PX')
  expect([factory.factoryId, factory.factoryName]).toEqual([10, '五金厂'])
  factory.config = { quality_enabled: '1' }
  // Resetting drops the joined factory 10, so the id falls back to 9 from the user store. The
  // switches are kept.
  factory.resetState()
  expect([factory.factoryId, factory.factoryName, factory.isEnabled('quality_enabled')]).toEqual([
    9,
    '',
    true,
  ])
})

it.each([
  [{ count: 3 }, 3],
  [{ data: { count: 4 } }, 4],
  [5, 5],
  [null, 0],
  [new Error('忙'), 7],
])('reads the unread announcements from %j', async (response, count) => {
  responses['GET /factory/announce/unread-count'] = response
  const factory = useFactoryStore()
  // Starts at 7 so that a count kept after an error can be told from one set to 0.
  factory.unreadAnnounceCount = 7
  await factory.fetchUnreadCount()
  expect(factory.unreadAnnounceCount).toBe(count)
})
