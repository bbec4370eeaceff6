/*
 * Enters one worker's March 2027 through the service's API and checks that the pages for
 * statistics, wages, bookkeeping, reports, yearly totals, payments and family agree with sums
 * worked out by hand. The setup runs once, and the tests share its data and a clock that `at`
 * moves. A changed entry in the setup therefore changes the constants below it, and a test that
 * writes must leave the figures of later ones alone.
 */
import { beforeAll, expect, it } from 'vitest'
import type { Fields } from './database'
import { demoPassword } from './settings'
import { type TestRequest, dataOf, serveTests } from './testService'

const { as, at, service } = serveTests(beforeAll, '2027-03-01 08:00')
const PHONE = '13911115555'
const me = as(PHONE)
const FACTORY = '东方制衣'

/** A new user with known entries in March. */
beforeAll(async () => {
  const sms_code = await service().smsCode(PHONE, 'register')
  const form = { username: '阿霞', phone: PHONE, password: demoPassword(), sms_code }
  await dataOf(service().request('POST', '/independent/register', form))
  const category = async (name: string) => {
    const all = (await dataOf(me('GET', '/bookkeeping/categories'))) as { id: number; name: string }[]
    return all.find((each) => each.name === name)!.id
  }
  const product = (form: Fields) => dataOf(me('POST', '/independent/products', form))
  // Takes the day of March as a number and pads it, so 2 becomes `2027-03-02`.
  const record = (day: number, entry: object) =>
    dataOf(
      me('POST', '/independent/records', { ...entry, work_date: `2027-03-${String(day).padStart(2, '0')}` }),
    )
  // Day work is entered as an amount in cents: 100 yuan becomes 10,000.
  const day = (yuan: number) => ({ settlement_mode: 'daily', input_mode: 'direct', amount_cents: yuan * 100 })

  const sleeve = await product({ product_name: '上袖', unit: '件', price: 2.11 })
  const scrap = await product({ product_name: '碎布', unit: '件', price: 2.4, piece_rate_type: 'weight' })
  const { id: place_id } = await dataOf(me('POST', '/independent/places', { kind: 'factory', name: FACTORY }))
  at('2027-03-09 18:00')
  // 2,600.00 for 26 days makes 100.00 for each of the four days marked below.
  await dataOf(
    me('POST', '/independent/attendance/months', {
      salary_month: '2027-03',
      monthly_salary_cents: 260_000,
      full_attendance_days: 26,
    }),
  )
  for (const marked of [5, 6, 7, 8])
    await dataOf(
      me('POST', '/independent/attendance/logs', { work_date: `2027-03-0${marked}`, status: 'work' }),
    )
  // 84.40 owed by the factory, and 29.64 for 12.35 kg without a work place.
  await record(2, { product_id: sleeve.id, quantity: 40, place_id })
  // Paid by net weight: (14.35 − 2) × 2.40 = 29.64. The sleeves before it give 40 × 2.11 = 84.40.
  await record(2, { product_id: scrap.id, gross_weight: 14.35, tare_weight: 2 })
  // Two entries on the same date, which count as one day.
  await record(9, { ...day(100), place_id })
  await record(9, day(43))
  // The penalty of 50.00 is not part of `EARNED`, and its date adds no work day.
  await record(3, { record_type: 'penalty', settlement_mode: 'daily', amount_cents: 5000 })
  // The bonus falls on a day without work, so today's amount is exactly its 7.00.
  at('2027-03-10 18:00')
  await dataOf(me('POST', '/independent/bonuses', { bonus_type: 'monthly', year: 2027, month: 3, amount: 7 }))
  await dataOf(me('POST', '/bookkeeping/income', { category_id: await category('兼职'), amount: 20 }))
  await dataOf(me('POST', '/bookkeeping/expense', { category_id: await category('餐饮'), amount: 12.35 }))
})

// 84.40 + 29.64 + 143.00 + 4 × 100.00 + 7.00
const EARNED = 664.04
/**
 * The 2nd, the 5th to the 8th and the 9th. The penalty on the 3rd and the bonus on the 10th don't
 * count.
 */
const DAYS = 6
/**
 * The side income makes 664.04 + 20.00 = 684.04, and the expense leaves 684.04 − 12.35 = 671.69.
 */
const [BALANCE, WITH_SIDE] = [671.69, 684.04]
const read = (path: string, request: TestRequest = me) => dataOf(request('GET', path))
interface Row {
  amount?: unknown
  total_amount?: unknown
  record_type?: string
  cnt?: number
}
/**
 * Adds whole cents, because sums of decimal fractions drift: 84.40 and 29.64 become 8440 + 2964,
 * which gives 114.04. Rows name their amount in one of two ways.
 */
const yuan = (rows: Row[]) =>
  rows.reduce((sum, row) => sum + Math.round(Number(row.amount ?? row.total_amount) * 100), 0) / 100

