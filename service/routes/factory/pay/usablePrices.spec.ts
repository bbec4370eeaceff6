/*
 * Checks which prices can pay for a product's output, and what output earns when its unit and the
 * price's unit differ. The boss creates products and sets prices, the worker reports output, and
 * the amounts of the records show which price was used. The tests share one service, so each
 * creates its own product.
 */
import { afterEach, beforeAll, expect, it, vi } from 'vitest'
import type { Fields } from '../../../database'
import { serveTests } from '../../../testService'

const { as } = serveTests(beforeAll)
const [boss, worker] = [as('13800000002'), as('13800000003')]
let tiers: number[]

beforeAll(async () => {
  tiers = (await boss('GET', '/salary-rate/tiers')).data.list.map(({ id }: Fields) => id)
})
afterEach(() => vi.useRealTimers())

const create = (fields: Fields) => boss('POST', '/factory/products', fields)
/**
 * Sets the same price in every tier, so the result doesn't depend on the worker's tier.
 */
const price = (product_id: number, unit_price: number, rate_unit_id: number | null = null) => {
  const prices = tiers.map((tier_id) => ({ tier_id, unit_price, rate_unit_id }))
  return boss('POST', '/salary-rate/tier-prices', { product_id, prices })
}
const report = async (product_id: number, made: Fields) =>
  worker('POST', '/factory/records', { product_id, ...made })
const PIECE = 8

it('refuses a price by weight until the weight of one unit is known', async () => {
  const varnish = { name: '清漆', unit: '升', price_mode: 'per_weight', unit_price: 3 }
  expect((await create(varnish)).message).toBe('「清漆」按重量计价，请先填写每升的重量')
  const { id } = (await create({ ...varnish, default_weight_per_unit: 0.8 })).data
  // 9 − 1 = 8 net weight, at 0.8 per 升, makes 10 升, and 10 × 3 = 30.
  expect((await report(id, { gross_weight: 9, tare_weight: 1 })).data.amount).toBe(30)
})

it('ignores a price whose unit no longer fits, and pays the output by the next price', async () => {
  const { id } = (await create({ name: '边角', unit: '个' })).data
  await price(id, 2.5, PIECE)
  const countPricedTiers = async () => (await boss('GET', `/factory/products/${id}`)).data.priced_tiers
  expect(await countPricedTiers()).toBe(tiers.length)
  await boss('PUT', `/factory/products/${id}`, { unit: '千克' })
  expect(await countPricedTiers()).toBe(0)

  const { id: record, amount } = (await report(id, { quantity: 10 })).data
  expect(amount).toBe(0)
  expect((await price(id, 2.5, PIECE)).message).toContain('不能按')
  // A price applies from the moment it is set.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10 })
  // The explicit null clears the stored piece unit, so the price refers to 千克 and fits again. The
  // record that earned 0 is then paid 10 × 1.2 = 12.
  await price(id, 1.2)
  const { list } = (await worker('GET', '/factory/records')).data
  expect(list.find((row: Fields) => row.id === record).amount).toBe(12)
})

it('converts output to the product’s unit, or refuses it', async () => {
  const { id } = (await create({ name: '螺帽', unit: '千克', unit_price: 4 })).data
  // 500 克 are 0.5 千克, and 0.5 × 4 = 2.
  expect((await report(id, { quantity: 500, unit: '克' })).data).toMatchObject({ quantity: 0.5, amount: 2 })
  const boxes = await report(id, { quantity: 17, unit: '箱' })
  expect(boxes.message).toBe('「螺帽」按「千克」计量，不能按「箱」录入')
})
