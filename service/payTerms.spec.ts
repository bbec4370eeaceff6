/*
 * Checks how changes to pay terms and prices affect amounts for days already worked, by sending
 * requests to a test service and moving its simulated clock between them. Each test agrees terms,
 * enters days or records, then compares month totals, mostly from the personal ledger and once
 * also from a factory's salary preview. The order of calls matters: terms take effect by the
 * clock's date at the time of the request, so `at` has to come before the change that it dates.
 * The later tests also read the list of former pay and apply the current price or wage to an entry
 * of it.
 */
import { beforeEach, expect, it } from 'vitest'
import type { Fields } from './database'
import { demoPassword } from './settings'
import { serveTests } from './testService'

const { as, at, hire, service } = serveTests(beforeEach, '2028-01-20 12:00')
const PHONE = '13911112222'
const [worker, boss] = [as(PHONE), as('13800000002')]

/** A newly registered worker. */
beforeEach(async () => {
  const sms_code = await service().smsCode(PHONE, 'register')
  // Piecework without a wage leaves `isNothingAgreed` true, so the first wage that a test agrees
  // can reach back to earlier days.
  const form = { username: '小周', phone: PHONE, password: demoPassword(), sms_code, salary_type: 'piece' }
  await service().request('POST', '/independent/register', form)
})

/**
 * The terms may be partial: a test can change the bonus or the wage alone and still expect the
 * other terms to hold.
 */
const agree = (terms: Fields) => worker('PUT', '/independent/salary-settings', terms)
const mark = (work_date: string) =>
  worker('POST', '/independent/attendance/logs', { work_date, status: 'work' })
/**
 * `entry` is spread last, so its own `work_date` replaces the default, which is the day on which
 * the clock starts.
 */
const record = async (entry: Fields) =>
  (await worker('POST', '/independent/records', { work_date: '2028-01-20', ...entry })).data
const month = async (number: number) =>
  (await worker('GET', `/independent/stats?year=2028&month=${number}`)).data.month_amount

it("a new salary doesn't change the pay for earlier days", async () => {
  await mark('2028-01-10')
  await worker('POST', '/independent/mark-leave', { type: '调休', start_date: '2028-01-11' })
  // The first salary also applies to days that were marked before.
  await agree({ salary_type: 'monthly', monthly_salary: 620 })
  // Corrects the salary on the same day. January must come to the full 6200.00, so the correction
  // has to reach back as far as the first salary did.
  await agree({ salary_type: 'monthly', monthly_salary: 6200 })
  at('2028-02-04 12:00')
  await agree({ salary_type: 'monthly', monthly_salary: 8700 })
  await mark('2028-02-04')
  at('2028-04-02 12:00')
  // In February, 3 of 29 days at the old salary, and 26 at the new one.
  const months = ['6200.00', '8441.38']
  // February is 6200 × 3/29 + 8700 × 26/29 = 641.38 + 7800.00.
  expect([await month(1), await month(2)]).toEqual(months)
  // A change to piecework in April must leave the finished months as they were.
  await agree({ salary_type: 'piece' })
  expect([await month(1), await month(2)]).toEqual(months)
})

it('a new bonus for full attendance applies to the current month, not to earlier ones', async () => {
  await agree({ salary_type: 'monthly', monthly_salary: 6200 })
  for (const day of ['05', '06', '07']) await mark(`2028-01-${day}`)
  at('2028-02-10 12:00')
  for (const day of ['01', '02', '03']) await mark(`2028-02-${day}`)
  // Both months have the three days needed, so nothing but the date of these terms keeps the bonus
  // out of January.
  await agree({ full_attendance_enabled: 1, full_attendance_days: 3, full_attendance_bonus: 100 })
  at('2028-03-01 12:00')
  expect([await month(1), await month(2)]).toEqual(['6200.00', '6300.00'])
})

it('a raise within the month keeps the bonus for full attendance, in the personal ledger and in a factory', async () => {
  const full = { full_attendance_days: 3, full_attendance_bonus: 100 }
  await agree({ salary_type: 'monthly', monthly_salary: 2900, full_attendance_enabled: 1, ...full })
  const updates = { salary_monthly: '1', full_attendance_enabled: '1', full_attendance_bonus: '100' }
  await boss('PUT', '/factory/config', { updates })
  const { id } = await hire(boss, { monthly_salary: 2900 })
  at('2028-02-15 12:00')
  await Promise.all([
    agree({ monthly_salary: 5800 }),
    boss('PUT', `/factory/wages/${id}`, { monthly_salary: 5800 }),
  ])
  // The three days lie on both sides of the raise. Counted separately for each salary, neither
  // part would reach the bonus.
  for (const day of ['01', '02', '15']) await mark(`2028-02-${day}`)
  at('2028-03-01 12:00')
  // 14 of 29 days at the old salary, 15 at the new one.
  expect(await month(2)).toBe('4500.00')
  // 2900 × 14/29 + 5800 × 15/29 + 100 = 1400 + 3000 + 100. The factory gives the total as a
  // number, the ledger as text.
  const { data } = await boss('GET', `/factory/salaries/preview?user_id=${id}&month=2028-02`)
  expect(data.total_amount).toBe(4500)
})

it("a new salary doesn't change a past month of piece work", async () => {
  const product = { product_name: '钻孔', price: 1.005, unit: '件' }
  const { id: product_id } = (await worker('POST', '/independent/products', product)).data
  // The price has a fraction of a fen, so rounding has to wait until after the multiplication: 100
  // × 1.005 = 100.50. These earnings also make `hasEarned` true, which stops the salary agreed in
  // February from reaching back.
  await record({ product_id, quantity: 100 })
  await mark('2028-01-19')
  at('2028-02-01 12:00')
  await agree({ salary_type: 'monthly', monthly_salary: 6200 })
  expect(await month(1)).toBe('100.50')
})

