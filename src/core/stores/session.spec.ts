/*
 * Follows a sign-in through reload, expiry, sign-out and a change of user, and checks what the
 * user store and `localStorage` hold at each point. The tests use the real store; page navigation
 * and the local database are mocked, and replies are stubbed on `httpClient.get`. A reload is
 * imitated by dropping the stores while storage stays, so the next `useUserStore()` has to start
 * from the stored values. Several tests compare the whole storage, so that a leftover key is
 * noticed too.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { httpClient } from '../http/client'
import { ApiError } from '../http/errors'
import { cachedRead } from '../http/getCache'
import { clearLocalDatabase } from '../mirror/localDatabase'
import { forgetStores } from './defineStore'
import { followStoredSignIn, sessionPort, startSession } from './session'
import { useUserStore } from './user'

/**
 * `vi.mock` factories run before the imports, so the object they return must be hoisted as well.
 * The path '/home' matters: on '/login', `openSignIn` returns without navigating.
 */
const address = vi.hoisted(() => ({ currentAppPath: vi.fn(() => '/home'), hardNavigate: vi.fn() }))
vi.mock('@/platform/page/address', () => address)
vi.mock('../mirror/localDatabase', () => ({ clearLocalDatabase: vi.fn(async () => undefined) }))

const boss = { id: 2, name: '老板', factory_id: 9, factory_name: '五金厂', factory_role: 'boss' as const }
const worker = { id: 1, name: '工友', role: 'independent', factory_id: null, factory_role: null }
const stored = () => Object.fromEntries(Object.entries(localStorage).sort())
const restart = forgetStores

beforeEach(() => {
  // Both steps are needed. A store reads storage when it is created, so one left from the former
  // test would keep its user although storage is empty.
  localStorage.clear()
  restart()
})
afterEach(() => void vi.restoreAllMocks())

describe('a session', () => {
  it('survives a reload', () => {
    startSession({ token: 'T', user: boss })
    restart()
    const user = useUserStore()
    expect(user).toMatchObject({
      token: 'T',
      currentContext: 'factory',
      factoryInfo: { id: 9, name: '五金厂', role: 'boss' },
      userInfo: boss,
    })
    // No rights were loaded here. `hasPermission` is true because a boss passes it whatever the
    // list holds.
    expect([user.currentRole, user.isBoss, user.hasPermission('payroll.pay')]).toEqual(['boss', true, true])
  })

  it('leaves no data for the next user', async () => {
    startSession({ token: 'T2', user: { ...boss, admin_role: 'super_admin' } })
    vi.spyOn(httpClient, 'get').mockResolvedValueOnce(['payroll.pay'])
    // Loads the right into the list itself. The worker isn't a boss, so his `hasPermission` below
    // depends on that list having been emptied.
    await useUserStore().fetchPermissions()
    await cachedRead('dashboard', 'home', async () => 'the boss’s figures')
    startSession({ token: 'T1', user: worker })
    const user = useUserStore()
    expect(user.userInfo).toEqual(worker)
    expect([user.isBoss, user.isSuperAdmin, user.hasFactory, user.hasPermission('payroll.pay')]).toEqual(
      Array(4).fill(false),
    )
    // The strings match because `worker` already has the null `factory_id` and `factory_role` that
    // `clearFactoryAccess` writes, in the same order.
    expect(stored()).toEqual({ context: 'personal', token: 'T1', userInfo: JSON.stringify(worker) })
    expect(await cachedRead('dashboard', 'home', async () => 'own')).toBe('own')
  })

  it('clears the device when it expires, then opens the sign-in page', async () => {
    let cleared = () => {}
    // Holds the clearing back until `cleared()` is called, so that the state before the navigation
    // can be checked.
    vi.mocked(clearLocalDatabase).mockReturnValueOnce(new Promise((resolve) => (cleared = resolve)))
    startSession({ token: 'T', user: boss })
    const showReason = vi.fn()
    // Not awaited: `expire` signs out before its first `await`, so token and storage are already
    // empty when the call returns.
    sessionPort.expire(showReason)
    expect(sessionPort.token()).toBe('')
    expect(stored()).toEqual({})
    expect(useUserStore().userInfo).toEqual({})
    expect(useUserStore().currentRole).toBe('independent')
    expect(address.hardNavigate).not.toHaveBeenCalled()
    expect(showReason).not.toHaveBeenCalled()
    cleared()
    // `waitFor` gives up after one second by default, sooner than the two-second limit in
    // `clearDevice`. Passing therefore shows that the navigation followed the clearing.
    await vi.waitFor(() => expect(address.hardNavigate.mock.calls).toEqual([['/login']]))
    expect(showReason).toHaveBeenCalled()
  })
})

