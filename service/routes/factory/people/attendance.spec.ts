/*
 * Checks how punches are assigned to shifts and what lateness, absence, leave and overtime lead
 * to. A table of moments tests the calculations directly; the other tests go through the
 * endpoints, with a new service for each. Two means control time there: the entered_at header says
 * when a request was made, and a faked Date moves the clock of the service. Since the service runs
 * in the same process, both have to fit together.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { addDays, today } from '../../../clock'
import type { Fields } from '../../../database'
import { type TestRequest, serveTests } from '../../../testService'
import { earlyBy, lateBy, shiftOf } from './attendance'

/**
 * Every weekday is a working day here, so the tests give the same result on whatever day they run.
 */
const RULES = {
  work_start: '8:00',
  work_end: '17:00',
  work_days: '1234567',
  late_threshold: 5,
  early_threshold: 0,
  late_fine: 20,
  early_fine: 7.5,
  absent_fine: 50,
}
/** The last Sunday, on which nobody has punched yet. */
const quietDay = () => {
  let day = addDays(today(), -1)
  // getDay() is 0 on a Sunday, which ends the loop. Noon is parsed as local time, so the weekday
  // can't slip to a neighboring day as it could with a bare date, which is read as UTC.
  while (new Date(`${day}T12:00`).getDay()) day = addDays(day, -1)
  return day
}
const at = (day: string, time: string) => ({ entered_at: String(Date.parse(`${day}T${time}`)) })
/**
 * The functions tested directly get complete times with seconds, the form in which the service
 * stores the shorter ones above.
 */
const rules = { ...RULES, work_start: '08:00:00', work_end: '17:00:00' }
const night = { ...rules, work_start: '20:00:00', work_end: '06:00:00' }
// Minutes count from the start of the shift, without seconds. 08:05:59 is 5 minutes in, within the
// threshold; 08:06 is 6 minutes late, not 1, because the threshold isn't deducted. For the night
// shift, 00:30 belongs to the day before: 270 minutes after 20:00 and 330 before 06:00. A punch at
// 19:50 comes 10 minutes before the start, so it is 600 + 10 = 610 early.
it.each([
  [rules, '2027-03-05 08:05:59', '2027-03-05', 0, 535],
  [rules, '2027-03-05 08:06:00', '2027-03-05', 6, 534],
  [rules, '2027-03-05 17:00:00', '2027-03-05', 540, 0],
  [night, '2027-03-05 19:50:00', '2027-03-05', 0, 610],
  [night, '2027-03-06 00:30:00', '2027-03-05', 270, 330],
  [night, '2027-03-06 06:01:00', '2027-03-05', 601, 0],
])('%o: a punch at %s belongs to %s, %d minutes late or %d early', (rules, moment, day, late, early) => {
  const shift = shiftOf(rules, moment)
  expect([shift.day, lateBy(rules, shift.minutes), earlyBy(rules, shift.minutes)]).toEqual([day, late, early])
})

