/*
 * Exercises the tier endpoints over a test service that is set up once, so what one test changes
 * is still there for the next. The requests come from one account, and the tiers and the factory's
 * address are looked up before the first test.
 */
import { beforeAll, expect, it } from 'vitest'
import type { Fields } from '../../../database'
import { serveTests } from '../../../testService'

const boss = serveTests(beforeAll).as('13800000002')
let path: string
let tiers: { id: number }[]
beforeAll(async () => {
  const { list } = (await boss('GET', '/factory/salary-tiers')).data
  tiers = list
  path = `/factory/${list[0].factory_id}/salary-tiers`
})

const peopleIn = async (tier: number): Promise<number[]> =>
  (await boss('GET', `${path}/${tier}/employees`)).data.list.map(({ id }: Fields) => id)
const bind = (tier: number, user_ids: number[], headers = {}) =>
  boss('POST', `${path}/${tier}/bind-employees`, { tier_id: tier, user_ids }, headers)

it('keeps later changes when a delayed list of people arrives', async () => {
  const [from, to] = [tiers[1]!.id, tiers[2]!.id]
  const before = await peopleIn(from)
  const [stays, moved, newcomer] = [before[0]!, before[1]!, (await peopleIn(to))[0]!]
  // A minute back puts this time before both bindings below, so they count as newer than the
  // delayed list.
  const entered = Date.now() - 60_000
  await bind(to, [...(await peopleIn(to)), moved])
  await bind(from, [...(await peopleIn(from)), newcomer])

  // Entered before both changes but sent after them, this list would remove everyone but two.
  await bind(from, [stays, moved], { entered_at: String(entered) })
  expect((await peopleIn(from)).sort()).toEqual([stays, newcomer].sort())
  expect(await peopleIn(to)).toContain(moved)
})

it('keeps the price’s unit when only the amount changes', async () => {
  const tier_id = tiers[0]!.id
  const { list: products } = (await boss('GET', '/factory/products')).data
  const { id: product_id } = products.find(({ unit }: Fields) => unit === '千克')
  const TON = 2
  const prices = [{ tier_id, unit_price: 900, rate_unit_id: TON }]
  await boss('POST', '/salary-rate/tier-prices', { product_id, prices })
  // The entry carries no rate_unit_id, so setTierPrice takes the unit from the stored price.
  // Without that, 950 per 吨 would turn into 950 per 千克, the product's own unit.
  const { list } = (
    await boss('PUT', `${path}/${tier_id}/prices`, { prices: [{ id: product_id, unit_price: 950 }] })
  ).data
  const row = list.find(({ id }: Fields) => id === product_id)
  expect(row).toMatchObject({ unit_price: 950, rate_unit_id: TON, priced_unit: '吨' })
})
