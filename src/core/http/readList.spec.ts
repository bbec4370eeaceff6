/*
 * Checks how rows, totals and renamed fields are read from differently shaped responses, and when
 * loading page by page stops.
 */
import { expect, it } from 'vitest'
import { countRows, readAllPages, readPage, withNames } from './readList'

it('loads each row once, whatever page size the service uses', async () => {
  const rows = Array.from({ length: 45 }, (_, index) => ({ id: index }))
  // A new row moves the last row of this page onto the next.
  const pages = [rows.slice(0, 20), rows.slice(19, 39), rows.slice(39)]
  // Ignores the requested size of 100. The row count grows from 20 to 39 to 45, as row 19 comes
  // twice, and loading stops on reaching the total.
  const read = async ({ page }: { page: number }) => ({ list: pages[page - 1] ?? [], total: 45 })
  expect(await readAllPages(read)).toEqual(rows)
  expect(await readAllPages(async () => rows)).toEqual(rows)
  // The service returns no total.
  expect(await readAllPages(async ({ page }) => rows.slice(page * 20 - 20, page * 20), 20)).toEqual(rows)
  // The same 20 rows come for every page, so the second adds none and ends the loop before the
  // total of 45.
  expect(await readAllPages(async () => ({ list: rows.slice(0, 20), total: 45 }))).toEqual(rows.slice(0, 20))
})

it.each([
  [
    { list: [1], total: '9', source: 'local' },
    { list: [1], total: 9, source: 'local' },
  ],
  [[1, 2], { list: [1, 2], total: 2 }],
  [{ materials: [1] }, { materials: [1], list: [1], total: 1 }],
  [null, { list: [], total: 0 }],
])('reads a page from %j', (response, page) => {
  expect(readPage(response)).toEqual(page)
})

it('counts the rows if the service returns no total', async () => {
  const rows = Array.from({ length: 130 }, (_, id) => ({ id }))
  const read = async ({ page, pageSize }: { page: number; pageSize: number }) =>
    rows.slice((page - 1) * pageSize, page * pageSize)
  // The first request, for one row, gives no total. Pages of 100 and 30 rows follow, and the short
  // one is the last.
  expect(await countRows(read)).toBe(130)
  expect(await countRows(async () => ({ list: [{ id: 1 }], total: '9' }))).toBe(9)
})

it('fills a field from the first name that has a value', () => {
  const names = { id: ['_id', 'id'], status: ['status', 'employment_status'] }
  expect(
    withNames({ list: [{ id: 1, _id: 5, status: null, employment_status: 'active' }] }, names).list,
  ).toEqual([{ id: 5, _id: 5, status: 'active', employment_status: 'active' }])
  // Without a list, the object itself is the record. `id` is found under its own name, and
  // `status` has no value, so neither is written.
  expect(withNames({ id: 1 }, names)).toEqual({ id: 1 })
})
