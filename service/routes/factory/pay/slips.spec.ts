/*
 * Runs a factory through its API, with a clock that the tests move, and compares the wages with
 * amounts calculated by hand. The tests of corrections change a price, wage, fine or allowance,
 * read the offers from former-pay and send one back to have the former amount replaced. Until
 * then, work already done keeps the amount that applied to it. Settled months keep what they paid
 * even after a replacement. The clock has to be moved before the request that it is meant to date,
 * so the order of the calls is part of each calculation.
 */
import { beforeEach, expect, it } from 'vitest'
import type { Fields } from '../../../database'
import { useTestFactory, dataOf, settleMonth } from '../../../testService'

/** A new factory in March 2027, which has 31 days. Its boss makes mistakes in prices and wages. */
const { boss, at, hire } = useTestFactory(beforeEach, '2027-03-01 07:00')

/**
 * Reads the preview, so a test can ask for the total after each change without settling the month
 * first.
 */
const pay = async (id: number, month = '2027-03') =>
  (await dataOf(boss('GET', `/factory/salaries/preview?user_id=${id}&month=${month}`))).total_amount
/**
 * Keyed by worker, so a comparison with toEqual also fails if somebody else gets a statement for
 * the month.
 */
async function settle(month: string) {
  const rows = await settleMonth(boss, month)
  return Object.fromEntries(rows.map((row) => [row.user_id, row.net_amount]))
}

it('pays the last wage that was entered, and piecework after it was cleared', async () => {
  const guard = await hire({ monthly_salary: 4800, daily_salary: 0 })
  const daily = await hire({ monthly_salary: 0, daily_salary: 200 })
  const view = async () => {
    const { list } = await dataOf(boss('GET', '/factory/staff'))
    return list
      .filter(({ id }: Fields) => id === guard.id || id === daily.id)
      .map(({ salary_type, monthly_salary, daily_salary }: Fields) => [
        salary_type,
        monthly_salary,
        daily_salary,
      ])
  }
  // The kind of pay follows from the wage that is not zero. The unused wage was entered as 0 and
  // is read back as null.
  expect(await view()).toEqual([
    ['monthly', 4800, null],
    ['daily', null, 200],
  ])
  const { factory_id } = (await dataOf(boss('GET', '/factory/staff'))).list[0]
  const fixed = await dataOf(boss('GET', `/factory/${factory_id}/fixed-salary-employees`))
  // A daily wage counts as a fixed salary here too, so the piecework test below is about people
  // who are missing from this list.
  expect(fixed.list.map(({ id }: Fields) => id)).toEqual([guard.id, daily.id])

  for (const day of ['01', '02']) {
    at(`2027-03-${day} 18:00`)
    const product = { name: `合页${day}`, unit: '个', unit_price: 0.5 }
    const { id: product_id } = await dataOf(boss('POST', '/factory/products', product))
    await dataOf(daily.request('POST', '/factory/records', { product_id, quantity: 100 }))
  }
  // The two reports make two days of work: 2 × 200 = 400. Their 200 pieces at ¥0.50 would pay 100,
  // which must not be added.
  expect([await pay(guard.id), await pay(daily.id)]).toEqual([4800, 400])
  // Two of 31 days have been worked.
  const { cost_labor } = await dataOf(boss('GET', '/reports-v2/overview?month=2027-03'))
  // The monthly wage counts for the days so far: 4800 × 2 / 31 = 309.68, plus 400 for the daily
  // worker.
  expect(cost_labor).toBe(709.68)

  // Monthly pay from the 11th on: 6200 × 21 / 31. The days before keep their daily wage.
  at('2027-03-11 09:00')
  await dataOf(boss('PUT', `/factory/staff/${daily.id}`, { monthly_salary: 6200, daily_salary: 0 }))
  expect(await pay(daily.id)).toBe(400 + 4200)
  // Ten of 31 days at 4800 until his wage ended.
  await dataOf(boss('PUT', `/factory/staff/${guard.id}`, { monthly_salary: 0, daily_salary: 0 }))
  expect(await pay(guard.id)).toBe(1548.39)
  // With both wages cleared the guard is paid by the piece, without a request that names the kind
  // of pay.
  expect(await view()).toEqual([
    ['piece', null, null],
    ['monthly', 6200, null],
  ])
})