it('shows the totals that were calculated by hand on every page', async () => {
  const month = 'year=2027&month=3'
  const stats = await read(`/independent/stats?${month}`)
  expect([Number(stats.month_amount), stats.work_days, Number(stats.today_amount)]).toEqual([EARNED, DAYS, 7])
  const wages = await read(`/independent/daily-wages?${month}`)
  // The list starts with the 1st, so index 9 is the 10th, which is today.
  expect([yuan(wages.days), Number(wages.days[9].amount)]).toEqual([EARNED, Number(stats.today_amount)])
  const year = await read('/independent/monthly-wages?year=2027')
  expect([Number(year.year_total), year.year_days]).toEqual([EARNED, DAYS])

  const book = await read('/bookkeeping/stats?month=2027-03')
  expect(book.breakdown).toMatchObject({ total: WITH_SIDE, expense: 12.35, balance: BALANCE })
  expect(await read('/bookkeeping/balance')).toMatchObject({ current_balance: BALANCE })

  const summary = (await read(`/independent/reports?type=summary&${month}`)) as Row[]
  const { days, totals } = await read(`/independent/reports?type=daily&${month}`)
  expect(yuan(summary.filter(({ record_type: type }) => type !== 'penalty'))).toBe(EARNED)
  expect([yuan(days), totals.total_amount, totals.work_days]).toEqual([EARNED, EARNED, DAYS])
  // The summary, the total and the days contain the same number of entries.
  const times = summary.reduce((sum, { cnt = 0 }) => sum + cnt, 0)
  // Five records, four attendance days and the bonus make 10. Index 4 is the 5th, with its one
  // attendance entry.
  expect([times, totals.submission_count, days[4].submission_count]).toEqual([10, 10, 1])
  expect(summary).toContainEqual(
    expect.objectContaining({ product_name: '碎布', unit: 'kg', total_net_weight: 12.35 }),
  )

  const annual = await read('/independent/annual?year=2027')
  expect([annual.income.work_total, annual.income.net, annual.work.days]).toEqual([EARNED, BALANCE, DAYS])
  // Only the bonus counts as paid at first: 664.04 − 7.00 = 657.04.
  expect(annual.settlement).toEqual({ paid: 7, unpaid: 657.04 })
  // A function, because it is read before and after the wages are marked as paid. The open 657.04
  // consists of 257.04 for recorded work and 400.00 for attendance.
  const collected = () => read(`/independent/payments/summary?${month}`)
  expect(await collected()).toMatchObject({
    unpaid_cents: 257_04,
    marked_cents: 400_00,
    open_months: [{ month: '2027-03', unpaid_cents: 657_04 }],
  })
  // This settles the attendance wages only, so paid rises from 7 to 407 and the 257.04 stays open.
  await dataOf(me('POST', '/bookkeeping/mark-wage-paid', { month: '2027-03' }))
  expect((await read('/independent/annual?year=2027')).settlement).toEqual({ paid: 407, unpaid: 257.04 })
  expect(await collected()).toMatchObject({ unpaid_cents: 257_04, marked_cents: 0 })

  const { groupId } = await dataOf(me('POST', '/family/groups', { tier: 'family', name: '咱家' }))
  const { members } = await read(`/family/overview?groupId=${groupId}&${month}`)
  // Marking wages as paid moved no money in the books, so the balance is the same as before.
  expect(members).toMatchObject([{ income: WITH_SIDE, expense: 12.35, balance: BALANCE }])
})

it('counts two entries of day work on one date as one day', async () => {
  // Goes back to the evening of the 9th, where the setup entered 100.00 and 43.00: two entries,
  // but a quantity of one day.
  at('2027-03-09 20:00')
  const { today_products, today_quantity, today_unit, today_count } = await read('/independent/stats')
  expect([today_products, today_quantity, today_unit, today_count]).toEqual(['日工', 1, '天', 2])
})

it("adds up a month's weights in kilograms, whatever their units", async () => {
  // April has no entries yet, so March can't affect the total.
  at('2027-04-02 18:00')
  const work_date = '2027-04-02'
  // Each unit gets its own product, and a tare of 0 makes the net weight equal to the gross
  // weight.
  const weighed = async (unit: string, gross_weight: number) => {
    const form = { product_name: `废铁${unit}`, unit, price: 1, piece_rate_type: 'weight' }
    const { id: product_id } = await dataOf(me('POST', '/independent/products', form))
    await dataOf(me('POST', '/independent/records', { product_id, gross_weight, tare_weight: 0, work_date }))
  }
  await weighed('斤', 30)
  await weighed('吨', 0.2)
  await weighed('kg', 4)
  const { totals } = await read('/independent/reports?type=daily&year=2027&month=4')
  // 30 斤 are 15 kg and 0.2 吨 are 200 kg, so with the last 4 kg the total is 219.
  expect(totals.net_weight).toBe(219)
})
