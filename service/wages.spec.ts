/*
 * Tests how wages are calculated, corrected, totalled and paid out, by sending requests to one
 * service that the whole file shares. Before each test a new worker registers and gets two
 * products and two work places, whose ids the tests put into their entries. Most tests create
 * entries through `record`, then compare the response, or the totals of other endpoints, with
 * amounts worked out by hand. Fields ending in `_cents` are in fen, while most other amounts are
 * in yuan, so the same wage can appear as 25000, 250 or '250.00'.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { addDays, today } from './clock'
import { type TestRequest, createTestService } from './testService'
import type { Fields } from './database'

/**
 * Lives as long as the file, while the variables below it are assigned again before each test.
 * Code that runs while the tests are being collected must therefore not read them.
 */
let service: ReturnType<typeof createTestService>
let worker: TestRequest
let pieces: number
let scrap: number
let site: number
let unpriced: number

/** Each test has a new worker without entries, so that all totals are known. */
beforeAll(async () => {
  service = createTestService()
})
beforeEach(async () => {
  // Takes the microseconds since the process clock began, modulo 1e8, and pads them to eight
  // digits: 1234.567 ms gives 1234567, and so 13901234567. `performance.now()` is not affected by
  // a faked `Date`. The numbers repeat after 100 seconds.
  const phone = `139${String(Math.floor(performance.now() * 1000) % 1e8).padStart(8, '0')}`
  // The code has to be requested before registering, because the registration form includes it.
  const sms_code = await service.smsCode(phone, 'register')
  const form = { username: phone, phone, password: 'abcd1234', sms_code, salary_type: 'piece' }
  const { data } = await service.request('POST', '/independent/register', form)
  const authorization = `Bearer ${data.token as string}`
  // Registration already returns a token, so no separate sign-in is needed. Headers passed by a
  // test are spread last and would replace the worker's own authorization.
  worker = (method, path, body, headers = {}) =>
    service.request(method, path, body, { authorization, ...headers })
  const create = async (path: string, body: Fields) => (await worker('POST', path, body)).data.id as number
  // The price is awkward on purpose for binary fractions: 1.005 * 100 gives 100.49999999999999,
  // which plain rounding would turn into 100 fen instead of the expected 101.
  pieces = await create('/independent/products', { product_name: '钻孔', price: 1.005, unit: '件' })
  // Priced by weight, so its entries give gross and tare weights instead of a quantity.
  scrap = await create('/independent/products', {
    product_name: '分拣',
    price: 1.8,
    unit: 'kg',
    piece_rate_type: 'weight',
  })
  // The default rate of 280 yuan a day applies to entries that name this place but no rate of
  // their own.
  site = await create('/independent/places', {
    kind: 'project',
    name: '滨江',
    default_daily_rate_cents: 28000,
  })
  // Has no default rate, so an entry here must find its rate elsewhere or be refused.
  unpriced = await create('/independent/places', { kind: 'factory', name: '顺达' })
})
afterAll(() => service.close())

/**
 * `entry` is spread after the default date, so a test can supply its own `work_date`. `today()` is
 * read at each call and therefore follows a clock that the test has moved.
 */
const record = (entry: Fields) => worker('POST', '/independent/records', { work_date: today(), ...entry })