it('pays piecework at the price of the wage tier, which never changes an agreed wage', async () => {
  const own = { name: '垫片', unit: '个', unit_price: 0.5 }
  const { id: product_id } = await dataOf(boss('POST', '/factory/products', own))
  const packers = { tier_name: '普工', daily_wage: 200, piece_rate: 1 }
  // Neither the piece rate nor the daily wage of the tier may show up in the totals: the presser
  // gets ¥0.50 for a piece, the product's own price, until the tier has a price for this product.
  const { id: tier_id, factory_id } = await dataOf(boss('POST', '/salary-rate/tiers', packers))
  // The packer's own daily wage is the same as the tier's.
  const people = [await hire(), await hire({ daily_salary: 200 }), await hire({ monthly_salary: 6200 })]
  const user_ids = people.map(({ id }) => id)
  const bind = (user_ids: number[]) =>
    dataOf(boss('POST', `/factory/${factory_id}/salary-tiers/${tier_id}/bind-employees`, { user_ids }))
  const price = (unit_price: number) =>
    dataOf(boss('POST', '/salary-rate/tier-prices', { product_id, prices: [{ tier_id, unit_price }] }))
  const raise = (daily_wage: number) => dataOf(boss('PUT', `/salary-rate/tiers/${tier_id}`, { daily_wage }))
  // Everybody makes 100 pieces a day, which pay the presser ¥50 or ¥80.
  const steps: [step: string, take: () => Promise<unknown>, presser: number, packer: number][] = [
    ['into the tier', () => bind(user_ids), 50, 200],
    ['its first price', () => price(0.8), 130, 400],
    ['its daily wage', () => raise(260), 210, 600],
    ['no price', () => price(0), 260, 800],
    ['out of the tier', () => bind([]), 310, 1000],
  ]
  for (const [index, [step, take, presser, packer]] of steps.entries()) {
    at(`2027-03-0${index + 1} 18:00`)
    // The change comes before the reports of its day. Earlier reports keep their price, or the
    // second total would be 160 instead of 130.
    await take()
    for (const { request } of people)
      await dataOf(request('POST', '/factory/records', { product_id, quantity: 100 }))
    const wages = await Promise.all(user_ids.map((id) => pay(id)))
    // The name of the step is compared along with the wages so that a failure shows which step it
    // belongs to.
    expect([step, ...wages]).toEqual([step, presser, packer, 6200])
  }
})

it('corrects a mistyped price, also for entries that arrive late, but never in an approved month', async () => {
  const worker = await hire()
  const product = { name: '垫片', unit: '个', unit_price: 0.5 }
  const { id: product_id } = await dataOf(boss('POST', '/factory/products', product))
  const tier = await dataOf(boss('POST', '/salary-rate/tiers', { tier_name: '普工' }))
  await dataOf(boss('POST', '/salary-rate/bindings', { user_id: worker.id, tier_id: tier.id }))
  const price = (unit_price: number) =>
    dataOf(
      boss('POST', '/salary-rate/tier-prices', { product_id, prices: [{ tier_id: tier.id, unit_price }] }),
    )
  // The header dates the entry in milliseconds, so that a report can arrive later than it was
  // made. Date.parse takes a moment without a zone as local time.
  const report = async (quantity: number, enteredAt?: string) => {
    const headers = enteredAt && { entered_at: String(Date.parse(enteredAt)) }
    await dataOf(worker.request('POST', '/factory/records', { product_id, quantity }, headers || {}))
  }
  await price(3.58)
  at('2027-03-31 18:00')
  await report(10)
  at('2027-04-01 09:00')
  expect(await settle('2027-03')).toEqual({ [worker.id]: 35.8 })
  await report(1000)
  at('2027-04-02 08:00')
  await price(0.358)
  await report(100)
  // The 1000 pieces of April 1 keep the mistyped price and pay 3580. The 100 pieces of April 2 pay
  // 35.80.
  expect(await pay(worker.id, '2027-04')).toBe(3615.8)

  const former = async () =>
    (await dataOf(boss('GET', `/factory/former-pay?of=prices&tier_id=${tier.id}`))).list
  const [slip, ...others] = await former()
  expect(others).toEqual([])
  // 1000 × (0.358 − 3.58) = −3222. The ten pieces of March had the same wrong price but are not
  // offered, because that month is settled.
  expect(slip).toMatchObject({ what: '1,000个', was: '¥3.58/个', now: '¥0.358/个', difference: -3222 })
  expect(slip).toMatchObject({ from: '2027-04-01', until: '2027-04-01', tier_name: '普工' })
  const put = { of: 'prices', ...slip }
  // The slip contains the price that the boss was shown. If it differs from the current one, the
  // request is refused, so nobody confirms an amount that he has not seen.
  const stale = await boss('POST', '/factory/former-pay/replace', { ...put, now: '¥0.3/个' })
  expect(stale.status).toBe(400)
  // Sent twice, as by a double click. The difference may be taken off once: 3615.80 − 3222 =
  // 393.80.
  for (let press = 0; press < 2; press++) await dataOf(boss('POST', '/factory/former-pay/replace', put))
  expect(await pay(worker.id, '2027-04')).toBe(393.8)
  expect(await former()).toEqual([])

  // Entered offline on the first, when the wrong price still applied.
  await report(500, '2027-04-01T17:00')
  // The replacement also holds for reports that arrive after it: 500 × 0.358 = 179 is added, not
  // 1790.
  expect(await pay(worker.id, '2027-04')).toBe(572.8)
  expect(await pay(worker.id, '2027-03')).toBe(35.8)
})

