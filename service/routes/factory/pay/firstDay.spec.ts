/*
 * Checks that a change of pay terms made early in January leaves the wages of December alone until
 * a correction is requested, and that settled November stays as it is even then. The setup hires
 * five people with different kinds of pay, lets two of them work on three days, settles November
 * and stops the clock on January 2. Each test starts from that state and compares the wages in the
 * salary report, which are keyed by name.
 */
import { beforeEach, expect, it } from 'vitest'
import type { Fields } from '../../../database'
import { type TestRequest, useTestFactory, dataOf, settleMonth } from '../../../testService'

/** A factory that has approved November. On January 2, December is still open. */
const { boss, at, hire } = useTestFactory(beforeEach, '2027-10-01 07:00')

/**
 * Filled anew before each test, which is why later uses need the `!`.
 */
type Person = Awaited<ReturnType<typeof hire>>
let [guard, clerk, packer, cutter, admin]: Person[] = []
let product_id: number
let tier_id: number
let allowance: number

const put = (path: string, body: Fields) => dataOf(boss('PUT', path, body))
const post = (path: string, body: Fields) => dataOf(boss('POST', path, body))
/**
 * Somebody without a row in the report is missing from the result, so looking up his name gives
 * undefined, not 0.
 */
const report = async (month: string) => {
  const { list } = await dataOf(boss('GET', `/salary/report?month=${month}`))
  return Object.fromEntries(list.map((row: Fields) => [row.name, row.actual])) as Record<string, number>
}
const months = async () => [await report('2027-11'), await report('2027-12')]
/**
 * Adds up in whole fen, since sums of fractional yuan such as 381.2 may not compare as equal.
 */
const total = (wages: Record<string, number>) =>
  Math.round(Object.values(wages).reduce((sum, yuan) => sum + yuan * 100, 0))

beforeEach(async () => {
  guard = await hire({ name: '老马', monthly_salary: 6000 })
  clerk = await hire({ name: '小陈', monthly_salary: 6200 })
  packer = await hire({ name: '小李', daily_salary: 200 })
  cutter = await hire({ name: '阿强' })
  admin = await hire({ name: '行政', monthly_salary: 6200 })
  await put(`/factory/staff/${admin.id}`, { factory_role: 'admin' })
  ;({ id: product_id } = await post('/factory/products', { name: '垫片', unit: '个', unit_price: 0.5 }))
  ;({ id: tier_id } = await post('/salary-rate/tiers', { tier_name: '普工' }))
  await post('/salary-rate/bindings', { user_id: cutter.id, tier_id })
  await post('/salary-rate/tier-prices', { product_id, prices: [{ tier_id, unit_price: 0.6 }] })
  // The output is recorded at 21:00, within these hours, so the cutter earns 20 for each of his
  // days. The packer records no output and gets no allowance.
  const night = { name: '夜班补贴', start_time: '20:00', end_time: '06:00', amount: 20 }
  ;({ id: allowance } = await post('/factory/allowances', night))
  await put('/attendance/settings/enabled', { enabled: true })
  await put('/attendance/rules', { late_fine: 10, absent_fine: 50, work_days: '1234567' })
  // The guard loses his wage on the day before November, so neither of the compared months has any
  // pay for him.
  at('2027-10-31 18:00')
  await put(`/factory/staff/${guard.id}`, { monthly_salary: 0 })
  // One day in the month that gets settled and two in the month that stays open.
  for (const day of ['2027-11-08', '2027-12-03', '2027-12-04']) {
    at(`${day} 09:00`)
    await dataOf(packer.request('POST', '/attendance/punch-in'))
    await dataOf(cutter.request('POST', '/attendance/punch-in'))
    at(`${day} 21:00`)
    await dataOf(cutter.request('POST', '/factory/records', { product_id, quantity: 301 }))
  }
  at('2027-12-05 09:00')
  await settleMonth(boss, '2027-11')
  // The tests begin here unless they move the clock, so changes made now fall on January 2 and
  // corrections can reach back over January 1 as well.
  at('2028-01-02 09:00')
})

/**
 * Functions rather than finished requests, because the ids they use are set in beforeEach, after
 * this table has been built.
 */
