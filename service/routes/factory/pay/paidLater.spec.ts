/*
 * Checks which month pays for work that is reported, priced or corrected after its own month was
 * approved. The tests share a pattern: earn something in March 2027, settle that month, move the
 * clock, change something, and read the later month. The approved month has to keep its figures,
 * while the next open one takes the difference. The last test checks the same freeze for the rate
 * shown to the worker.
 */
import { beforeEach, expect, it } from 'vitest'
import type { Fields } from '../../../database'
import { serveTests, settleMonth } from '../../../testService'

/**
 * The setup runs before each test, so each starts on this day, and the dates set by `at` don't
 * reach the next test.
 */
const { as, at, hire } = serveTests(beforeEach, '2027-03-20 08:00')
const boss = as('13800000002')

it('pays work after the approval with the next month, even if the worker has left', async () => {
  const { id, request: packer } = await hire(boss, { name: '小顾', daily_salary: 205.5 })
  const punch = async () => expect((await packer('POST', '/attendance/punch-in', {})).message).toBe('ok')
  const ownStatement = async (month: string) =>
    (await boss('GET', `/factory/salaries?month=${month}`)).data.list.find(
      ({ user_id }: Fields) => user_id === id,
    )
  // One day's attendance earns the whole daily wage of 205.5, which the approval then fixes for
  // March.
  await punch()
  await settleMonth(boss, '2027-03')
  expect(await ownStatement('2027-03')).toMatchObject({ total_amount: 205.5 })

  at('2027-03-22 08:00')
  // This day is in March too, but March is already approved. It has to appear in April, although
  // he leaves before April begins.
  await punch()
  expect((await boss('POST', '/exits', { user_id: id })).message).toBe('ok')
  at('2027-04-05 08:00')
  await boss('POST', '/factory/salaries/generate', { month: '2027-04' })
  expect(await ownStatement('2027-04')).toMatchObject({ name: '小顾', total_amount: 205.5 })
  const report = (await boss('GET', '/salary/report?month=2027-04')).data.list
  expect(report.find(({ user_id }: Fields) => user_id === id)).toMatchObject({ actual: 205.5 })
})

it('pays a worker who punched in after his recorded last day', async () => {
  at('2027-01-10 08:00')
  const { id, request: packer } = await hire(boss, { name: '小顾', daily_salary: 205.5 })
  // The exit below is dated 20 January, two months before this punch. The day worked counts, not
  // the recorded last day.
  at('2027-03-20 08:00')
  expect((await packer('POST', '/attendance/punch-in', {})).message).toBe('ok')
  expect((await boss('POST', '/exits', { user_id: id, date: '2027-01-20' })).message).toBe('ok')
  await boss('POST', '/factory/salaries/generate', { month: '2027-03' })
  const { list } = (await boss('GET', '/factory/salaries?month=2027-03&pageSize=100')).data
  expect(list.find(({ user_id }: Fields) => user_id === id)).toMatchObject({ total_amount: 205.5 })
  expect((await packer('GET', '/bookkeeping/list?month=2027-03')).data.month_income).toBe(205.5)
})

it('pays unpriced work of an approved month once, with the next month, after its price is set', async () => {
  const worker = as('13800000003')
  const product = { name: '新件', unit: '个', unit_price: 0, product_type: 'finished' }
  const { id: product_id } = (await boss('POST', '/factory/products', product)).data
  // Work at 23:30 also earns a night allowance. It is paid with March although the pieces have no
  // price yet.
  const night = { work_date: '2027-03-18', work_time: '2027-03-18T23:30' }
  const record = (await worker('POST', '/factory/records', { product_id, quantity: 100, ...night })).data
  expect(record).toMatchObject({ amount: 0, salary_month: '2027-03' })
  await settleMonth(boss, '2027-03')
  const paid = async (month: string): Promise<Fields> =>
    (await boss('GET', `/salary/report?month=${month}`)).data.list.find(
      ({ user_id }: Fields) => user_id === record.user_id,
    )
  // Kept whole, so that the comparisons below notice a change in any field of the settled month.
  const settled = await paid('2027-03')

  at('2027-06-05 08:00')
  const tiers: Fields[] = (await boss('GET', '/factory/salary-tiers')).data.list
  // The first price pays 100 × 0.5 = 50. The second would give 80, but the amount stays at 50. It
  // belongs to April, the month after the settled one, even though it is June by now. A `bonus` of
  // 0 shows that the night allowance isn't paid twice.
  for (const unit_price of [0.5, 0.8]) {
    const prices = tiers.map(({ id }) => ({ tier_id: id, unit_price }))
    expect((await boss('POST', '/salary-rate/tier-prices', { product_id, prices })).message).toBe('ok')
    expect(await paid('2027-03')).toEqual(settled)
    expect(await paid('2027-04')).toMatchObject({ piece_amount: 50, bonus: 0 })
  }
  // Deleting the record also takes back the night allowance that the settled month has paid. Entering it
  // again restores the allowance.
  const income = { amount: 100, year: 2027, month: 4, description: '加班', user_ids: [record.user_id] }
  // Gives April an income of 100, from which the allowance can be taken back: 100 - 20 = 80.
  expect((await boss('POST', '/salary/other-income/batch', income)).message).toBe('ok')
  await boss('DELETE', `/factory/records/${record.id}`, { reason: '错' })
  expect(await paid('2027-03')).toEqual(settled)
  expect(await paid('2027-04')).toMatchObject({ piece_amount: 0, bonus: 100, deduction: 20, actual: 80 })
  // Ten pieces at the first price of 0.5 add 5, where 0.8 would add 8. With the deduction gone,
  // the month comes to 105.
  await boss('POST', '/factory/records', { product_id, quantity: 10, user_id: record.user_id, ...night })
  expect(await paid('2027-04')).toMatchObject({ piece_amount: 5, bonus: 100, deduction: 0, actual: 105 })
})