it('stores nothing from a page after another user has signed in', () => {
  startSession({ token: 'T1', user: worker })
  const leftBehind = useUserStore()
  restart()
  startSession({ token: 'T', user: boss })
  const before = stored()
  // These calls change the old store's own state, but `persist` compares its token 'T1' with the
  // stored 'T' and writes nothing. Even `logout` must leave the new user's token in place.
  leftBehind.setUserInfo({ nickname: '阿强' })
  leftBehind.setFactoryInfo({ id: 5 })
  leftBehind.logout()
  expect(stored()).toEqual(before)
})

it('reloads the page if another window signed in another user, or if "back" reopens it after a sign-out', () => {
  const reload = vi.fn()
  vi.stubGlobal('location', { reload })
  // Dispatched by hand, because browsers send `storage` events to the other windows and not to the
  // one that wrote.
  const tokenChanged = () => window.dispatchEvent(new StorageEvent('storage', { key: 'token' }))
  const broughtBack = () => window.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }))
  startSession({ token: 'T', user: boss })
  followStoredSignIn()
  tokenChanged()
  broughtBack()
  expect(reload).not.toHaveBeenCalled()
  localStorage.token = 'T1'
  tokenChanged()
  expect(reload).toHaveBeenCalledTimes(1)
  useUserStore().logout()
  // The sign-out emptied the store's token, so the page is judged by the one it had when
  // `followStoredSignIn` ran: 'T', while storage holds 'T1'.
  broughtBack()
  expect(reload).toHaveBeenCalledTimes(2)
  // `restoreAllMocks` doesn't undo stubbed globals.
  vi.unstubAllGlobals()
})

describe('the user’s record', () => {
  it('merges new fields, but starts empty for another user', () => {
    const user = useUserStore()
    user.setUserInfo(boss)
    user.setUserInfo({ nickname: '阿强' })
    expect(user.userInfo).toEqual({ ...boss, nickname: '阿强' })
    user.setFactoryInfo({ id: 9, name: '五金厂', role: 'boss' })
    // Id 5 differs from the boss's 2, so the record, factory and context are reset. The nickname
    // above came without an id and was merged.
    user.setUserInfo({ id: 5 })
    expect([user.userInfo, user.factoryInfo, user.currentContext]).toEqual([{ id: 5 }, null, 'personal'])
  })

  it('ignores a factory without an id', () => {
    const user = useUserStore()
    user.setUserInfo(worker)
    user.setFactoryInfo({ name: '无号' })
    expect([user.currentContext, user.userInfo]).toEqual(['personal', worker])
    user.setFactoryInfo(null)
    // `null` is stored as the text 'null', which has to be read back as no factory.
    expect(localStorage.factoryInfo).toBe('null')
    restart()
    expect(useUserStore().factoryInfo).toBeNull()
  })

  // The columns are the role, `isManager` and `isWorkerOnly`. The two flags aren't opposites: a
  // director has neither. A missing role counts as 'worker'.
  it.each([
    ['director', false, false],
    ['inspector', true, false],
    ['worker', false, true],
    [undefined, false, true],
  ] as const)('reads the role %s', (role, isManager, isWorkerOnly) => {
    const user = useUserStore()
    user.setFactoryInfo({ id: 9, role })
    expect([user.isManager, user.isWorkerOnly]).toEqual([isManager, isWorkerOnly])
  })
})