it('corrects a mistyped wage from the day on which it was entered', async () => {
  const clerk = await hire({ monthly_salary: 8000 })
  at('2027-03-31 18:00')
  await settle('2027-03')
  at('2027-04-10 09:00')
  await dataOf(boss('PUT', `/factory/staff/${clerk.id}`, { monthly_salary: 85000 }))
  at('2027-04-11 09:00')
  await dataOf(boss('PUT', `/factory/staff/${clerk.id}`, { monthly_salary: 8500 }))
  // 9 days at 8000, one at 85,000 and 20 at 8500, of 30.
  expect(await pay(clerk.id, '2027-04')).toBe(2400 + 2833.33 + 5666.67)
  const former = async () =>
    (await dataOf(boss('GET', `/factory/former-pay?of=wages&user_id=${clerk.id}`))).list
  // The latest period comes first. The wage of 8000 has applied since March 1, but its period
  // starts on April 1 because March is settled.
  const list = await former()
  expect(list.map(({ from, until, was }: Fields) => [from, until, was])).toEqual([
    ['2027-04-10', '2027-04-10', '月薪 ¥85,000.00'],
    ['2027-04-01', '2027-04-09', '月薪 ¥8,000.00'],
  ])
  await dataOf(boss('POST', '/factory/former-pay/replace', { of: 'wages', ...list[0] }))
  // The day at 85,000 now counts at 8500, like the 20 days after it: 8500 × 21 / 30 = 5950.
  expect(await pay(clerk.id, '2027-04')).toBe(2400 + 5950)
  // This slip was read before the other one was replaced and is still accepted, since its own
  // period and wages are unchanged. March keeps its 8000.
  await dataOf(boss('POST', '/factory/former-pay/replace', { of: 'wages', ...list[1] }))
  expect([await pay(clerk.id, '2027-04'), await pay(clerk.id)]).toEqual([8500, 8000])
  expect(await former()).toEqual([])

  // The corrected days now have the same wage, so a raise offers them in one line: 20 of 30 days.
  at('2027-04-21 09:00')
  await dataOf(boss('PUT', `/factory/staff/${clerk.id}`, { monthly_salary: 9000 }))
  const [raise, ...others] = await former()
  expect(raise).toMatchObject({ from: '2027-04-01', until: '2027-04-20', difference: 333.33 })
  expect(others).toEqual([])
  await dataOf(boss('POST', '/factory/former-pay/replace', { of: 'wages', ...raise }))
  expect([await pay(clerk.id, '2027-04'), await former()]).toEqual([9000, []])
})

it('leaves earlier months unchanged by a first wage, and offers to correct the open ones', async () => {
  await hire({ monthly_salary: 4800 })
  const clerk = await hire()
  at('2027-04-01 09:00')
  await settle('2027-03')
  at('2027-05-11 09:00')
  await dataOf(boss('PUT', `/factory/staff/${clerk.id}`, { monthly_salary: 6200 }))
  const wages = () => Promise.all(['03', '04', '05'].map((month) => pay(clerk.id, `2027-${month}`)))
  const offered = async () => {
    const { list } = await dataOf(boss('GET', `/factory/former-pay?of=wages&user_id=${clerk.id}`))
    return list as Fields[]
  }
  // 21 of 31 days. A correction is offered for April and the ten days before.
  expect(await wages()).toEqual([0, 0, 4200])
  // 6200 for April and 6200 × 10 / 31 = 2000 for the first ten days of May. Nothing is offered for
  // March, which is settled.
  expect(await offered()).toMatchObject([{ from: '2027-04-01', until: '2027-05-10', difference: 8200 }])
  await settle('2027-04')
  expect(await wages()).toEqual([0, 0, 4200])
  // Settling April takes its 6200 out of the offer. What is left are the 2000 for May, which
  // complete the full wage of 6200.
  const [slip] = await offered()
  expect(slip).toMatchObject({ from: '2027-05-01', difference: 2000 })
  await dataOf(boss('POST', '/factory/former-pay/replace', { of: 'wages', ...slip }))
  expect(await wages()).toEqual([0, 0, 6200])
})

