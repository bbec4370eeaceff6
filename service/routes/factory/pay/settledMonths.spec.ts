import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { demoPassword } from '../../../settings'
import { type AskAs, settleMonth, tryService } from '../../../tryService'

/** What becomes known about March after it was settled, and what the months then pay: each figure worked out by hand. */

const LATE_FINE = 20
const monthly = (monthly_salary: number) => ({ salary_type: 'monthly', monthly_salary })

const PEOPLE = {
  // 9300 for 31 days, three of them off: 900 too much.
  offThree: ['is given leave in April for three days of March', monthly(9300), 9300, 8400, 9300],
  // March was a month of leave; April earns 3100 × 10 / 30 = 1033.33, May pays the other 2066.67 back.
  offLong: ['was off for more than the next month earns', monthly(3100), 3100, 0, 1033.33],
  // A day of March (300) found in April; another one and a day of April (310) found in May.
  offTwice: ['has two days of March found out one after the other', monthly(9300), 9300, 9000, 8690],
  // Paid to the end of March, gone on the 28th: there are no later wages to take it from.
  leaver: ['leaves after a month that was paid to its end', monthly(9300), 9300, undefined, undefined],
  // On the 30th 8:00 to 17:00 for want of a punch; then 8:00 to 17:30 on the 31st, and an hour more for the 30th.
  hourly: [
    'is paid by the hour and punches out late',
    { salary_type: 'hourly', hourly_rate: 30 },
    270,
    315,
    undefined,
  ],
  daily: [
    'comes late on the day of the approval',
    { salary_type: 'daily', daily_salary: 200 },
    200,
    180,
    undefined,
  ],
  // One day of March, 9300 / 31, comes with April.
  late: ['begins when the month is settled already', monthly(9300), undefined, 9600, 9300],
} as const
type Name = keyof typeof PEOPLE
const names = Object.keys(PEOPLE) as Name[]

let service: ReturnType<typeof tryService>
let boss: AskAs
const ids = new Map<Name, number>()
const phoneOf = (name: Name) => `1391111000${names.indexOf(name)}`

async function at(moment: string) {
  vi.useFakeTimers({ now: new Date(moment.replace(' ', 'T')), toFake: ['Date'] })
  boss = await service.as('13800000002')
}
async function ok(answer: ReturnType<AskAs>) {
  const { message, data } = await answer
  expect(message).toBe('ok')
  return data
}
const as = (name: Name) => service.as(phoneOf(name), `${demoPassword()}own`)
async function hire(name: Name) {
  const form = { name: `工人${names.indexOf(name)}`, phone: phoneOf(name), password: demoPassword() }
  const { id } = await ok(boss('POST', '/factory/staff', form))
  ids.set(name, id)
  await ok(boss('PUT', `/factory/wages/${id}`, PEOPLE[name][1]))
  await service.as(form.phone)
}
async function punch(name: Name, way: 'in' | 'out', moment?: string) {
  const headers = moment && { entered_at: String(Date.parse(moment.replace(' ', 'T'))) }
  await ok((await as(name))('POST', `/attendance/punch-${way}`, {}, headers || {}))
}
async function takeLeave(name: Name, start_date: string, end_date = start_date) {
  const { id } = await ok(
    (await as(name))('POST', '/attendance/leave', { type: '事假', start_date, end_date }),
  )
  await ok(boss('POST', `/attendance/leave/${id}/approve`, { status: 'approved' }))
}
const statement = async (name: Name, month: string) =>
  (await ok(boss('GET', `/factory/salaries?month=${month}&user_id=${ids.get(name)}`))).list[0]

beforeAll(async () => {
  vi.useFakeTimers({ now: new Date('2027-03-01T07:00'), toFake: ['Date'] })
  service = tryService()
  await at('2027-03-01 07:00')
  const hours = { work_start: '8:00', work_end: '17:00', late_threshold: 5, early_threshold: 0 }
  await ok(boss('PUT', '/attendance/rules', { ...hours, late_fine: LATE_FINE }))
  for (const name of names.slice(0, -1)) await hire(name)
  await punch('daily', 'in')
  await at('2027-03-30 08:00')
  await punch('hourly', 'in')
  await at('2027-03-31 08:00')
  await punch('hourly', 'in')
  await at('2027-03-31 12:00')
  await settleMonth(boss, '2027-03')
  await punch('daily', 'in')
  await at('2027-03-31 17:30')
  await punch('hourly', 'out')
  await hire('late')
  await ok(boss('POST', '/exits', { user_id: ids.get('leaver'), date: '2027-03-28' }))

  await at('2027-04-02 09:00')
  await punch('hourly', 'out', '2027-03-30 18:00')
  await takeLeave('offThree', '2027-03-10', '2027-03-12')
  await takeLeave('offLong', '2027-03-01', '2027-03-31')
  await takeLeave('offLong', '2027-04-01', '2027-04-20')
  await takeLeave('offTwice', '2027-03-10')
  await at('2027-05-01 09:00')
  await settleMonth(boss, '2027-04')
  await takeLeave('offTwice', '2027-03-11')
  await takeLeave('offTwice', '2027-04-06')
  await at('2027-06-01 09:00')
  await settleMonth(boss, '2027-05')
}, 60_000)
afterAll(() => {
  service.close()
  vi.useRealTimers()
})

it.each(names.map((name) => [PEOPLE[name][0], name] as const))(
  'whoever %s gets what he is due, once',
  async (_, name) => {
    const months = ['2027-03', '2027-04', '2027-05']
    const paid = await Promise.all(months.map((month) => statement(name, month)))
    expect(paid.map((row) => row?.net_amount)).toEqual(PEOPLE[name].slice(2))
  },
)

it('a month whose difference was settled with a later one is not opened again', async () => {
  const name = 'offThree'
  await at('2027-06-20 09:00')
  await ok(boss('POST', '/factory/salaries/generate', { month: '2027-06' }))
  const { id } = await statement(name, '2027-06')
  await ok(boss('PUT', `/factory/salaries/${id}/lock`))
  await takeLeave(name, '2027-06-10')
  await ok(boss('PUT', `/factory/salaries/${id}/unlock`))
  expect(await statement(name, '2027-06')).toMatchObject({ net_amount: 8990 })

  await ok(boss('PUT', `/factory/salaries/${id}/lock`))
  await takeLeave(name, '2027-06-11')
  await at('2027-07-01 09:00')
  await settleMonth(boss, '2027-07')
  expect(await statement(name, '2027-07')).toMatchObject({ net_amount: 8990 })
  expect((await boss('PUT', `/factory/salaries/${id}/unlock`)).status).toBe(400)
  expect(await statement(name, '2027-06')).toMatchObject({ net_amount: 8990 })
})
