/*
 * Mounts the real drawer in a small Vue application, answers its API calls with spies, and checks
 * what it lists, where a link leads and which response it shows. `open` builds the application
 * around reactive props and a memory router, and stores the cleanup in `close`, which runs after
 * each test. The queries search the whole document, so an application left mounted would also be
 * found by the next test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createApp, h, reactive } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { financeApi } from '@/core/api/factory/books'
import { customerApi } from '@/core/api/factory/trade'
import FinanceSourceDrawer from './FinanceSourceDrawer.vue'

/**
 * Does nothing until `open` replaces it, so the cleanup also works if a test fails before
 * mounting.
 */
let close = () => {}
afterEach(() => {
  close()
  vi.restoreAllMocks()
})

function open(props: { mode: 'income' | 'receivable'; period?: string }) {
  // Reactive, so that a test can close, reopen or switch the drawer by assigning to the returned
  // object. The handler below writes the drawer's own closing back to it.
  const drawer = reactive({ show: true, ...props })
  // The catch-all route accepts any path with an empty page, so a test can read a link's target
  // from `currentRoute`.
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:page(.*)', component: { render: () => null } }],
  })
  const host = document.body.appendChild(document.createElement('div'))
  const app = createApp({
    render: () =>
      h(FinanceSourceDrawer, { ...drawer, 'onUpdate:show': (show: boolean) => (drawer.show = show) }),
  })
  app.use(router).mount(host)
  close = () => {
    app.unmount()
    host.remove()
  }
  return { drawer, router }
}
const page = () => document.body.textContent
const named = (name: string) => document.querySelector<HTMLElement>(`[aria-label="${name}"]`)
/**
 * Buttons appear only once the mocked response is rendered, so the click has to wait for them.
 */
const press = async (name: string) => {
  await vi.waitFor(() => expect(named(name)).toBeTruthy())
  named(name)!.click()
}

it('links to pages of the application, but not to other sites', async () => {
  // The first route begins with a slash too, but "//" makes it an address on the host
  // elsewhere.example, so looking for a leading slash isn't enough to recognise an internal page.
  vi.spyOn(financeApi, 'getIncomeSources').mockResolvedValue({
    lines: [
      {
        key: 'revenue',
        label: '收入',
        sources: [
          { source_id: 1, label: '外面', route: '//elsewhere.example/a' },
          { source_id: 2, label: '销售一', route: '/factory/sales?id=2' },
        ],
      },
    ],
  })
  const { drawer, router } = open({ mode: 'income', period: '2026-12' })
  await press('查看来源 销售一')
  expect(named('查看来源 外面')).toBeNull()
  await vi.waitFor(() => expect(router.currentRoute.value.fullPath).toBe('/factory/sales?id=2'))
  expect(drawer.show).toBe(false)
})

it('sends no request for an invalid month', async () => {
  const request = vi.spyOn(financeApi, 'getIncomeSources')
  open({ mode: 'income', period: '2026-13' })
  // The message shows that the drawer has dealt with the period; before that, the check for no
  // request would pass too early.
  await vi.waitFor(() => expect(page()).toContain('缺少会计期间，无法下钻来源'))
  expect(request).not.toHaveBeenCalled()
})

it('ignores a late response, and returns to the list after an error', async () => {
  // Receives the promise's resolver, so that the test decides when the income response arrives.
  let respondLate: (response: object) => void = () => {}
  vi.spyOn(financeApi, 'getIncomeSources').mockReturnValue(
    new Promise((resolve) => (respondLate = resolve)) as ReturnType<typeof financeApi.getIncomeSources>,
  )
  const debt = { id: 7, customer_name: '佳和门业', total_amount: 9, unpaid_amount: 9 }
  vi.spyOn(customerApi, 'receivablesList').mockResolvedValue({
    total: 2,
    list: [
      { ...debt, status: 'overdue' },
      { ...debt, id: 8, customer_name: '已付的', status: 'paid' },
    ],
  })
  vi.spyOn(customerApi, 'receivableSources').mockRejectedValue(new Error('服务暂时出错'))
  const { drawer } = open({ mode: 'income', period: '2026-12' })
  drawer.show = false
  // Lets Vue process the closing first. Without this pause, closing and reopening would fall into
  // one update, and watchers would see `show` unchanged.
  await Promise.resolve()
  Object.assign(drawer, { show: true, mode: 'receivable' })
  await vi.waitFor(() => expect(page()).toContain('佳和门业'))
  // The income response arrives while the receivables are displayed. The next press succeeds only
  // if it hasn't replaced them.
  respondLate({ lines: [{ key: 'revenue', label: '收入', sources: [] }] })
  await press('查看单据 7 的来源')
  await vi.waitFor(() => expect(page()).toContain('服务暂时出错'))
  ;[...document.querySelectorAll('button')].find(({ textContent }) => textContent.trim() === '重试')!.click()
  // The response gives a total of 2, but document 8 is paid, which leaves one.
  await vi.waitFor(() => expect(page()).toContain('共 1 张未结单据'))
  expect(page()).not.toContain('已付的')
})
