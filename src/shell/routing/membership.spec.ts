/*
 * Signs a user in, lets the service report a changed user, and checks the dialog that
 * `reviewMembership` shows. Only a factory that is reported as different may count as a move.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { accountApi } from '@/core/api/account'
import type { UserInfo } from '@/core/model/user'
import { forgetStores } from '@/core/stores/defineStore'
import { startSession } from '@/core/stores/session'
import { useUserStore } from '@/core/stores/user'
import { ask } from '@/ui/forms/ask'
import { reviewMembership } from './membership'

vi.mock('@/ui/forms/ask', () => ({ ask: vi.fn() }))
// Announcing a move ends with a reload, which must not happen here.
vi.mock('@/platform/page/address', async (original) => ({ ...(await original()), hardNavigate: vi.fn() }))

const boss = { id: 2, factory_id: 1, factory_name: '宏达五金厂', factory_role: 'boss' }
const independent = { id: 2, factory_id: null }

async function review(signedIn: UserInfo, user: UserInfo) {
  startSession({ token: 'token', user: signedIn })
  vi.spyOn(accountApi, 'getAuthStatus').mockResolvedValue({ signed_in: true, user })
  await reviewMembership(createRouter({ history: createMemoryHistory(), routes: [] }))
  // Undefined if no dialog was shown, provided that earlier calls have been cleared.
  return vi.mocked(ask).mock.lastCall?.[0]
}

beforeEach(() => {
  localStorage.clear()
  forgetStores()
  vi.mocked(ask).mockClear()
})

it('keeps the factory if the service returns a user without one', async () => {
  // Brings no position with the rights, so the one from the service, "manager", is applied.
  useUserStore().fetchPermissions = async () => []
  expect(await review(boss, { id: 2, factory_role: 'manager' })).toBeUndefined()
  expect(useUserStore().factoryInfo).toEqual({ id: 1, name: '宏达五金厂', role: 'manager' })
})

// A `factory_id` of null or 0 means no factory: both are compared as "0" with the former "1". The
// last case has no factory name, so the message uses a general word.
it.each([
  [boss, { id: 2, factory_id: null }, '您已不在工厂', '您已离开「宏达五金厂」'],
  [boss, { id: 2, factory_id: 0 }, '您已不在工厂', '您已离开「宏达五金厂」'],
  [independent, boss, '您已加入工厂', '您现在是「宏达五金厂」的成员'],
  [independent, { ...boss, factory_name: undefined }, '您已加入工厂', '您现在是工厂的成员'],
])('tells %o, now %o, what has changed', async (signedIn, user, title, message) => {
  expect(await review(signedIn, user)).toMatchObject({ title, message: expect.stringContaining(message) })
})