describe('the pay of an entry', () => {
  // Neither fragment contains a rate or an amount; each case adds the source of the pay that it
  // wants to test.
  const daily = { settlement_mode: 'daily' }
  const hourly = { settlement_mode: 'hourly', work_hours: 7.5 }
  // Entries are functions because this table is built before `beforeEach` has assigned the ids. An
  // expected string is part of the error message, an object is part of the returned data. Several
  // cases also send a value that must lose: the rate of 25000 for 0.33 of a day gives 8250,
  // despite the place's 28000 and the typed amount of 1. For the monthly salary, 800000 × 25 / 26
  // is 769230.77, rounded to 769231.
  const cases: [string, () => Fields, Fields | string][] = [
    ['price × quantity, to the fen', () => ({ product_id: pieces, quantity: 1 }), { amount: '1.01' }],
    ['pieces need a quantity', () => ({ product_id: pieces, quantity: 0 }), '请输入有效数量'],
    [
      'the net weight is calculated, and one in the request is ignored',
      () => ({ product_id: scrap, gross_weight: 12.3, tare_weight: 2.1, net_weight: 99 }),
      { net_weight: 10.2, amount_cents: 1836, settlement_mode: 'piece_weight' },
    ],
    [
      'the gross weight must exceed the tare weight',
      () => ({ product_id: scrap, gross_weight: 2, tare_weight: 2 }),
      '毛重必须大于皮重',
    ],
    [
      'a typed amount for a day',
      () => ({ ...daily, input_mode: 'direct', amount_cents: 15000, day_work_ratio: 0.5 }),
      { amount: '150.00' },
    ],
    [
      'a day at the rate in the request',
      () => ({
        ...daily,
        input_mode: 'rate',
        rate_cents: 25000,
        day_work_ratio: 0.33,
        place_id: site,
        amount_cents: 1,
      }),
      { amount_cents: 8250 },
    ],
    [
      "a day at the work place's rate",
      () => ({ ...daily, input_mode: 'rate', day_work_ratio: 0.5, place_id: site }),
      { amount_cents: 14000 },
    ],
    [
      'a day without any rate is refused',
      () => ({ ...daily, input_mode: 'rate', place_id: unpriced }),
      '没有可用的天工资',
    ],
    [
      'more than a whole day is refused',
      () => ({ ...daily, rate_cents: 100, day_work_ratio: 1.2 }),
      '出勤比例',
    ],
    [
      'hours at the rate in the request',
      () => ({ ...hourly, input_mode: 'rate', rate_cents: 2850 }),
      { amount_cents: 21375 },
    ],
    ['hours without any rate are refused', () => ({ ...hourly, input_mode: 'rate' }), '没有可用的时薪'],
    [
      'a monthly salary without the days of leave',
      () => ({
        settlement_mode: 'monthly',
        monthly_salary_cents: 800000,
        attendance_days: 26,
        leave_days: 1,
      }),
      { amount_cents: 769231 },
    ],
    [
      'a date in the future is refused',
      () => ({ ...daily, amount_cents: 1, work_date: addDays(today(), 2) }),
      '未来',
    ],
    [
      'a date that does not exist is refused',
      () => ({ ...daily, amount_cents: 1, work_date: '2026-02-30' }),
      '日期不正确',
    ],
    [
      'a date with a mistyped year is refused',
      () => ({ ...daily, amount_cents: 1, work_date: '1027-01-01' }),
      '日期不正确',
    ],
    ['half a fen is refused', () => ({ ...daily, amount_cents: 10.5 }), '请输入本日应得工资'],
  ]
  // Calls `entry` inside the test, when the ids exist. `toMatchObject` ignores further fields, so
  // a case lists just the ones it is about.
  it.each(cases)('%s', async (_, entry, expected) => {
    const response = await record(entry())
    if (typeof expected === 'string')
      expect(response).toMatchObject({ status: 400, message: expect.stringContaining(expected) })
    else expect(response).toMatchObject({ status: 200, data: expected })
  })

  // The request contains no quantity: 12.3 − 2.1 gives 10.2 kg, and 10.2 × 1.8 gives 18.36 yuan.
  it('returns the net weight as the quantity', async () => {
    const { data } = await record({ product_id: scrap, gross_weight: 12.3, tare_weight: 2.1 })
    expect(data).toMatchObject({ quantity: 10.2, net_weight: 10.2, amount: '18.36' })
  })

  it("falls back to the worker's own day and hour rates", async () => {
    // These settings are in yuan, whereas the results below are in fen.
    await worker('PUT', '/independent/salary-settings', {
      salary_type: 'daily',
      daily_salary: 260,
      hourly_rate: 30,
    })
    // The place without a rate makes the worker's 260 yuan apply, and a missing `day_work_ratio`
    // counts as a whole day. For the hours, 7.5 × 30 yuan gives 22500 fen.
    expect((await record({ ...daily, input_mode: 'rate', place_id: unpriced })).data.amount_cents).toBe(26000)
    expect((await record({ ...hourly, input_mode: 'rate' })).data.amount_cents).toBe(22500)
  })
})

