/*
 * Runs `usePagedList` against a small service in memory whose rows change between requests. The
 * tests cover endless loading with `more`, single pages with `turnTo`, and reloading, with and
 * without a total. Each waits for the first page, which is requested on creation, before it goes
 * on, except where late responses are the subject.
 */
import { expect, it } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { usePagedList } from './usePagedList'

const settled = () => new Promise((resolve) => setTimeout(resolve))

/** A service with numbered rows, newest first, two on a page. */
function listOf(count: number, isCounted = true) {
  const rows = Array.from({ length: count }, (_, place) => ({ id: count - place }))
  const requestedPages: number[] = []
  const service = { rows, requestedPages, fails: false }
  const list = effectScope().run(() =>
    usePagedList(
      async ({ page, pageSize }) => {
        requestedPages.push(page)
        if (service.fails) throw new Error('网络错误')
        const list = rows.slice((page - 1) * pageSize, page * pageSize)
        // Spreading `false` adds nothing, so an uncounted service sends no `total` at all.
        return { list, ...(isCounted && { total: rows.length }) }
      },
      { pageSize: 2 },
    ),
  )!
  const ids = () => list.data?.map(({ id }) => id)
  return { service, list, ids }
}

it('shows every row once if rows are removed or added between two pages', async () => {
  const { service, list, ids } = listOf(6)
  await settled()
  expect(ids()).toEqual([6, 5])
  service.rows.splice(0, 1)
  list.replace(6)
  // One row is left, so floor(1 / 2) + 1 requests page 1 again; row 5 is already known and only
  // row 4 is added.
  await list.more()
  expect(ids()).toEqual([5, 4])
  service.rows.unshift({ id: 9 }, { id: 8 })
  // Page 2 now holds the known rows 5 and 4, so the same call goes on to page 3 for 3 and 2.
  await list.more()
  expect(ids()).toEqual([5, 4, 3, 2])
  await list.more()
  expect([ids(), list.isComplete]).toEqual([[5, 4, 3, 2, 1], true])
  // The list is complete, so nothing is requested and page 4 remains the last one asked for.
  await list.more()
  expect(service.requestedPages.at(-1)).toBe(4)
})

it('keeps its rows when a page fails, and continues from there', async () => {
  const { service, list, ids } = listOf(3)
  await settled()
  service.fails = true
  await list.more()
  expect([ids(), String(list.error)]).toEqual([[3, 2], 'Error: 网络错误'])
  service.fails = false
  await list.more()
  expect([ids(), list.error, list.isComplete]).toEqual([[3, 2, 1], undefined, true])
})

it('stays on the current page when reloaded, and moves back if that page has become empty', async () => {
  const { service, list, ids } = listOf(5)
  await settled()
  await list.turnTo(3)
  expect([ids(), list.page, list.total]).toEqual([[1], 3, 5])
  await list.reload()
  expect(ids()).toEqual([1])
  service.rows.splice(0, 3)
  // Page 3 is empty and the total is 2, so ceil(2 / 2) leads back to page 1.
  await list.reload()
  expect([ids(), list.page]).toEqual([[2, 1], 1])
  service.rows.length = 0
  await list.turnTo(2)
  expect([ids(), list.page]).toEqual([[], 1])
})

it('without a total, loads more until a page is short or empty', async () => {
  const { service, list, ids } = listOf(6, false)
  await settled()
  expect([ids(), list.isComplete, list.total]).toEqual([[6, 5], false, undefined])
  // The new row at the top pushes known rows onto the next pages.
  service.rows.unshift({ id: 7 })
  // The calls end with 3, 5 and 6 rows: the first finds only row 4 new on page 2, and the last
  // reaches the short page 4. Row 7 is never read, so the total is the 6 rows loaded.
  for (let pages = 1; pages <= 3; pages++) await list.more()
  expect([ids(), list.isComplete, list.total]).toEqual([[6, 5, 4, 3, 2, 1], true, 6])

  const full = listOf(4, false)
  await settled()
  await full.list.more()
  full.service.rows.unshift({ id: 6 }, { id: 5 })
  // Page 3 repeats rows 2 and 1, and the empty page 4 then ends the list.
  await full.list.more()
  expect([full.ids(), full.list.isComplete]).toEqual([[4, 3, 2, 1], true])
})

it.each([undefined, 5000])(
  'ends if the service ignores the page number, with a total of %s',
  async (total) => {
    let requests = 0
    const list = effectScope().run(() =>
      usePagedList(async () => (requests++, { list: [{ id: 2 }, { id: 1 }], total }), { pageSize: 2 }),
    )!
    await settled()
    await list.more()
    expect([list.data?.length, list.isComplete]).toEqual([2, true])
    // Three requests are expected: the first page, page 2 without new rows, and page 3, whose
    // first id equals that of page 2 and so ends the list even if the total promises more.
    expect(requests).toBeLessThan(4)
  },
)

it('without a total, offers another page of a table after a full one, but not after an empty one', async () => {
  const { list, ids } = listOf(4, false)
  await settled()
  await list.turnTo(2)
  expect([ids(), list.total]).toEqual([[2, 1], undefined])
  // Page 3 is empty, so page 2 is loaded instead, and the total becomes known as 2 * 2.
  await list.turnTo(3)
  expect([ids(), list.page, list.total]).toEqual([[2, 1], 2, 4])
})

it('reloads as many rows of an endless list as were loaded before', async () => {
  const { service, list, ids } = listOf(6)
  await settled()
  await list.more()
  service.rows.splice(1, 1)
  // Four rows were loaded, so pages 1 and 2 are read anew: 6 and 4, then 3 and 2.
  await list.reload()
  expect(ids()).toEqual([6, 4, 3, 2])
})

it('never shows the rows of one query under another', async () => {
  const tab = ref('pending')
  const answers: Record<string, (rows: object[]) => void> = {}
  const list = effectScope().run(() =>
    usePagedList(tab, (tab) => new Promise<object[]>((resolve) => (answers[tab] = resolve))),
  )!
  tab.value = 'done'
  await nextTick()
  answers.done!([{ id: 2 }])
  answers.pending!([{ id: 1 }])
  await settled()
  expect(list.data).toEqual([{ id: 2 }])
  tab.value = 'pending'
  await nextTick()
  // The rows are cleared as soon as the query changes, before the new response.
  expect(list.data).toBeUndefined()
})