const TYPED: [name: string, type: () => Promise<unknown>][] = [
  ['月薪 for somebody who was away', () => put(`/factory/wages/${guard!.id}`, { monthly_salary: 6000 })],
  ['日薪 for him', () => put(`/factory/wages/${guard!.id}`, { daily_salary: 210 })],
  ['a raise', () => put(`/factory/staff/${clerk!.id}`, { monthly_salary: 9000 })],
  ['日薪 in place of the piece', () => put(`/factory/wages/${cutter!.id}`, { daily_salary: 300 })],
  ['the piece in place of 日薪', () => put(`/factory/wages/${packer!.id}`, { daily_salary: 0 })],
  [
    '满勤奖',
    () =>
      put('/factory/config', { updates: { full_attendance_enabled: '1', full_attendance_bonus: '5000' } }),
  ],
  ['满勤天数', () => put('/factory/config', { updates: { full_attendance_days: '22' } })],
  [
    'a new allowance',
    () => post('/factory/allowances', { name: '高温', start_time: '08:00', end_time: '23:00', amount: 33 }),
  ],
  ['a dearer allowance', () => put(`/factory/allowances/${allowance}`, { amount: 200, start_time: '22:00' })],
  [
    'an allowance switched off',
    () => put('/factory/config', { updates: { [`allowance_${allowance}`]: '0' } }),
  ],
  [
    'fines and working days',
    () => put('/attendance/rules', { late_fine: 1, absent_fine: 9, work_days: '12' }),
  ],
  ['a price', () => put(`/factory/products/${product_id}`, { unit_price: 5 })],
  [
    'a price of a tier',
    () => post('/salary-rate/tier-prices', { product_id, prices: [{ tier_id, unit_price: 6 }] }),
  ],
  ['a tier with a wage', () => put(`/salary-rate/tiers/${tier_id}`, { daily_wage: 400 })],
  ['another tier', () => post('/salary-rate/bindings', { user_id: packer!.id, tier_id })],
  ['an allowance taken away', () => dataOf(boss('DELETE', `/factory/allowances/${allowance}`))],
]

it('keeps the wages of past months after changes on the first days of a month, until a correction is requested', async () => {
  const before = await months()
  // 小陈 has 6200 less one absence at 50. 小李 has two days at 200 less two late fines of 10. 阿强 has
  // 602 pieces at 0.60, which is 361.2, plus two allowances of 20 less two late fines of 10. 行政
  // has no fine.
  expect(before[1]).toEqual({ 小陈: 6150, 小李: 380, 阿强: 381.2, 行政: 6200 })
  // The changes pile up, because nothing is reset between them. The name is part of the comparison
  // so that a failure tells which change caused it.
  for (const [name, type] of TYPED) {
    await type()
    expect([name, await months()]).toEqual([name, before])
  }
  for (const of of ['prices', 'wages', 'allowances', 'attendance', 'fines']) {
    const former = async () => (await dataOf(boss('GET', `/factory/former-pay?of=${of}`))).list as Fields[]
    const [slip] = await former()
    expect([of, slip]).toEqual([of, expect.objectContaining({ until: expect.stringMatching(/^202/) })])
    // Both months count, because a correction may also cover January 1.
    const sums = async () => total(await report('2027-12')) + total(await report('2028-01'))
    const sum = await sums()
    // The second press repeats the request with the same key. It must find nothing left to
    // correct, or the sum below would be off.
    for (let press = 0; press < 2; press++) await post('/factory/former-pay/replace', { of, ...slip })
    expect([of, await sums()]).toEqual([of, sum + Math.round(Number(slip!.difference) * 100)])
    expect((await former()).map(({ key }) => key)).not.toContain(slip!.key)
  }
  // Five kinds of correction have been applied by now, and the settled month must not have moved.
  expect(await report('2027-11')).toEqual(before[0])
})

it('pays a returning worker’s wage from that day, and for open months only when a correction is requested', async () => {
  await put(`/factory/wages/${guard!.id}`, { monthly_salary: 6200 })
  const wage = async () => [(await report('2027-12'))['老马'], (await report('2028-01'))['老马']]
  // The new wage starts on January 2, so January pays 30 of 31 days: 6200 / 31 * 30 = 6000.
  // December still has no row for him.
  expect(await wage()).toEqual([undefined, 6000])
  const { list } = await dataOf(boss('GET', `/factory/former-pay?of=wages&user_id=${guard!.id}`))
  // The difference is 6150 for December, which is 6200 less an absence at 50, plus 200 for January
  // 1.
  expect(list).toMatchObject([{ from: '2027-12-01', until: '2028-01-01', was: '计件', difference: 6350 }])
  await post('/factory/former-pay/replace', { of: 'wages', ...list[0] })
  expect(await wage()).toEqual([6150, 6200])
})

