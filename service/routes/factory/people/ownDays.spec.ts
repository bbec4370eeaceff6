/*
 * Plays the first days of March 2027 on a test clock: people are hired, some punch in each
 * morning, and the tests then read the resulting absences and pay as the boss. The tests share the
 * service's data and its clock, so they depend on their order. The exit entered in the second test
 * stays, and the last test turns the clock back from April to the evening of 31 March before it
 * approves the month.
 */
import { beforeAll, expect, it } from 'vitest'
import type { Fields } from '../../../database'
import { useTestFactory, dataOf } from '../../../testService'

/**
 * Six people of a new factory in March 2027, whose 1st is a Monday. An absence costs 50, full attendance pays
 * 300.
 */
const { boss, at, hire } = useTestFactory(beforeAll, '2027-02-20 07:00')
type Name = 'first' | 'second' | 'third' | 'away' | 'leaver' | 'late'
const people = {} as Record<Name, Awaited<ReturnType<typeof hire>>>
const punchIn = async (...names: Name[]) => {
  for (const name of names) await dataOf(people[name].request('POST', '/attendance/punch-in'))
}
/**
 * The day is cut from the date, so `2027-03-09` becomes 9. Sorting compares numbers, as the
 * default order would put 10 before 9.
 */
const absences = async (name: Name) => {
  const { list } = await dataOf(boss('GET', '/attendance/all-records?month=2027-03&pageSize=1000'))
  return list
    .filter((row: Fields) => row.user_id === people[name].id && row.status === 'absent')
    .map(({ punch_date }: Fields) => Number(String(punch_date).slice(8)))
    .sort((one: number, other: number) => one - other)
}
const pay = async (name: Name, month = '2027-03') =>
  (await dataOf(boss('GET', `/factory/salaries/preview?user_id=${people[name].id}&month=${month}`)))
    .total_amount

beforeAll(async () => {
  await dataOf(boss('PUT', '/attendance/settings/enabled', { enabled: true }))
  await dataOf(boss('PUT', '/attendance/rules', { absent_fine: 50 }))
  const updates = { full_attendance_enabled: '1', full_attendance_days: '26', full_attendance_bonus: '300' }
  await dataOf(boss('PUT', '/factory/config', { updates }))
  people.first = await hire({ monthly_salary: 5200 })
  people.second = await hire()
  people.third = await hire()
  people.away = await hire({ monthly_salary: 5200 })
  people.leaver = await hire()
  // Ends at 8:00 on the 13th, a day that the expected absences don't include yet. The leaver's
  // last punch is on the 8th.
  for (let day = 1; day <= 13; day++) {
    at(`2027-03-${String(day).padStart(2, '0')} 08:00`)
    // On Sunday the 7th, only half of them work.
    if (day === 7) await punchIn('first', 'second', 'third')
    else await punchIn('first', 'second', 'third', ...(day < 9 ? (['leaver'] as const) : []))
    // Hired in the evening, after that day's punches, so his first full day is the 11th.
    if (day === 10) {
      at('2027-03-10 18:30')
      people.late = await hire()
    }
  }
}, 60_000)

it('counts absences on working days, from the first full day', async () => {
  expect(await absences('away')).toEqual([1, 2, 3, 4, 5, 6, 8, 9, 10, 11, 12])
  expect(await absences('late')).toEqual([11, 12])
})

it('removes absences after the last day when an exit is entered late', async () => {
  expect(await absences('leaver')).toEqual([9, 10, 11, 12])
  // The last day itself still counts: the absence on the 9th stays, those from the 10th to the
  // 12th go.
  await dataOf(boss('POST', '/exits', { user_id: people.leaver.id, date: '2027-03-09' }))
  expect(await absences('leaver')).toEqual([9])
})

it('pays the full-attendance bonus after the month has ended, but not after absences', async () => {
  expect([await pay('first'), await pay('away')]).toEqual([5200, 5200])
  at('2027-04-01 07:00')
  expect([await pay('first'), await pay('away')]).toEqual([5500, 5200])
})

it('pays the full-attendance bonus with the next month if the month was approved before its end', async () => {
  at('2027-03-31 18:00')
  await dataOf(boss('POST', '/factory/salaries/generate', { month: '2027-03' }))
  const { list } = await dataOf(boss('GET', '/factory/salaries?month=2027-03'))
  await dataOf(boss('POST', '/salary/report/approve', { ids: list.map(({ id }: Fields) => id) }))
  at('2027-04-10 09:00')
  expect([await pay('first'), await pay('away')]).toEqual([5200, 5200])
  // April's 5500 is 5200 plus the 300 that March's approved pay lacks.
  expect([await pay('first', '2027-04'), await pay('away', '2027-04')]).toEqual([5500, 5200])
})
