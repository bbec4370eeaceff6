import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { Fields } from '../../../database'
import { demoPassword } from '../../../settings'
import { type AskAs, tryService } from '../../../tryService'

/** Six people of a new factory in March 2027: the 1st is a Monday. To stay away costs 50, to come every day pays 300. */
const NAMES = ['first', 'second', 'third', 'away', 'leaver', 'late'] as const
type Name = (typeof NAMES)[number]
const BOSS = '13911112222'
const phoneOf = (name: Name) => `1391111000${NAMES.indexOf(name)}`

let service: ReturnType<typeof tryService>
let boss: AskAs
const ids = {} as Record<Name, number>

async function at(moment: string) {
  vi.useFakeTimers({ now: new Date(moment.replace(' ', 'T')), toFake: ['Date'] })
  boss = await service.as(BOSS, demoPassword())
}
async function ok(answer: ReturnType<AskAs>) {
  const { message, data } = await answer
  expect(message).toBe('ok')
  return data
}
async function hire(name: Name, monthly_salary?: number) {
  const form = { name, phone: phoneOf(name), password: demoPassword() }
  ids[name] = (await ok(boss('POST', '/factory/staff', form))).id
  if (monthly_salary) await ok(boss('PUT', `/factory/staff/${ids[name]}`, { monthly_salary }))
  await service.as(form.phone)
}
const comes = async (...names: Name[]) => {
  for (const name of names)
    await ok((await service.as(phoneOf(name), `${demoPassword()}own`))('POST', '/attendance/punch-in'))
}
const absences = async (name: Name) => {
  const { list } = await ok(boss('GET', '/attendance/all-records?month=2027-03&pageSize=1000'))
  return list
    .filter((row: Fields) => row.user_id === ids[name] && row.status === 'absent')
    .map(({ punch_date }: Fields) => Number(String(punch_date).slice(8)))
    .sort((one: number, other: number) => one - other)
}
const pay = async (name: Name, month = '2027-03') =>
  (await ok(boss('GET', `/factory/salaries/preview?user_id=${ids[name]}&month=${month}`))).total_amount

beforeAll(async () => {
  vi.useFakeTimers({ now: new Date('2027-02-20T07:00'), toFake: ['Date'] })
  service = tryService()
  const sms_code = await service.smsCode(BOSS, 'register')
  const form = { username: '新老板', phone: BOSS, password: demoPassword(), sms_code }
  await service.request('POST', '/independent/register', form)
  await at('2027-02-20 07:00')
  await ok(boss('POST', '/factory/create', { factory_name: '新厂' }))
  await ok(boss('PUT', '/attendance/settings/enabled', { enabled: true }))
  await ok(boss('PUT', '/attendance/rules', { absent_fine: 50 }))
  const updates = { full_attendance_enabled: '1', full_attendance_days: '26', full_attendance_bonus: '300' }
  await ok(boss('PUT', '/factory/config', { updates }))
  await hire('first', 5200)
  await hire('second')
  await hire('third')
  await hire('away', 5200)
  await hire('leaver')
  for (let day = 1; day <= 13; day++) {
    await at(`2027-03-${String(day).padStart(2, '0')} 08:00`)
    // On Sunday, the 7th, half of them help out.
    if (day === 7) await comes('first', 'second', 'third')
    else await comes('first', 'second', 'third', ...(day < 9 ? (['leaver'] as const) : []))
    if (day === 10) {
      await at('2027-03-10 18:30')
      await hire('late')
    }
  }
}, 60_000)
afterAll(() => {
  service.close()
  vi.useRealTimers()
})

it('absence counts on working days, from the first whole day', async () => {
  expect(await absences('away')).toEqual([1, 2, 3, 4, 5, 6, 8, 9, 10, 11, 12])
  expect(await absences('late')).toEqual([11, 12])
})

it('whoever left some days ago was not absent since', async () => {
  expect(await absences('leaver')).toEqual([9, 10, 11, 12])
  await ok(boss('POST', '/exits', { user_id: ids.leaver, date: '2027-03-09' }))
  expect(await absences('leaver')).toEqual([9])
})

it('coming every day is paid for once the month is over, and to nobody who stayed away', async () => {
  expect([await pay('first'), await pay('away')]).toEqual([5200, 5200])
  await at('2027-04-01 07:00')
  expect([await pay('first'), await pay('away')]).toEqual([5500, 5200])
})

it('a month that was approved before its end pays for having come every day with the next', async () => {
  await at('2027-03-31 18:00')
  await ok(boss('POST', '/factory/salaries/generate', { month: '2027-03' }))
  const { list } = await ok(boss('GET', '/factory/salaries?month=2027-03'))
  await ok(boss('POST', '/salary/report/approve', { ids: list.map(({ id }: Fields) => id) }))
  await at('2027-04-10 09:00')
  expect([await pay('first'), await pay('away')]).toEqual([5200, 5200])
  expect([await pay('first', '2027-04'), await pay('away', '2027-04')]).toEqual([5500, 5200])
})