it('judges an absence on the last day of a month by the rules of that day', async () => {
  // Turns the clock back from January 2, so that the last day of December has punches too.
  at('2027-12-31 09:00')
  for (const { request } of [packer!, cutter!]) await dataOf(request('POST', '/attendance/punch-in'))
  at('2028-01-02 08:00')
  await put('/attendance/rules', { absent_fine: 500, work_days: '1' })
  await dataOf(packer!.request('POST', '/attendance/punch-in'))
  // Two absences at the old fine of 50 come off 6200. The fine of 500 was entered before the punch
  // of January 2, but must not reach back to December 31.
  expect((await report('2027-12'))['小陈']).toBe(6100)
})

it('keeps the day’s percentage for defective output after an edit, until a correction is requested', async () => {
  at('2027-12-04 22:00')
  await put(`/factory/products/${product_id}`, { defective_settle_pct: 50 })
  const output = { product_id, quantity: 100, quality: 'defective' }
  const { id } = await dataOf(cutter!.request('POST', '/factory/records', output))
  at('2028-01-02 09:00')
  const wage = async () => (await report('2027-12'))['阿强']
  // 100 defective pieces at half of 0.60 add 30 to the 381.2 from the setup.
  expect(await wage()).toBe(411.2)
  await put(`/factory/products/${product_id}`, { defective_settle_pct: 100 })
  await put(`/factory/records/${id}`, { quantity: 200 })
  // The edited record has 200 pieces, still at 50%, and adds 60. The full price would have added
  // 120.
  expect(await wage()).toBe(441.2)
  const { list } = await dataOf(boss('GET', '/factory/former-pay?of=prices'))
  expect(list).toMatchObject([{ was: '¥0.60/个，次品 50%', now: '¥0.60/个，次品 100%', difference: 60 }])
  await post('/factory/former-pay/replace', { of: 'prices', ...list[0] })
  await put(`/factory/records/${id}`, { quantity: 100 })
  // Equal to the sum before the correction, but reached differently: 100 pieces at the full 0.60
  // add 60. The edit therefore has to keep the corrected percentage.
  expect(await wage()).toBe(441.2)
})

it('pays a first wage from the day of joining', async () => {
  const { id } = await hire({ name: '小周' })
  at('2028-01-12 09:00')
  await put(`/factory/wages/${id}`, { monthly_salary: 3100 })
  // He joined on January 2 and got his wage on January 12. Thirty days of 31 are paid, not twenty:
  // 3100 / 31 * 30 = 3000.
  expect((await report('2028-01'))['小周']).toBe(3000)
})

it('refuses changes to general terms that raise the user’s own wages', async () => {
  const own: TestRequest = admin!.request
  const updates = { full_attendance_enabled: '1', full_attendance_bonus: '5000' }
  expect(await own('PUT', '/factory/config', { updates })).toMatchObject({ status: 403 })
  // The same endpoint accepts a setting that doesn't raise his pay, so the refusal above depends
  // on what is changed.
  await dataOf(own('PUT', '/factory/config', { updates: { quality_enabled: '1' } }))
  expect(await own('GET', '/factory/former-pay?of=attendance')).toMatchObject({ status: 403 })

  // The boss raises the tier price tenfold, which leaves a correction open that would raise the
  // cutter's own wages.
  await post('/salary-rate/tier-prices', { product_id, prices: [{ tier_id, unit_price: 6 }] })
  const permissions = ['salary.rate.manage', 'product.manage']
  await post(`/factory/permissions/${cutter!.id}`, { permissions })
  const share = { defective_settle_pct: 100 }
  expect(await cutter!.request('PUT', `/factory/products/${product_id}`, share)).toMatchObject({
    status: 403,
    message: '自己的次品工价要由上级决定',
  })
  const priced = { name: '新件', unit: '个', unit_price: 5000 }
  expect(await cutter!.request('POST', '/factory/products', priced)).toMatchObject({
    status: 403,
    message: '自己的计件单价要由上级决定',
  })
  // Without a price the new product can't raise his wages, so he may add it.
  await dataOf(cutter!.request('POST', '/factory/products', { ...priced, unit_price: 0 }))
  const { list } = await dataOf(cutter!.request('GET', '/factory/former-pay?of=prices'))
  const tap = { of: 'prices', ...list[0] }
  expect(await cutter!.request('POST', '/factory/former-pay/replace', tap)).toMatchObject({ status: 403 })
  // `replace` compares the wages after recalculating them, so this also checks that a refused
  // correction leaves no trace.
  expect((await report('2027-12'))['阿强']).toBe(381.2)
})
