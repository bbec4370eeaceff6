/*
 * Mounts the table with two rows and checks its text and the events it emits, and checks the page
 * numbers of `pageWindow` separately. `show` builds a fresh table for each test; clicks go through
 * `press`, and all events land in one list, whatever their kind. Props are changed through
 * `state`, and a test has to wait for the next tick before it looks at the result.
 */
import { expect, it } from 'vitest'
import { createApp, h, nextTick, shallowReactive } from 'vue'
import DataTable from './DataTable.vue'
import { pageWindow } from './table'

interface Person {
  id: number
  name: string
  age?: number | null
}

/**
 * One age is 0 and the other null, so that a check for falsy values instead of missing ones would
 * show up.
 */
const people: Person[] = [
  { id: 7, name: '周建国', age: 0 },
  { id: 8, name: '李秀英', age: null },
]

/** Shows the table in a wide window, and records the events that it emits. */
async function show(props: Record<string, unknown>) {
  const emitted: unknown[] = []
  const record = (event: unknown) => emitted.push(event)
  // Only the props themselves are reactive: a test has to replace `data` as a whole, because
  // changing the array in place would not render again.
  const state = shallowReactive<Record<string, unknown>>({ data: people, ...props })
  const columns = [
    { key: 'name', label: '姓名', sortable: true },
    { key: 'age', label: '工龄', sortable: true },
    { key: 'act', label: '操作' },
  ]
  const events = { onSortChange: record, onSelectionChange: record, onPageChange: record }
  const page = document.body.appendChild(document.createElement('div'))
  createApp({
    render: () => h(DataTable<Person>, { columns, ...state, ...events }, { act: () => h('button', '编辑') }),
  }).mount(page)
  // Returns the latest event so far, even if this click emitted nothing. To prove that a click
  // emits nothing, compare the whole `emitted` list instead.
  const press = async (selector: string, nth = 0) => {
    page.querySelectorAll<HTMLElement>(selector)[nth]!.click()
    await nextTick()
    return emitted.at(-1)
  }
  await nextTick()
  return { page, state, emitted, press }
}

// Up to 7 pages are listed in full. Beyond that, the first, the last and the neighbours of the
// current page remain: page 5 of 10 gives 1, a gap, 4 to 6, a gap, 10. On page 3 the neighbours
// start at 2, so no gap is needed before them.
it.each([
  [1, 7, '1234567'],
  [1, 10, '12…10'],
  [3, 10, '1234…10'],
  [5, 10, '1…456…10'],
  [8, 10, '1…78910'],
  [10, 10, '1…910'],
  [4, 8, '1…345…8'],
])('on page %i of %i, offers the numbers %s', (page, pages, shown) => {
  expect(
    pageWindow(page, pages)
      .map((number) => number ?? '…')
      .join(''),
  ).toBe(shown)
})

it('shows a dash only for a missing value', async () => {
  const { page } = await show({})
  expect([...page.querySelectorAll('tbody tr')].map((row) => row.textContent)).toEqual([
    '周建国0编辑',
    '李秀英-编辑',
  ])
})

it('sorts a column up, down and up again, and another column up first', async () => {
  const { press } = await show({})
  const sorts = [await press('th', 0), await press('th', 0), await press('th', 0), await press('th', 1)]
  expect(sorts).toEqual([
    { key: 'name', order: 'asc' },
    { key: 'name', order: 'desc' },
    { key: 'name', order: 'asc' },
    { key: 'age', order: 'asc' },
  ])
})

it('selects a row by a click on its text but not on its buttons, and deselects rows that leave the list', async () => {
  const { press, state, emitted } = await show({ selectable: true })
  await press('tbody button')
  expect(emitted).toEqual([])
  expect(await press('tbody td:nth-child(2)', 1)).toEqual([people[1]])
  expect(await press('thead input')).toEqual(people)

  // Both rows were selected by the header's checkbox. Removing one emits the smaller selection
  // without a click, and as the remaining row is then the whole list, the next click on the
  // checkbox deselects it.
  state.data = [people[1]]
  await nextTick()
  expect(emitted.at(-1)).toEqual([people[1]])
  expect(await press('thead input')).toEqual([])
})

it('shows page numbers once there is more than one page, and emits only other existing pages', async () => {
  // 15 rows still fit on one page of the default size; the 16th needs a second page.
  const { page, state, press, emitted } = await show({ total: 15 })
  expect(page.querySelector('nav')).toBeNull()
  state.total = 16
  await nextTick()
  const names = () =>
    [...page.querySelectorAll<HTMLButtonElement>('nav button:not([disabled])')].map((each) =>
      each.getAttribute('aria-label'),
    )
  // Only enabled buttons are listed, so on page 1 nothing that leads back appears.
  expect(names()).toEqual(['第 1 页，当前页', '第 2 页', '下一页', '最后一页'])
  await press('nav [aria-current]')
  expect(emitted).toEqual([])
  expect(await press('nav [aria-label="最后一页"]')).toBe(2)
  // With `uncounted`, the total doesn't limit the pages: the next page after 3 is offered although
  // `total` is 0.
  Object.assign(state, { total: 0, uncounted: true, page: 3 })
  await nextTick()
  expect(await press('nav [aria-label="下一页"]')).toBe(4)
})
