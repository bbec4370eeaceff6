/*
 * Runs the drawer with a mocked source request, an in-memory router and a user with the role
 * "boss", then reads what it puts into the document. Each test calls `open`, which mounts the
 * drawer, clicks its button and waits for the number of documents before it returns the headings.
 * The cleanup function is shared through `close`, so a test must call `open` once at most.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createApp, h } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { reportApi } from '@/core/api/factory/reports'
import type { ResultSource } from '@/core/model/reports/sources'
// The drawer imports it on demand; loaded here in advance, so that no test has to wait for it.
import '@/ui/reports/SourceSheet.vue'
import { useUserStore } from '@/core/stores/user'
import ResultSourceDrawer from './ResultSourceDrawer.vue'

/**
 * Does nothing until `open` replaces it, so the hook below can call it even if a test failed
 * before mounting.
 */
let close = () => {}
afterEach(() => {
  close()
  vi.restoreAllMocks()
})

/** Opens the drawer with these sources and returns its headings. */
async function open(sources: ResultSource[]) {
  const fetchSources = vi.spyOn(reportApi, 'fetchResultSources').mockResolvedValue({ sources })
  // The router prefers the literal path "/closed" to the pattern that matches everything, so only
  // that page carries a role restriction.
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/:page(.*)', component: { render: () => null } },
      { path: '/closed', component: { render: () => null }, meta: { factoryRole: ['inspector'] } },
    ],
  })
  // "boss" is not among the roles of "/closed", which makes that page the one this user may not
  // open.
  useUserStore().setUserInfo({ id: 1, factory_role: 'boss' })
  const host = document.body.appendChild(document.createElement('div'))
  const app = createApp({
    render: () => h(ResultSourceDrawer, { type: 'profit', month: '2026-12' }, { default: () => '看来源' }),
  })
  app.use(router).mount(host)
  close = () => {
    app.unmount()
    host.remove()
  }
  // Mounting alone must not send the request; the click does.
  expect(fetchSources).not.toHaveBeenCalled()
  host.querySelector('button')!.click()
  // The count appears only after the mocked response has arrived, so the headings must not be read
  // earlier.
  await vi.waitFor(() => expect(document.body.textContent).toContain(`共 ${sources.length} 条`))
  expect(fetchSources).toHaveBeenCalledExactlyOnceWith({ type: 'profit', month: '2026-12' })
  return [...document.querySelectorAll('h3')].map((heading) => heading.textContent!.trim())
}
const sale = (source_id: number): ResultSource => ({ source_type: 'sale', source_id, amount_cents: 100 })

it('groups documents by kind in the order of the response, and shows whether wages are paid', async () => {
  const wage = { source_type: 'salary', source_id: 1, label: '陈阿秀' }
  const kinds = await open([
    sale(1),
    { ...wage, status: 'paid' },
    { ...wage, source_id: 2, status: 'partial' },
    sale(2),
  ])
  // The sales are the first and the fourth source, yet they share one group, placed where their
  // kind first appears.
  expect(kinds).toEqual(['销售收入（2）', '工资单（2）'])
  // A partly paid wage still counts as waiting for payment.
  expect([...document.querySelectorAll('.tag')].map((tag) => tag.textContent)).toEqual(['已发', '待发'])
})

it('links a document only if the user may open its page', async () => {
  // In order: a page open to everyone, one closed to this role, an address outside the app, and no
  // route at all. Only the first may become a link.
  const routes = ['/factory/sales', '/closed', 'https://elsewhere.example', undefined]
  await open(
    routes.map((route, place) => ({ ...sale(place), label: `单据${place}`, ...(route && { route }) })),
  )
  const links = [...document.querySelectorAll('[aria-label^="查看来源"]')]
  expect(links.map((link) => link.getAttribute('aria-label'))).toEqual(['查看来源 单据0'])
})

it.each([
  [199, false],
  [200, true],
])('says that a list of %d documents may be incomplete: %s', async (count, isCut) => {
  // With one kind of document there are no headings, and the note on the limit starts at exactly
  // 200.
  const kinds = await open(Array.from({ length: count }, (_, place) => sale(place + 1)))
  expect(kinds).toEqual([])
  expect(document.body.textContent!.includes('（最多展示 200 条）')).toBe(isCut)
})