it("keeps the price of an entry after the product's price changes", async () => {
  const { data: entry } = await record({ product_id: pieces, quantity: 100 })
  await worker('PUT', `/independent/products/${pieces}`, { product_name: '钻孔', price: 9 })
  const edit = { quantity: 200, edit_reason: '数量记错了' }
  const { data: corrected } = await worker('PUT', `/independent/records/${entry.id}`, edit)
  // 200 pieces at the old price of 1.005 are 201.00 yuan; the new price of 9 would have given
  // 1800.00.
  expect(corrected).toMatchObject({ amount: '201.00', unit_price: 1.005 })
})

it('corrects a wage to 0, but not to an empty or negative amount, and keeps penalties negative', async () => {
  const { data: day } = await record({ settlement_mode: 'daily', amount_cents: 20000 })
  // The penalty is sent as a positive number; the sign is applied by the service.
  const { data: penalty } = await record({ record_type: 'penalty', amount_cents: 3000 })
  // Returns the corrected amount or, if the correction was refused, the message, so that both
  // outcomes can be compared in the same way. `typed` is in yuan, unlike `amount_cents` above.
  const amount = async ({ id }: Fields, typed: unknown) => {
    const edit = { amount: typed, edit_reason: '记错了' }
    const response = await worker('PUT', `/independent/records/${id}`, edit)
    return (response.data?.amount as string) ?? response.message
  }
  expect(await amount(day, '')).toBe('请填写有效金额')
  expect(await amount(day, -1)).toBe('请填写有效金额')
  expect(await amount(day, 0)).toBe('0.00')
  // Both signs must end up negative: 50 becomes -50.00, and -40 stays -40.00 instead of being
  // turned round.
  expect([await amount(penalty, 50), await amount(penalty, -40)]).toEqual(['-50.00', '-40.00'])
})

it('accepts entries for an ended work place for a week, and again after it is reopened', async () => {
  const entry = { settlement_mode: 'daily', amount_cents: 10000, place_id: site }
  await worker('POST', `/independent/places/${site}/archive`)
  const statuses: number[] = []
  // Moves the clock ahead of the real time, enters a day's work, and restores the clock. Without
  // the restoring, the next call would add its days to the moved date, and 7 and then 8 days would
  // become 15. Only `Date` is faked, so that timers keep running during the request.
  const enterAfter = async (days: number) => {
    vi.useFakeTimers({ now: Date.now() + days * 86_400_000, toFake: ['Date'] })
    statuses.push((await record(entry)).status)
    vi.useRealTimers()
  }
  await enterAfter(7)
  await enterAfter(8)
  await worker('PUT', `/independent/places/${site}`, { status: 'active' })
  await enterAfter(8)
  // Day 7 is still accepted and day 8 is refused; after reopening, the same 8 days are accepted.
  expect(statuses).toEqual([200, 400, 200])
})