describe('attendance', () => {
  const { as, hire } = serveTests(beforeEach)
  const [boss, worker] = [as('13800000002'), as('13800000003')]
  let me: number

  beforeEach(async () => {
    me = (await worker('GET', '/factory/records')).data.list[0].user_id
  })

  /** Hires a worker whose first full day is today. */
  async function hireYesterday() {
    // Fakes nothing but Date, so timers and promises that the request may wait for still run.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 86_400_000 })
    const hired = await hire(boss)
    vi.useRealTimers()
    return hired
  }
  // The endpoint takes a month, so the pattern cuts the day off: month=2027-03-05& becomes
  // month=2027-03&. Gives undefined if the person has no row for that day.
  const dayOf = async (day: string, userId = me) =>
    (
      await boss('GET', `/attendance/all-records?month=${day}&pageSize=2000`.replace(/-\d\d&/, '&'))
    ).data.list.find((row: Fields) => row.punch_date === day && row.user_id === userId)

  it('dates a punch by when it was made, applies the rules of that time, and keeps the first one of a day', async () => {
    const day = quietDay()
    await boss('PUT', '/attendance/rules', RULES)
    await worker('POST', '/attendance/punch-in', {}, at(day, '09:30'))
    // Sent second but made earlier than 09:30, so it replaces that punch and the lateness goes
    // away. The one at 12:00 is later and must change nothing.
    const early = await worker('POST', '/attendance/punch-in', {}, at(day, '07:58'))
    await worker('POST', '/attendance/punch-in', {}, at(day, '12:00'))
    expect(early.message).toBe('ok')
    expect(await dayOf(day)).toMatchObject({ punch_in: '07:58:00', status: 'normal', fine_amount: 0 })
    // 10 minutes before 17:00; with an early_threshold of 0 that already counts as leaving early.
    await worker('POST', '/attendance/punch-out', {}, at(day, '16:50'))
    expect(await dayOf(day)).toMatchObject({ status: 'early', early_minutes: 10, punch_out: '16:50:00' })
  })

  it('refuses a punch that arrives too late instead of dating it today', async () => {
    for (const way of ['in', 'out']) {
      const late = await worker('POST', `/attendance/punch-${way}`, {}, at(addDays(today(), -32), '08:00'))
      expect(late).toMatchObject({ status: 400, message: expect.stringContaining('请联系老板') })
    }
  })

  it('ends the right night shift when a punch-out arrives after the next punch-in', async () => {
    await boss('PUT', '/attendance/rules', { ...RULES, work_start: '20:00', work_end: '06:00' })
    const evening = addDays(today(), 1)
    const next = addDays(evening, 1)
    vi.useFakeTimers({ toFake: ['Date'] })
    // Moves the clock to the given moment before sending. The headers can still claim an earlier
    // moment, as for a punch that was held back.
    const punch = (who: TestRequest, way: 'in' | 'out', day: string, time: string, headers = {}) => {
      vi.setSystemTime(new Date(`${day}T${time}`))
      return who('POST', `/attendance/punch-${way}`, {}, headers)
    }
    await punch(boss, 'in', evening, '19:50')
    // After midnight, but still part of the shift that began the evening before, so the punch-out
    // at 06:03 completes that day's row.
    await punch(worker, 'in', next, '00:20')
    await punch(worker, 'out', next, '06:03')
    await punch(boss, 'in', next, '19:55')
    // Arrives when the next shift is already open but was made at 06:02. It has to close the
    // evening's shift and leave the new one without a punch-out.
    await punch(boss, 'out', next, '19:56', at(next, '06:02'))
    const { id } = (await boss('GET', '/factory/staff?pageSize=100')).data.list.find(
      ({ factory_role }: Fields) => factory_role === 'boss',
    )
    expect(await dayOf(evening, id)).toMatchObject({ punch_in: '19:50:00', punch_out: '06:02:00' })
    expect(await dayOf(next, id)).toMatchObject({ punch_in: '19:55:00', punch_out: null })
    expect(await dayOf(evening)).toMatchObject({ punch_out: '06:03:00', early_minutes: 0 })
  })

  it('stores complete times and refuses invalid ones', async () => {
    const { data } = await boss('PUT', '/attendance/rules', {
      ...RULES,
      work_start: '8:30:00',
      late_threshold: 0,
    })
    // The hour is padded to two digits, and a threshold of 0 is kept instead of being taken for a
    // missing value.
    expect([data.work_start, data.late_threshold]).toEqual(['08:30:00', 0])
    for (const work_start of ['8:30::00', '25:00', '']) {
      const { message } = await boss('PUT', '/attendance/rules', { ...RULES, work_start })
      expect(message).toBe('请填写正确的时间，如 08:00')
    }
    expect((await worker('PUT', '/attendance/rules', RULES)).status).toBe(403)
  })

  it('refuses punches while attendance is switched off, except earlier ones', async () => {
    const before = Date.now()
    // Makes sure that the switch happens at a later millisecond than `before`; with equal times
    // the order would be undecided.
    await new Promise((resolve) => setTimeout(resolve, 5))
    await boss('PUT', '/attendance/settings/enabled', { enabled: false })
    expect((await worker('POST', '/attendance/punch-in')).message).toBe('工厂没有启用打卡')
    expect((await worker('GET', '/attendance/today')).data).toMatchObject({
      can_punch_in: false,
      enabled: false,
    })
    expect((await worker('POST', '/attendance/punch-in', {}, { entered_at: String(before) })).message).toBe(
      'ok',
    )
  })

  it('records an absence on a working day, and removes it when work of that day is reported', async () => {
    await boss('PUT', '/attendance/rules', RULES)
    const { id, request: newcomer } = await hireYesterday()
    const product_id = (await newcomer('GET', '/worker/products')).data.list[0].id
    const day = today()
    const entered = Date.now()
    vi.useFakeTimers({ toFake: ['Date'], now: entered + 86_400_000 })
    // Somebody else's punch on the next day; the newcomer has neither punched nor reported work
    // for the day, which is what makes it an absence.
    await worker('POST', '/attendance/punch-in')
    expect(await dayOf(day, id)).toMatchObject({ status: 'absent', fine_amount: 50 })
    const report = { product_id, quantity: 5, work_date: day }
    // Arrives a day late with the time of the day itself, and the absence goes together with its
    // fine.
    await newcomer('POST', '/factory/records', report, { entered_at: String(entered) })
    expect(await dayOf(day, id)).toBeUndefined()
  })

  it('records and fines an absence for leave that is refused later, even if attendance is switched off by then', async () => {
    await boss('PUT', '/attendance/rules', RULES)
    const { id, request } = await hireYesterday()
    await boss('PUT', `/factory/wages/${id}`, { salary_type: 'monthly', monthly_salary: 3100 })
    const day = today()
    const leaveFields = { type: '事假', start_date: day, end_date: addDays(day, 1) }
    const leave = (await request('POST', '/attendance/leave', leaveFields)).data
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 86_400_000 })
    await worker('POST', '/attendance/punch-in')
    // While the leave is undecided, the day isn't an absence.
    expect(await dayOf(day, id)).toBeUndefined()
    await boss('PUT', '/attendance/settings/enabled', { enabled: false })
    await boss('POST', `/attendance/leave/${leave.id}/approve`, { status: 'rejected' })
    expect(await dayOf(day, id)).toMatchObject({ status: 'absent', fine_amount: 50 })
    // The second day of leave is the current day on the faked clock, so refusing the leave doesn't
    // make it an absence yet.
    expect(await dayOf(addDays(day, 1), id)).toBeUndefined()
    const { list } = (await boss('GET', `/salary/report?month=${day.slice(0, 7)}`)).data
    // Exactly one fine of 50, so the refused leave isn't deducted a second time as unpaid.
    expect(list.find(({ user_id }: Fields) => user_id === id)).toMatchObject({ deduction: 50 })
  })

  it('lets authorized people decide leave once, and reduces pay only for unpaid kinds', async () => {
    const month = today().slice(0, 7)
    await boss('PUT', `/factory/staff/${me}`, { salary_type: 'monthly', monthly_salary: 6000 })
    const pay = async () =>
      (await boss('GET', `/factory/salaries/preview?user_id=${me}&month=${month}`)).data
        .total_amount as number
    const before = await pay()
    // Requests one day of leave, checks that the worker can't approve it (403) and that a second
    // decision conflicts with the first (409), and returns the pay that results.
    const take = async (type: string) => {
      const leave = { type, start_date: today(), end_date: today(), reason: '' }
      const { id } = (await worker('POST', '/attendance/leave', leave)).data
      const path = `/attendance/leave/${id}/approve`
      expect((await worker('POST', path, { status: 'approved' })).status).toBe(403)
      await boss('POST', path, { status: 'approved' })
      expect((await boss('POST', path, { status: 'rejected' })).status).toBe(409)
      return pay()
    }
    // The spaces around the kind must not make it count as unpaid.
    expect(await take(' 调休 ')).toBe(before)
    expect(await take('事假')).toBeLessThan(before)
  })

  it('stores overtime once and notifies the boss', async () => {
    const key = { 'idempotency-key': 'overtime-1' }
    const overtime = { work_date: '2027-01-01', hours: 2, reason: '赶货' }
    // Both requests start without waiting for each other, so the shared key has to hold even when
    // they overlap.
    const [first, again] = [0, 1].map(() => worker('POST', '/attendance/overtime', overtime, key))
    expect((await again!).data).toEqual((await first!).data)
    expect((await worker('POST', '/attendance/overtime', {})).message).toBe('ok')
    const { list } = (await boss('GET', '/notifications?pageSize=50')).data
    // One notification for the two requests with the same key and one for the request without a
    // key.
    expect(list.filter(({ title }: Fields) => title === '员工登记加班')).toHaveLength(2)
  })
})