it('an entry for an earlier day is paid by the rate of that day', async () => {
  const day = { settlement_mode: 'daily', input_mode: 'rate' }
  await agree({ salary_type: 'daily', daily_salary: 260 })
  await record(day)
  at('2028-01-21 12:00')
  await agree({ salary_type: 'daily', daily_salary: 300 })
  // The 19th precedes the day of the first agreement, but the first wage reaches back to it.
  // Amounts here are in fen.
  expect((await record({ ...day, work_date: '2028-01-19' })).amount_cents).toBe(26000)
  expect((await record({ ...day, work_date: '2028-01-21' })).amount_cents).toBe(30000)
})

it('correcting a wrong price also changes earlier entries, and queued ones that arrive later', async () => {
  const product = { product_name: '钻孔', price: 3.58, unit: '件' }
  const { id: product_id } = (await worker('POST', '/independent/products', product)).data
  await record({ product_id, quantity: 1000 })
  at('2028-01-21 12:00')
  await worker('PUT', `/independent/products/${product_id}`, { price: 0.358 })
  await record({ product_id, quantity: 100, work_date: '2028-01-21' })
  // 1000 × 3.58 + 100 × 0.358 = 3580.00 + 35.80.
  expect(await month(1)).toBe('3615.80')
  const former = async () =>
    (await worker('GET', `/independent/former-pay?of=prices&product_id=${product_id}`)).data.list
  const [mistake] = await former()
  expect(mistake).toMatchObject({ what: '1,000件', was: '¥3.58/件', now: '¥0.358/件', difference: -3222 })
  // Sends the same correction twice, as a double press would. The second one must change nothing.
  for (let press = 0; press < 2; press++)
    await worker('POST', '/independent/former-pay/replace', { of: 'prices', ...mistake })
  expect([await month(1), await former()]).toEqual(['393.80', []])

  // An hour after the first record and before the price was corrected. The entry must still get
  // the new price, 10 × 0.358 = 3.58 yuan, not the 35.80 of its own time.
  const late = { entered_at: String(Date.parse('2028-01-20T13:00')) }
  const entry = { product_id, quantity: 10, work_date: '2028-01-20' }
  expect((await worker('POST', '/independent/records', entry, late)).data.amount_cents).toBe(358)
})

it('correcting a wrong daily wage also changes earlier entries', async () => {
  const day = { settlement_mode: 'daily', input_mode: 'rate' }
  await agree({ salary_type: 'daily', daily_salary: 2600 })
  await record(day)
  at('2028-01-21 12:00')
  await agree({ salary_type: 'daily', daily_salary: 260 })
  await record({ ...day, work_date: '2028-01-21' })
  expect(await month(1)).toBe('2860.00')
  const former = async () => (await worker('GET', '/independent/former-pay?of=wages')).data.list
  const [mistake] = await former()
  // One day's pay falls from 2600 to 260. Once replaced, the two days come to 2 × 260 = 520.00.
  expect(mistake).toMatchObject({ was: '日薪 ¥2,600.00', now: '日薪 ¥260.00', difference: -2340 })
  for (let press = 0; press < 2; press++)
    await worker('POST', '/independent/former-pay/replace', { of: 'wages', ...mistake })
  expect([await month(1), await former()]).toEqual(['520.00', []])
})

it("changing from a daily wage to a salary isn't offered as a correction of earlier days", async () => {
  await agree({ salary_type: 'daily', daily_salary: 200 })
  const days = Array.from({ length: 20 }, (_, index) => `2028-01-${String(index + 1).padStart(2, '0')}`)
  for (const work_date of days) {
    await mark(work_date)
    await record({ settlement_mode: 'daily', input_mode: 'rate', work_date })
  }
  at('2028-01-21 12:00')
  await agree({ salary_type: 'monthly', monthly_salary: 6200 })
  await mark('2028-01-21')
  // 20 days at 200, and one of 31 days at 6200.
  expect(await month(1)).toBe('4200.00')
  const former = async () => (await worker('GET', '/independent/former-pay?of=wages')).data.list
  expect(await former()).toEqual([])
  at('2028-01-22 12:00')
  await agree({ salary_type: 'monthly', monthly_salary: 9300 })
  // 9300 / 31 − 6200 / 31 = 300 − 200 for the 21st. The match also fixes the list's length, so the
  // 20 days at a daily wage still must not appear.
  expect(await former()).toMatchObject([{ from: '2028-01-21', until: '2028-01-21', difference: 100 }])
})

it('offers the days before a raise in one line, though the terms for full attendance changed among them', async () => {
  await agree({ salary_type: 'monthly', monthly_salary: 5000 })
  at('2028-02-04 12:00')
  await agree({ full_attendance_enabled: 1, full_attendance_days: 25, full_attendance_bonus: 0 })
  at('2028-02-06 12:00')
  for (let day = 1; day <= 6; day++) await mark(`2028-02-0${day}`)
  await agree({ monthly_salary: 5500 })
  const former = async () => (await worker('GET', '/independent/former-pay?of=wages')).data.list
  const [raise, ...others] = await former()
  // `formerWages` compares the wage fields alone, so the change on 4 February doesn't split the
  // line, which ends on the day before the raise.
  expect([raise.from, raise.until, others]).toEqual(['2028-01-01', '2028-02-05', []])
  await worker('POST', '/independent/former-pay/replace', { of: 'wages', ...raise })
  // Six of 25 days.
  expect([await month(2), await former()]).toEqual(['1320.00', []])
})