it("stores a penalty as a negative amount, but doesn't deduct it from wages", async () => {
  await record({ settlement_mode: 'daily', amount_cents: 20000 })
  await record({ record_type: 'overtime', settlement_mode: 'daily', amount_cents: 5000 })
  const penalty = await record({ record_type: 'penalty', settlement_mode: 'daily', amount_cents: 3000 })
  // Nothing is owed for a penalty, hence `unpaid_cents` of 0 although the amount is -3000.
  expect(penalty.data).toMatchObject({ amount: '-30.00', amount_cents: -3000, unpaid_cents: 0 })
  // The totals are 200 + 50 yuan, without the penalty's 30. The penalty still counts as one of the
  // three entries, and the three together make one working day because they share a date.
  expect((await worker('GET', '/independent/stats')).data).toMatchObject({
    today_amount: '250.00',
    month_amount: '250.00',
    work_days: 1,
    today_count: 3,
    breakdown: { dailyHourly: 200, overtime: 50, total: 250 },
  })
  expect((await worker('GET', '/bookkeeping/balance')).data.current_balance).toBe(250)
  const month = today().slice(0, 7)
  expect((await worker('GET', `/independent/payments/summary?month=${month}`)).data.earned_cents).toBe(25000)
})

it('pays an agreed salary by the days worked, but never more than the salary', async () => {
  const [day, month] = [today(), today().slice(0, 7)]
  // Steps back one day from the first of this month: from 2027-03-01 to 2027-02-28, and so to
  // 2027-02. In a past month, the days marked below can't lie in the future.
  const lastMonth = addDays(`${month}-01`, -1).slice(0, 7)
  const agreement = { salary_month: lastMonth, monthly_salary_cents: 100000, full_attendance_days: 3 }
  await worker('POST', '/independent/attendance/months', agreement)
  const mark = (date: string) =>
    worker('POST', '/independent/attendance/logs', { work_date: date, status: 'work' })
  const monthPay = async () =>
    (await worker('GET', `/independent/attendance/logs?month=${lastMonth}`)).data.pay
  await mark(`${lastMonth}-02`)
  // Marking the same day again must not pay it twice: the result is one day of three, 100000 / 3,
  // or 33333 fen.
  await mark(`${lastMonth}-02`)
  expect(await monthPay()).toMatchObject({ amount_cents: 33333, work_days: 1, capped: false })
  for (const date of ['03', '04', '05']) await mark(`${lastMonth}-${date}`)
  // Four days at a third of the salary would be 133333 fen, so the cap of 100000 applies.
  expect(await monthPay()).toMatchObject({ amount_cents: 100000, work_days: 4, capped: true })
  const twice = {
    settlement_mode: 'monthly',
    monthly_salary_cents: 100000,
    attendance_days: 3,
    work_date: `${lastMonth}-05`,
  }
  // Last month is already paid through its marked days, so an entry for a whole salary there is
  // refused. The same entry is accepted with today's date, but must not get into last month
  // through a later change of its date either.
  expect((await record(twice)).message).toContain('避免重复计薪')
  const { data: reported } = await record({ ...twice, work_date: day })
  const moved = { work_date: `${lastMonth}-05`, edit_reason: '记错月份' }
  expect((await worker('PUT', `/independent/records/${reported.id}`, moved)).message).toContain(
    '避免重复计薪',
  )
  // In the other direction there is no refusal: a day can still be marked in a month that has a
  // salary entry.
  expect((await mark(day)).status).toBe(200)
})

it('deducts only leave from the salary of a past month', async () => {
  await worker('PUT', '/independent/salary-settings', { salary_type: 'monthly', monthly_salary: 6200 })
  const mark = (work_date: string, status: string) =>
    worker('POST', '/independent/attendance/logs', { work_date, status })
  for (const day of ['03', '04', '06']) await mark(`2026-01-${day}`, 'work')
  await mark('2026-01-05', 'leave')
  const { data } = await worker('GET', '/independent/stats?year=2026&month=1')
  // January has 31 days, so a day is worth 6200 / 31 = 200 yuan, and one day of leave leaves 6000.
  // The days without a mark cost nothing. The average divides by the three days marked as work:
  // 6000 / 3 = 2000.
  expect(data).toMatchObject({ month_amount: '6000.00', work_days: 3, avg_daily: '2000.00' })
})

