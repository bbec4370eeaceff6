/*
 * Checks queries and counts on a database in memory. The rows of kind `output` are inserted once
 * while the file loads, and the array of inserted rows serves as the reference: each case filters
 * it in plain JavaScript and expects the same from `find` and `page`. The last test uses another
 * kind, `sale`, so its counts start at zero.
 */
import { afterAll, expect, it } from 'vitest'
import { between, containsText, not, oneOf, since, within } from './conditions'
import { anyKind, type Fields, openDatabase } from './database'

const db = openDatabase(':memory:')
afterAll(() => db.close())

/** Rows of two factories on several days, not in the order of the days. */
const rows = db.atomically(() =>
  Array.from({ length: 600 }, (_, index) => {
    // Index 8 gives 2027-03-11, for example: 8 % 3 = 2 selects March, and 8 % 7 = 1 the day.
    const day = `2027-0${1 + (index % 3)}-1${index % 7}`
    return db.insert(anyKind('output'), {
      factory_id: 1 + (index % 2),
      user_id: index % 11 || null,
      user_name: index % 11 === 4 ? 'Lin 小满' : '陈',
      work_date: day,
      salary_month: day.slice(0, 7),
      status: index % 13 === 0 ? 'rework' : undefined,
      created_at: `${day} 0${index % 9}:00:00`,
    })
  }),
)
const ofFactory = rows.filter(({ factory_id }) => factory_id === 1)

it.each<[string, Fields, (row: Fields) => boolean]>([
  ['all', {}, () => true],
  ['a value', { user_id: 4 }, ({ user_id }) => user_id === 4],
  ['none', { user_id: null }, ({ user_id }) => user_id === null],
  ['a state', { status: 'rework' }, ({ status }) => status === 'rework'],
  ['a month', { salary_month: '2027-02' }, ({ salary_month }) => salary_month === '2027-02'],
  ['days of a month', { work_date: within('2027-03') }, ({ work_date }) => String(work_date) > '2027-03'],
  ['from a day on', { work_date: since('2027-02-13') }, ({ work_date }) => String(work_date) >= '2027-02-13'],
  [
    'a person in some days',
    { user_id: oneOf([3, 5]), work_date: between('2027-01-12', '2027-02-12') },
    ({ user_id, work_date }) =>
      [3, 5].includes(Number(user_id)) &&
      String(work_date) >= '2027-01-12' &&
      String(work_date) <= '2027-02-12',
  ],
  ['anybody but one', { user_id: not(4) }, ({ user_id }) => user_id !== 4],
  ['a word', { user_name: containsText('LIN') }, ({ user_name }) => String(user_name).startsWith('Lin')],
])('finds the same rows by an index as by reading all rows: %s', (_, where, isMeant) => {
  const wanted = ofFactory.filter(isMeant)
  // Without this, a case that matches nothing would pass without testing anything.
  expect(wanted.length).toBeGreaterThan(0)
  const conditions = { factory_id: 1, ...where }
  // `toEqual` ignores undefined fields. The inserted rows may have `status: undefined`, which JSON
  // drops, so the rows that are read lack it.
  expect(db.find(anyKind('output'), conditions)).toEqual(wanted)
  // Times repeat, such as at indexes 0 and 126, so the id decides between equal ones, as in
  // `page`.
  const newest = wanted.toSorted((a, b) => b.created_at.localeCompare(a.created_at) || b.id - a.id)
  const page = db.page(anyKind('output'), conditions, { newest: 'created_at', start: 5, size: 10 })
  expect(page).toEqual({ list: newest.slice(5, 15), total: wanted.length })
})

it('updates the counts when rows are added, deleted, change their status or move to another factory', () => {
  // Without a status, the field is left out, and the rows of all statuses are added up.
  const count = (factory_id: number, status?: string) =>
    db.count(anyKind('sale'), { factory_id, ...(status && { status }) })
  const [one, other] = [1, 2].map((factory_id) =>
    db.insert(anyKind('sale'), { factory_id, status: 'active' }),
  )
  db.change(anyKind('sale'), one!.id, { status: 'reversed' })
  expect([count(1), count(1, 'active'), count(1, 'reversed')]).toEqual([1, 0, 1])
  // The moved row is still active, so factory 1 now has one reversed and one active row.
  db.change(anyKind('sale'), other!.id, { factory_id: 1 })
  expect([count(1), count(2)]).toEqual([2, 0])
  db.remove(anyKind('sale'), one!.id)
  expect([count(1), count(1, 'reversed')]).toEqual([1, 0])
})