it('keeps other tiers’ wages when the price of one tier is corrected', async () => {
  const product = { name: '垫片', unit: '个', unit_price: 0.5, defective_settle_pct: 50 }
  const { id: product_id } = await dataOf(boss('POST', '/factory/products', product))
  const [packer, cutter, newcomer] = [await hire(), await hire(), await hire()]
  for (const [{ id: user_id }, unit_price] of [[packer, 0.6] as const, [cutter, 0.8] as const]) {
    const { id: tier_id } = await dataOf(boss('POST', '/salary-rate/tiers', { tier_name: `${unit_price}元` }))
    await dataOf(boss('POST', '/salary-rate/bindings', { user_id, tier_id }))
    await dataOf(boss('POST', '/salary-rate/tier-prices', { product_id, prices: [{ tier_id, unit_price }] }))
  }
  at('2027-03-01 18:00')
  const made = { product_id, quantity: 100 }
  for (const { request } of [packer, cutter])
    await dataOf(request('POST', '/factory/records', { ...made, quality: 'defective' }))
  const wages = () => Promise.all([packer, cutter, newcomer].map(({ id }) => pay(id)))
  // Defective pieces pay half the tier's price: 100 × 0.60 × 50% = 30 and 100 × 0.80 × 50% = 40.
  expect(await wages()).toEqual([30, 40, 0])

  at('2027-03-02 08:00')
  // Both tiers have their own price, so the new ¥0.40 does not touch them, but the new share does.
  // The packer would get 60 × 80% = 48, which is 18 more, and the cutter 80 × 80% = 64, which is
  // 24 more.
  await dataOf(boss('PUT', `/factory/products/${product_id}`, { unit_price: 0.4, defective_settle_pct: 80 }))
  const offered = async () => (await dataOf(boss('GET', '/factory/former-pay?of=prices'))).list as Fields[]
  const [ofPacker, ofCutter] = await offered()
  expect([ofPacker!.difference, ofCutter!.difference]).toEqual([18, 24])
  await dataOf(boss('POST', '/factory/former-pay/replace', { of: 'prices', ...ofPacker }))
  expect(await wages()).toEqual([48, 40, 0])
  // Replacing the packer's pay must leave the cutter's offer exactly as it was.
  expect(await offered()).toEqual([ofCutter])
  // Made on March 1 by a worker without a tier, when the product still paid ¥0.50.
  const late = { entered_at: String(Date.parse('2027-03-01T18:30')) }
  await dataOf(newcomer.request('POST', '/factory/records', made, late))
  await dataOf(boss('POST', '/factory/former-pay/replace', { of: 'prices', ...ofCutter }))
  // The newcomer's 100 good pieces pay 50 at the former ¥0.50. The correction for the cutter's
  // tier, made after this report arrived, must not lower them to 40.
  expect(await wages()).toEqual([48, 64, 50])
})

it('corrects the price of an order for all its output', async () => {
  const worker = await hire()
  // The product has no price, so the wage can come from the order alone.
  const { id: product_id } = await dataOf(boss('POST', '/factory/products', { name: '支架', unit: '个' }))
  const plan = { product_id, target_quantity: 150, unit_price: 30, assignee_id: worker.id }
  const order = await dataOf(boss('POST', '/factory/dispatch-orders', plan))
  const path = `/factory/dispatch-orders/${order.id}`
  await dataOf(worker.request('POST', `${path}/accept`))
  const complete = async (quantity: number, enteredAt?: string) => {
    const headers = enteredAt && { entered_at: String(Date.parse(enteredAt)) }
    await dataOf(worker.request('POST', `${path}/complete`, { quantity }, headers || {}))
  }
  await complete(100)
  at('2027-03-02 08:00')
  await dataOf(boss('PUT', `${path}/price`, { unit_price: 3 }))
  await complete(50, '2027-03-01T18:00')
  // The new price covers the 100 pieces completed before it and the 50 that are dated before it
  // but arrive later: 150 × 3 = 450. At the old price the first 100 alone would pay 3000.
  expect(await pay(worker.id)).toBe(450)
})