it('pays a marked day at the daily wage, but only once if it also has an entry for day work', async () => {
  await worker('PUT', '/independent/salary-settings', { salary_type: 'daily', daily_salary: 300 })
  await worker('POST', '/independent/attendance/logs', { work_date: today(), status: 'work' })
  /** The amount on the home page, in the ledger, and still owed. */
  const amounts = async () => {
    const [stats, book, payments] = await Promise.all(
      ['/independent/stats', '/bookkeeping/stats', '/independent/payments/summary'].map((path) =>
        worker('GET', path),
      ),
    )
    const { unpaid_cents, marked_cents } = payments!.data
    return [Number(stats!.data.today_amount), book!.data.breakdown.total, (unpaid_cents + marked_cents) / 100]
  }
  expect(await amounts()).toEqual([300, 300, 300])
  await record({ record_type: 'overtime', settlement_mode: 'daily', amount_cents: 5000 })
  expect(await amounts()).toEqual([350, 350, 350])
  // The entry is worth the same 300 yuan as the mark and takes its place, so the total stays at
  // 350; counting both would give 650.
  await record({ settlement_mode: 'daily', input_mode: 'rate' })
  expect(await amounts()).toEqual([350, 350, 350])
})

it('pays a month once if it has both marked days and an entry for the salary', async () => {
  await worker('PUT', '/independent/salary-settings', { salary_type: 'monthly', monthly_salary: 6000 })
  await worker('POST', '/independent/attendance/logs', { work_date: today(), status: 'work' })
  const breakdown = async () => (await worker('GET', '/independent/stats')).data.breakdown
  // Only a positive amount is required, because the test runs in whatever month it happens to be.
  expect((await breakdown()).fixed).toBeGreaterThan(0)
  const month = { settlement_mode: 'monthly', monthly_salary_cents: 600000, attendance_days: 26 }
  const { data: written } = await record(month)
  expect(await breakdown()).toMatchObject({ fixed: 0, monthlyReported: 6000, total: 6000 })
  await worker('PUT', `/independent/records/${written.id}`, { amount: 0, edit_reason: '没有发' })
  // An entry corrected to 0 still replaces the marked days; their pay must not come back.
  expect(await breakdown()).toMatchObject({ fixed: 0, total: 0 })
})

it('counts no more working days than the month has if there are entries for several salaries', async () => {
  const month = { settlement_mode: 'monthly', monthly_salary_cents: 300000, attendance_days: 26 }
  for (let job = 0; job < 2; job++) await record({ ...month, work_date: '2026-06-10' })
  const { data } = await worker('GET', '/independent/stats?year=2026&month=6')
  // Two entries of 26 days would make 52, but June has 30. The average uses the limited number:
  // 6000 / 30 = 200.
  expect(data).toMatchObject({ month_amount: '6000.00', work_days: 30, avg_daily: '200.00' })
})

it('keeps only the latest mark and the latest leave entry of a day', async () => {
  const leave = (type: string) =>
    worker('POST', '/independent/mark-leave', { type, start_date: today(), end_date: today() })
  await leave('事假')
  await leave('调休')
  const month = today().slice(0, 7)
  const { data } = await worker('GET', `/independent/attendance/logs?month=${month}`)
  // The second type counts as rest, not as leave, so the summary also shows that the first mark is
  // gone.
  expect(data.summary).toMatchObject({ restDays: 1, leaveDays: 0 })
  const { data: records } = await worker('GET', `/independent/records?month=${month}`)
  expect(records.list).toMatchObject([{ record_type: 'leave', work_content: '调休', amount: '0.00' }])
  // A request with an invite code and no dates succeeds, but adds no entry: the total below
  // remains 1.
  expect((await worker('POST', '/independent/mark-leave', { inviteCode: 'ABC123' })).status).toBe(200)
  expect((await worker('GET', `/independent/records?month=${month}`)).data.total).toBe(1)
})