describe('permissions', () => {
  const respondWith = (value: unknown) => vi.spyOn(httpClient, 'get').mockResolvedValue(value)

  it('combine listed and granted rights, and update the role', async () => {
    startSession({ token: 'T', user: { ...boss, factory_role: 'worker' } })
    const user = useUserStore()
    const snapshot = {
      factory_id: 9,
      role: 'manager',
      effective_capabilities: ['a', { key: 'b' }, { key: '' }],
    }
    // Factory 8 isn't the user's 9, so the role is ignored while the rights still count. Listed a,
    // c and granted a, b give a, c, b; the empty key is filtered out.
    respondWith({ permissions: ['a', 'c'], capability_snapshot: { ...snapshot, factory_id: 8 } })
    expect(await user.fetchPermissions()).toEqual(['a', 'c', 'b'])
    expect(user.currentRole).toBe('worker')
    respondWith({ permissions: ['a'], capability_snapshot: snapshot })
    await user.fetchPermissions()
    expect(stored()).toHaveProperty('tlx_rights')
    expect([user.currentRole, user.factoryInfo?.role]).toEqual(['manager', 'manager'])
    // A bare list carries no snapshot, so the former one is replaced by null.
    respondWith(['x', 'x'])
    expect([await user.fetchPermissions(), user.capabilitySnapshot]).toEqual([['x'], null])
  })

  it('are kept after a reload until the service returns others', async () => {
    vi.spyOn(console, 'error').mockReturnValue()
    startSession({ token: 'T', user: { ...boss, factory_role: 'warehouse' } })
    const records = [{ key: 'warehouse.read', scope_type: 'warehouse', scope_id: 4 }]
    respondWith({ permissions: ['warehouse.read'], capability_snapshot: { factory_id: 9, records } })
    await useUserStore().fetchPermissions()
    restart()
    const user = useUserStore()
    expect(user.capabilitySnapshot).toMatchObject({ records })
    const get = vi.spyOn(httpClient, 'get')
    // Neither a failed connection nor a degraded reply takes rights away; the 403 below is a
    // refusal and empties them.
    get.mockRejectedValueOnce(new ApiError('没有网络', { httpStatus: 0, isTransportError: true }))
    expect(await user.fetchPermissions()).toEqual(['warehouse.read'])
    get.mockResolvedValueOnce({ permissions: [], degraded: true })
    expect(await user.fetchPermissions()).toEqual(['warehouse.read'])
    get.mockRejectedValueOnce(
      new ApiError('非工厂用户', { httpStatus: 403, response: { status: 403, data: {} } }),
    )
    expect(await user.fetchPermissions()).toEqual([])

    // Loaded again, because after the refusal the list would be empty even if the change of
    // factory cleared nothing.
    respondWith(['warehouse.read'])
    await user.fetchPermissions()
    user.setFactoryInfo({ id: 10, role: 'warehouse' })
    expect(user.permissions).toEqual([])
  })

  it('are discarded if another user has signed in meanwhile', async () => {
    vi.spyOn(console, 'error').mockReturnValue()
    startSession({ token: 'T', user: boss })
    const user = useUserStore()
    let late: (value: unknown) => void = () => undefined
    vi.spyOn(httpClient, 'get').mockReturnValueOnce(new Promise((resolve) => (late = resolve)))
    const asked = user.fetchPermissions()
    startSession({ token: 'T1', user: worker })
    // The reply belongs to token 'T', but the store now holds 'T1'. Applying it would give the
    // worker the boss's right.
    late(['payroll.pay'])
    expect(await asked).toEqual([])
  })
})
