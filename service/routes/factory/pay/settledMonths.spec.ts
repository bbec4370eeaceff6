import { beforeAll, expect, it } from 'vitest'
import { useTestFactory, dataOf, settleMonth } from '../../../testService'

/**
 * Changes to March that become known after it was settled, and the wages that each month then pays,
 * calculated by hand.
 */

const LATE_FINE = 20
const PEOPLE = {
  // 9300 for 31 days, three of them on leave: 900 overpaid.
  offThree: ['is given leave in April for three days of March', { monthly_salary: 9300 }, 9300, 8400, 9300],
  // On leave for all of March. April earns 3100 × 10 / 30 = 1033.33, and May repays the other 2066.67.
  offLong: ['was off for more than the next month earns', { monthly_salary: 3100 }, 3100, 0, 1033.33],
  // One day of leave in March (300) is entered in April; another one and a day of April (310) in May.
  offTwice: [
    'has two days of March found out one after the other',
    { monthly_salary: 9300 },
    9300,
    9000,
    8690,
  ],
  // Paid to the end of March, but left on the 28th: there are no later wages to deduct from.
  leaver: [
    'leaves after a month that was paid to its end',
    { monthly_salary: 9300 },
    9300,
    undefined,
    undefined,
  ],
  // Until 17:00 on the 30th, because the punch was missing; 8:00 to 17:30 on the 31st; then one more hour for
  // the 30th.
  hourly: ['is paid by the hour and punches out late', { hourly_rate: 30 }, 270, 315, undefined],
  daily: ['comes late on the day of the approval', { daily_salary: 200 }, 200, 180, undefined],
  // One day of March (9300 / 31) is paid with April.
  late: ['begins when the month is settled already', { monthly_salary: 9300 }, undefined, 9600, 9300],
} as const
type Name = keyof typeof PEOPLE
const names = Object.keys(PEOPLE) as Name[]

const { boss, at, hire } = useTestFactory(beforeAll, '2027-03-01 07:00')
const people = {} as Record<Name, Awaited<ReturnType<typeof hire>>>

async function punch(name: Name, way: 'in' | 'out', moment?: string) {
  const headers = moment && { entered_at: String(Date.parse(moment.replace(' ', 'T'))) }
  await dataOf(people[name].request('POST', `/attendance/punch-${way}`, {}, headers || {}))
}
async function takeLeave(name: Name, start_date: string, end_date = start_date) {
  const { id } = await dataOf(
    people[name].request('POST', '/attendance/leave', { type: '事假', start_date, end_date }),
  )
  await dataOf(boss('POST', `/attendance/leave/${id}/approve`, { status: 'approved' }))
}
const statement = async (name: Name, month: string) =>
  (await dataOf(boss('GET', `/factory/salaries?month=${month}&user_id=${people[name].id}`))).list[0]

beforeAll(async () => {
  await dataOf(boss('PUT', '/attendance/settings/enabled', { enabled: true }))
  const hours = { work_start: '8:00', work_end: '17:00', late_threshold: 5, early_threshold: 0 }
  await dataOf(boss('PUT', '/attendance/rules', { ...hours, late_fine: LATE_FINE }))
  for (const name of names.slice(0, -1)) people[name] = await hire(PEOPLE[name][1])
  await punch('daily', 'in')
  at('2027-03-30 08:00')
  await punch('hourly', 'in')
  at('2027-03-31 08:00')
  await punch('hourly', 'in')
  at('2027-03-31 12:00')
  await settleMonth(boss, '2027-03')
  await punch('daily', 'in')
  at('2027-03-31 17:30')
  await punch('hourly', 'out')
  people.late = await hire(PEOPLE.late[1])
  await dataOf(boss('POST', '/exits', { user_id: people.leaver.id, date: '2027-03-28' }))

  at('2027-04-02 09:00')
  await punch('hourly', 'out', '2027-03-30 18:00')
  await takeLeave('offThree', '2027-03-10', '2027-03-12')
  await takeLeave('offLong', '2027-03-01', '2027-03-31')
  await takeLeave('offLong', '2027-04-01', '2027-04-20')
  await takeLeave('offTwice', '2027-03-10')
  at('2027-05-01 09:00')
  await settleMonth(boss, '2027-04')
  await takeLeave('offTwice', '2027-03-11')
  await takeLeave('offTwice', '2027-04-06')
  at('2027-06-01 09:00')
  await settleMonth(boss, '2027-05')
}, 60_000)

it.each(names.map((name) => [PEOPLE[name][0], name] as const))(
  'a worker who %s is paid the right amount once',
  async (_, name) => {
    const months = ['2027-03', '2027-04', '2027-05']
    const paid = await Promise.all(months.map((month) => statement(name, month)))
    expect(paid.map((row) => row?.net_amount)).toEqual(PEOPLE[name].slice(2))
  },
)

it('refuses to unlock a month whose difference a later month has settled', async () => {
  const name = 'offThree'
  at('2027-06-20 09:00')
  await dataOf(boss('POST', '/factory/salaries/generate', { month: '2027-06' }))
  const { id } = await statement(name, '2027-06')
  await dataOf(boss('PUT', `/factory/salaries/${id}/lock`))
  await takeLeave(name, '2027-06-10')
  await dataOf(boss('PUT', `/factory/salaries/${id}/unlock`))
  expect(await statement(name, '2027-06')).toMatchObject({ net_amount: 8990 })

  await dataOf(boss('PUT', `/factory/salaries/${id}/lock`))
  await takeLeave(name, '2027-06-11')
  at('2027-07-01 09:00')
  await settleMonth(boss, '2027-07')
  expect(await statement(name, '2027-07')).toMatchObject({ net_amount: 8990 })
  expect((await boss('PUT', `/factory/salaries/${id}/unlock`)).status).toBe(400)
  expect(await statement(name, '2027-06')).toMatchObject({ net_amount: 8990 })
})