describe('payments', () => {
  const month = today().slice(0, 7)
  // Pays for the work place `site` unless `more` says otherwise; it is spread last and can also
  // add `allocations`.
  const pay = (amount: number, more: Fields = {}) =>
    worker('POST', '/independent/payments', {
      payment_date: today(),
      payment_time: '10:00:00',
      method: 'cash',
      month,
      place_id: site,
      amount_cents: amount,
      ...more,
    })
  const day = (amount: number, more: Fields = {}) =>
    record({ settlement_mode: 'daily', amount_cents: amount, place_id: site, ...more })

  it('settle the oldest entries of their work place first, and can be voided', async () => {
    const [first, second] = [(await day(10000)).data.id, (await day(20000)).data.id]
    // Neither this entry, which has no work place, nor the next, paid on the day itself, belongs
    // to what `site` owes. That leaves 100 + 200 yuan, and a payment of 30001 fen is refused for
    // being one fen too much.
    await day(50000, { place_id: null })
    await day(40000, { paid_on_workday: 1 })
    const preview = { amount_cents: 15000, month, place_id: site }
    // Fills the first entry with 10000 and puts the remaining 5000 towards the second, which
    // leaves 15000 of its 20000 unpaid. The preview itself settles nothing: the first entry is
    // still listed as unpaid further down.
    expect((await worker('POST', '/independent/payments/preview', preview)).data.allocations).toMatchObject([
      { record_id: first, allocate_cents: 10000, unpaid_after: 0 },
      { record_id: second, allocate_cents: 5000, unpaid_after: 15000 },
    ])
    expect((await pay(30001)).message).toContain('超出所选工地未结合计 ¥300.00元')

    // Explicit allocations take precedence over the oldest-first order: the whole payment goes to
    // the second entry, leaving 5000 of it open.
    const { data: payment } = await pay(15000, { allocations: [{ record_id: second, amount_cents: 15000 }] })
    const unpaid = async () =>
      (await worker('GET', `/independent/payments/unpaid?month=${month}&place_id=${site}`)).data.records
    expect(await unpaid()).toMatchObject([
      { id: first },
      { id: second, unpaid_cents: 5000, settled_view: 'partial' },
    ])
    // While a payment is allocated to an entry, it can be neither corrected nor deleted.
    const edit = { amount: 1, edit_reason: '改小' }
    expect((await worker('PUT', `/independent/records/${second}`, edit)).message).toContain('已有收款')
    expect((await worker('DELETE', `/independent/records/${second}`)).status).toBe(400)

    const undo = { void_reason: '记错了' }
    // Voiding needs a reason and works once. Afterwards both entries are owed in full again.
    expect((await worker('POST', `/independent/payments/${payment.id}/void`, {})).status).toBe(400)
    expect((await worker('POST', `/independent/payments/${payment.id}/void`, undo)).data.voided).toBe(true)
    expect((await worker('POST', `/independent/payments/${payment.id}/void`, undo)).status).toBe(400)
    expect(await unpaid()).toMatchObject([{ unpaid_cents: 10000 }, { unpaid_cents: 20000 }])
  })
})

it('excludes a deleted entry from the totals until it is restored', async () => {
  const { data: entry } = await record({ settlement_mode: 'daily', amount_cents: 10000 })
  await worker('DELETE', `/independent/records/${entry.id}`)
  expect((await worker('GET', '/independent/stats')).data.month_amount).toBe('0.00')
  const { data: bin } = await worker('GET', '/independent/records/deleted')
  // Entries can be restored for a limited time; right after the deletion, seven days are left.
  expect(bin).toMatchObject([{ record_id: entry.id, restorable: true, days_left: 7 }])
  await worker('POST', `/independent/records/${entry.id}/restore`, { restore_reason: '删错了' })
  expect((await worker('GET', '/independent/stats')).data.month_amount).toBe('100.00')
})
