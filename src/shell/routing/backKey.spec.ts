/*
 * Presses the back key through a captured listener of a fake native plugin, on a router without a
 * previous page. The first press must put the role's home page in place of the address, and the
 * second must exit from there.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { forgetStores } from '@/core/stores/defineStore'
import { useUserStore } from '@/core/stores/user'
import { listenToBackKey } from './backKey'

/**
 * Hoisted, because the mock's factory is moved above the imports and can't use ordinary constants
 * of this module.
 */
const app = vi.hoisted(() => ({ press: () => {}, exitApp: vi.fn() }))
vi.mock('@/platform/hosts/native', async (original) => ({
  ...(await original<object>()),
  isNativePlatform: () => true,
  loadAppPlugin: async () => ({
    App: {
      addListener: async (_: string, listener: () => void) => {
        app.press = listener
        return { remove: () => undefined }
      },
      exitApp: app.exitApp,
    },
  }),
}))

beforeEach(() => {
  localStorage.clear()
  forgetStores()
})

it.each([
  ['boss', '/factory/staff', '/factory/dashboard'],
  ['boss', '/notifications', '/factory/dashboard'],
  ['worker', '/factory/worker-salary', '/factory/worker-home'],
  [null, '/records', '/home'],
])('leads a %s from %s, opened directly, to %s, and then exits the application', async (role, from, home) => {
  const factory = role ? { factory_id: 3, factory_role: role } : {}
  useUserStore().setUserInfo({ id: 7, ...factory } as never)
  const component = { template: '' }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:all(.*)', component }],
  })
  await router.push(from)
  await listenToBackKey(router)
  app.press()
  // The listener discards the handler's promise, so the result can only be polled.
  await vi.waitFor(() => expect(router.currentRoute.value.path).toBe(home))
  app.press()
  await vi.waitFor(() => expect(app.exitApp).toHaveBeenCalled())
})