it('doesn’t pay a by-product of a settled month again when its report is corrected', async () => {
  const worker = as('13800000003')
  const store = (await boss('GET', '/factory/warehouses')).data.list[0].id as number
  const waste = (await boss('POST', '/factory/products', { name: '新废料', unit: '个', unit_price: 0.5 }))
    .data
  // Each piece yields half a by-product, so 100 pieces bring 50 of them at 0.5 yuan, work that
  // belongs to March. The piece itself has no price until April.
  const output = { product_id: waste.id, quantity: 0.5, unit: '个', warehouse_id: store, payable: true }
  const recipe = { name: '新件', unit: '个', product_type: 'finished', unit_price: '0', pricing: [] }
  const wizard = await boss('POST', '/factory/product-wizard', { ...recipe, output_items: [output] })
  const product_id = wizard.data.id as number
  const record = (await worker('POST', '/factory/records', { product_id, quantity: 100 })).data
  await settleMonth(boss, '2027-03')

  at('2027-04-05 08:00')
  await boss('PUT', `/factory/products/${waste.id}`, { unit_price: 0.8 })
  await boss('PUT', `/factory/products/${product_id}`, { unit_price: 2 })
  const pieces = async () =>
    (await boss('GET', '/salary/report?month=2027-04')).data.list.find(
      ({ user_id }: Fields) => user_id === record.user_id,
    )?.piece_amount
  // Only the new price of the piece counts: 100 × 2 = 200, without the 50 by-products of March.
  expect(await pieces()).toBe(200)
  // Ten more pieces with five more by-products, at the former price of the by-product.
  await boss('PUT', `/factory/records/${record.id}`, { quantity: 110 })
  // 110 × 2 = 220, and 5 × 0.5 = 2.5 for the added by-products. At the new price of 0.8 it would
  // be 224.
  expect(await pieces()).toBe(222.5)
  await boss('PUT', `/factory/records/${record.id}`, { quantity: 90 })
  // 90 × 2 = 180. The five by-products fewer don't lower this field.
  expect(await pieces()).toBe(180)
})

it('shows a former worker his pay when his work gets a price months later', async () => {
  const { id, request: worker } = await hire(boss)
  const product = { name: '新件', unit: '个', unit_price: 0, product_type: 'finished' }
  const { id: product_id } = (await boss('POST', '/factory/products', product)).data
  expect((await worker('POST', '/factory/records', { product_id, quantity: 100 })).message).toBe('ok')
  await boss('POST', '/exits', { user_id: id })
  // Settling April as well leaves May as the first open month, so the 100 pieces at 0.5 have to
  // appear there.
  for (const month of ['2027-03', '2027-04']) {
    at(`${month}-28 08:00`)
    await settleMonth(boss, month)
  }
  at('2027-05-10 08:00')
  await boss('PUT', `/factory/products/${product_id}`, { unit_price: 0.5 })
  expect((await worker('GET', '/bookkeeping/list?month=2027-05')).data.month_income).toBe(50)
})

it('shows the rate that an open statement is calculated with, and keeps it after the approval', async () => {
  const { id, request: guard } = await hire(boss, {
    name: '老马',
    salary_type: 'monthly',
    monthly_salary: 4800,
  })
  expect((await guard('POST', '/attendance/punch-in', {})).message).toBe('ok')
  await boss('POST', '/factory/salaries/generate', { month: '2027-03' })
  const setSalary = async (monthly_salary: number) => {
    expect((await boss('PUT', `/factory/staff/${id}`, { monthly_salary })).message).toBe('ok')
  }
  const shownSalary = async () =>
    (await guard('GET', '/salary/my-salary?month=2027-03')).data.rate_snapshot.monthly_salary
  // The statement already exists but isn't approved, so it has to follow the raise from 4800 to
  // 6000. The raise to 7000 comes after the approval and must not show.
  await setSalary(6000)
  expect(await shownSalary()).toBe(6000)
  await settleMonth(boss, '2027-03')
  await setSalary(7000)
  expect(await shownSalary()).toBe(6000)
})
