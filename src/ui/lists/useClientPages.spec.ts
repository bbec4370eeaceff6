/*
 * Checks how a list that is loaded as a whole is cut into pages of 15, and how the page follows
 * when the list changes.
 */
import { effectScope, nextTick, reactive } from 'vue'
import { expect, it } from 'vitest'
import { useClientPages } from './useClientPages'

const rowsTo = (last: number) => Array.from({ length: last }, (_, index) => ({ id: index + 1 }))
const ids = (rows?: { id: number }[]) => [rows?.[0]?.id, rows?.at(-1)?.id]

it('shows a whole list page by page, and moves to the last page when the list becomes shorter', async () => {
  const whole = reactive<{ data?: { id: number }[] }>({ data: rowsTo(32) })
  const list = effectScope().run(() => useClientPages(whole))!
  await list.turnTo(3)
  expect([ids(list.data), list.total, list.isComplete]).toEqual([[31, 32], 32, true])
  whole.data = rowsTo(20)
  // 20 rows make two pages, so the wanted page 3 becomes 2, which starts at row 16.
  expect([list.page, ids(list.data)]).toEqual([2, [16, 20]])
  // A new query starts at the first page, and an endless list only grows.
  whole.data = undefined
  // Lets the watcher see the missing data; otherwise both changes would merge and the page would
  // not be reset.
  await nextTick()
  whole.data = rowsTo(100)
  await list.more()
  // One page of 15 grows by two more: 45 of 100 rows.
  expect([list.page, ids(list.data), list.isComplete]).toEqual([1, [1, 45], false])
})