it('lets the boss withdraw mistyped extra income until the month is approved', async () => {
  const people = [await hire({ monthly_salary: 4000 }), await hire({ monthly_salary: 4000 })]
  const user_ids = people.map(({ id }) => id)
  // A new key for each call makes equal bookings count as separate ones, which the two bookings of
  // 100 below rely on.
  const book = (amount: number) =>
    dataOf(
      boss(
        'POST',
        '/salary/other-income/batch',
        { amount, year: 2027, month: 3, description: '加班', user_ids },
        { 'idempotency-key': crypto.randomUUID() },
      ),
    )
  const booked = async () => (await dataOf(boss('GET', '/salary/other-income/booked?month=2027-03'))).list
  const withdraw = ({ ids }: Fields) => boss('POST', '/salary/other-income/withdraw', { ids })
  await book(5000)
  at('2027-03-02 08:00')
  await book(500)
  const [right, slip] = await booked()
  // The latest booking comes first. One booking has an id for each of the two people, and
  // withdrawing it needs both.
  expect([right.amount, slip.amount, slip.ids.length]).toEqual([500, 5000, 2])
  // The second request finds the income withdrawn already and must not change the wages again:
  // 4000 + 500 = 4500.
  for (let press = 0; press < 2; press++) await dataOf(withdraw(slip))
  expect([await pay(user_ids[0]!), await pay(user_ids[1]!)]).toEqual([4500, 4500])
  // Two equal amounts that arrive in the same second are withdrawn one by one.
  for (let count = 0; count < 2; count++) await book(100)
  await dataOf(withdraw((await booked())[0]))
  expect(await pay(user_ids[0]!)).toBe(4600)
  at('2027-03-31 18:00')
  await settle('2027-03')
  // Withdrawn bookings are gone from the list: one of the two over 100 is left, and none over
  // 5000. The others stay visible after the month is settled but are no longer open.
  expect(await booked()).toMatchObject([{ amount: 100 }, { amount: 500, is_open: false }])
  expect((await withdraw(right)).status).toBe(400)
})

it('corrects a mistyped fine and allowance, but never raises a fine afterwards', async () => {
  const worker = await hire({ daily_salary: 200 })
  await dataOf(boss('PUT', '/attendance/settings/enabled', { enabled: true }))
  await dataOf(boss('PUT', '/attendance/rules', { late_fine: 100 }))
  // The shift ends on the next day, as its start is later than its end. A report at 21:00 belongs
  // to the shift that began on the same day.
  const night = { name: '夜班补贴', start_time: '20:00', end_time: '06:00', amount: 300 }
  const { id } = await dataOf(boss('POST', '/factory/allowances', night))
  const { id: product_id } = await dataOf(boss('POST', '/factory/products', { name: '垫片', unit: '个' }))
  at('2027-03-02 09:00')
  await dataOf(worker.request('POST', '/attendance/punch-in'))
  at('2027-03-02 21:00')
  await dataOf(worker.request('POST', '/factory/records', { product_id, quantity: 1 }))
  const net = async () =>
    (await dataOf(worker.request('GET', '/salary/my-salary?month=2027-03'))).net_amount as number
  expect(await net()).toBe(200 + 300 - 100)

  at('2027-03-03 08:00')
  await dataOf(boss('PUT', '/attendance/rules', { late_fine: 10 }))
  await dataOf(boss('PUT', `/factory/allowances/${id}`, { amount: 30 }))
  // Entering new amounts does not change the day already worked. It takes the replacement of each
  // slip below to do that.
  expect(await net()).toBe(200 + 300 - 100)
  const former = async (of: string) => (await dataOf(boss('GET', `/factory/former-pay?of=${of}`))).list
  for (const [of, expected] of [
    ['fines', ['罚 ¥100.00', '罚 ¥10.00', 90]],
    ['allowances', ['每班 ¥300.00', '每班 ¥30.00', -270]],
  ] as const) {
    const [slip, ...others] = await former(of)
    expect([slip.was, slip.now, slip.difference, others]).toEqual([...expected, []])
    for (let press = 0; press < 2; press++)
      await dataOf(boss('POST', '/factory/former-pay/replace', { ...slip, of }))
    expect(await former(of)).toEqual([])
  }
  // Both replacements were sent twice and count once: the fine fell by 90 and the allowance by
  // 270.
  expect(await net()).toBe(200 + 30 - 10)
  // Going from 10 to 50 would cost the worker more for a day that is over, so no slip is offered
  // for it.
  await dataOf(boss('PUT', '/attendance/rules', { late_fine: 50 }))
  expect(await former('fines')).toEqual([])
})
