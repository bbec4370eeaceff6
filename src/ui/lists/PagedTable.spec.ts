/*
 * Runs the table together with `usePagedList` against a fake service that records each query.
 * Clicks on page numbers, column titles and a row's menu are checked by the queries they cause and
 * by the emitted action.
 */
import { expect, it } from 'vitest'
import { createApp, h, nextTick } from 'vue'
import PagedTable from './PagedTable.vue'
import { type PageQuery, usePagedList } from './usePagedList'

/**
 * A timer fires only after the promise callbacks that are already waiting, so the fake responses
 * have arrived by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

it('requests pages and order from the service, and emits the action chosen for a row', async () => {
  const queries: PageQuery[] = []
  const emitted: unknown[] = []
  const page = document.body.appendChild(document.createElement('div'))
  const app = createApp({
    setup() {
      const people = usePagedList(async (query) => {
        queries.push(query)
        // The row names its page, which shows whose response is displayed; 30 entries at 20 a page
        // make two pages.
        return { list: [{ id: query.page, name: `第${query.page}页的人` }], total: 30 }
      })
      const columns = [{ key: 'name', label: '姓名', sortable: true, card: 'title' as const }]
      const actions = () => [{ key: 'edit', label: '编辑' }]
      return () =>
        h(PagedTable<{ id: number; name: string }>, {
          of: people,
          columns,
          actions,
          empty: '暂无员工',
          onAct: (...act: unknown[]) => emitted.push(act),
        })
    },
  })
  app.mount(page)
  const press = async (selector: string) => {
    // Searches the whole document, so a dialog is found even if it is rendered outside `page`.
    document.querySelector<HTMLElement>(selector)!.click()
    await settled()
    await nextTick()
  }
  await settled()
  await press('[aria-label="第 2 页"]')
  expect(page.querySelector('tbody')!.textContent).toContain('第2页的人')
  await press('th')
  await press('th')
  // Each change of the order goes back to page 1, hence the row with id 1 in the action below.
  expect(queries).toEqual([
    { page: 1, pageSize: 20 },
    { page: 2, pageSize: 20 },
    { page: 1, pageSize: 20, sort: 'name', order: 'asc' },
    { page: 1, pageSize: 20, sort: 'name', order: 'desc' },
  ])
  await press('td .opener')
  await press('[role="dialog"] .entry')
  expect(emitted).toEqual([['edit', { id: 1, name: '第1页的人' }]])
  app.unmount()
})
