/*
 * Drives the factory API over requests from two accounts, a boss and a worker, and checks stock,
 * recipes, pay and work tickets by what later requests return. Setup hangs on beforeAll, so it
 * runs once and the tests share the data that earlier ones wrote. The stock test therefore
 * compares with amounts read at its start. Three of the tests end with a request from the worker
 * that must be answered with 403.
 */
import { beforeAll, expect, it } from 'vitest'
import type { Fields } from '../../../database'
import { serveTests } from '../../../testService'

const { as } = serveTests(beforeAll)
const [boss, worker] = [as('13800000002'), as('13800000003')]

/**
 * Asks for the inventory again on each call, so a result is never stale. Finished products are
 * looked up by material_id too, and an id without a row makes the test throw.
 */
const stockOf = async (id: number) => {
  const { list } = (await boss('GET', '/factory/inventory')).data
  return list.find((row: Fields) => row.material_id === id).quantity
}

it('moves the stock once per batch, even if the response is lost', async () => {
  const [template] = (await boss('GET', '/bom/templates?keyword=角码')).data.list
  const ids = [template.material_id, template.items[0].product_id] as const
  // Returns the amounts in the order of ids: the material used first, then the product made.
  const held = () => Promise.all(ids.map(stockOf))
  const [steel, angles] = await held()
  const batch = { bom_id: template.id, quantity: 2.5 }
  // The key is a parameter apart from the body, so a test can repeat a request exactly or send a
  // new one.
  const send = (key: string, quantity = 2.5) =>
    boss('POST', '/factory/production/batch', { ...batch, quantity }, { 'idempotency-key': key })
  const first = (await send('batch-1')).data
  expect(first.total_items).toBe(2)
  // A repeat with the same key must return the first batch, not book a second one.
  expect((await send('batch-1')).data.batch_no).toBe(first.batch_no)
  // Two requests were sent but one batch counts: 2.5 × 100 = 250 of steel out and 2.5 × 1600 =
  // 4000 angles in.
  expect(await held()).toEqual([steel - 250, angles + 4000])
  // A new key makes this a new batch. It fails for lack of stock, and the next check proves that
  // neither amount moved.
  expect((await send('batch-2', 100_000)).message).toContain('库存不足')
  expect(await held()).toEqual([steel - 250, angles + 4000])
  expect((await worker('GET', '/bom/templates')).status).toBe(403)
})

it('corrects a recipe by the actual consumption', async () => {
  const products = (await boss('GET', '/factory/products')).data.list as (Fields & { id: number })[]
  const hinge = products.find(({ name }) => name === '不锈钢合页 4寸')!
  const other = products.find(({ name }) => name === '加厚角码 30×30')!
  const plan = async () =>
    (await boss('GET', `/factory/recipe-consumption/plan?product_id=${hinge.id}&metric=mean3&periods=3`)).data
  const line = async (name: string) =>
    (await plan()).materials.find(({ materialName }: Fields) => materialName === name)
  const rivets = await line('铆钉')
  expect(rivets).toMatchObject({ recipeQuantity: 2, needsCorrection: true, direction: 'up', shared: true })
  // One digit of precision accepts a difference below 0.05, so roughly 1.10 to 1.20 passes.
  expect(rivets.ratio).toBeCloseTo(1.15, 1)
  for (const { startQty, inboundQty, endQty, consumed } of rivets.monthly)
    expect(startQty + inboundQty - endQty).toBeCloseTo(consumed, 2)

  const item = { item_id: rivets.itemId, material_id: rivets.materialId, quantity: rivets.suggestedQuantity }
  const apply = (product_id: number) =>
    boss('POST', '/factory/recipe-consumption/apply', { product_id, items: [item] })
  // The item belongs to the hinge's recipe, so another product can't change it. This goes first:
  // had it been applied anyway, the next call would find nothing left to update.
  expect((await apply(other.id)).status).toBe(400)
  expect((await apply(hinge.id)).data.updated).toHaveLength(1)
  // The recipe already holds the suggested quantity, so applying it again updates nothing.
  expect((await apply(hinge.id)).data.updated).toEqual([])
  expect(await line('铆钉')).toMatchObject({
    recipeQuantity: rivets.suggestedQuantity,
    needsCorrection: false,
  })
})

it('shows the boss unequal pay for the same work, and the audit log', async () => {
  const { list } = (await boss('GET', '/factory/staff/pay-equity')).data
  expect(list.length).toBeGreaterThan(3)
  for (const { price_spread, min_price, max_price, workers } of list) {
    expect(price_spread).toBeCloseTo(max_price - min_price, 4)
    expect(workers.length).toBeGreaterThan(1)
  }
  const spreads = list.map(({ price_spread }: { price_spread: number }) => price_spread)
  // toSorted returns a copy. An in-place sort would compare the array with itself and pass in any
  // order.
  expect(spreads).toEqual(spreads.toSorted((a: number, b: number) => b - a))

  await boss('POST', '/factory/customers', { name: '新门业' })
  const logs = (await boss('GET', '/factory/audit-logs?page=1&limit=50&module=客户')).data
  // The customer was added just before, so its entry must come first in the log.
  expect(logs.list[0]).toMatchObject({ module: '客户', action: '新增新门业', user_name: '周建国' })
  expect((await worker('GET', '/factory/audit-logs')).status).toBe(403)
})

it('creates one work ticket per report, which shows the corrected pay', async () => {
  const [product] = (await boss('GET', '/factory/products')).data.list
  const made = (await worker('POST', '/factory/records', { product_id: product.id, quantity: 7 })).data
  // Takes the date from the saved record, so the range fits whatever day the service works with.
  const days = { dateFrom: made.work_date, dateTo: made.work_date }
  const tickets = async (more = '') =>
    (
      await boss(
        'GET',
        `/factory/tickets?pageSize=100&dateFrom=${days.dateFrom}&dateTo=${days.dateTo}${more}`,
      )
    ).data
  const generate = async () => (await boss('POST', '/factory/tickets/generate', days)).data.count
  expect((await tickets()).total).toBe(0)
  const count = await generate()
  expect(count).toBeGreaterThan(0)
  // Every report of that day has its ticket by now, so a second run creates none.
  expect(await generate()).toBe(0)

  const before = await tickets()
  expect([before.total, before.pendingCount]).toEqual([count, count])
  // A ticket carries the id of its report, which is why made.id also works for printing below.
  const ofMade = ({ list }: { list: Fields[] }) => list.find(({ id }) => id === made.id)
  expect(ofMade(before)).toMatchObject({ quantity: 7, status: 'pending' })
  await boss('PUT', `/factory/records/${made.id}`, { quantity: 9 })
  expect(ofMade(await tickets())).toMatchObject({ quantity: 9, ticket_no: ofMade(before)!.ticket_no })

  // Printing a ticket again must succeed as well, and the counts below must drop by one, not two.
  for (const _ of [1, 2])
    expect((await boss('PUT', '/factory/tickets/batch-print', { ids: [made.id] })).status).toBe(200)
  const printed = await tickets('&status=printed')
  // The pending count follows the status filter, so it is 0 among printed tickets.
  expect([printed.total, printed.pendingCount]).toEqual([1, 0])
  expect(printed.sumAmount).toBe(Number(ofMade(printed)!.amount).toFixed(2))
  expect((await tickets()).pendingCount).toBe(count - 1)
  expect((await worker('GET', '/factory/tickets')).status).toBe(403)
})
