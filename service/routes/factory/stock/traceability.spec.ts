/*
 * Drives the API of a test service through a small purchase, production and sale, then checks the
 * history shown for one of the two products made. The first half has hand-computable numbers, so
 * each amount can be followed back to its input. The second half pages through the longer history
 * of a product already in the test data and compares its entries with the sums. The calls build on
 * one another: materials before products, output before sales, and a sale before its return.
 */
import { expect, it } from 'vitest'
import type { ProductTrace } from '../../../../src/core/model/stock/traceability'
import { addDays, today } from '../../../clock'
import type { Fields } from '../../../database'
import { fenOf, sum } from '../../../fields'
import { createTestService } from '../../../testService'

it('shows a product’s purchases by its share, with its output and sales, and matching sums', async () => {
  const { as, close } = createTestService()
  const boss = await as('13800000002')
  const worker = await as('13800000003')
  const add = async (path: string, fields: Fields) => (await boss('POST', path, fields)).data.id as number
  const material_id = await add('/factory/materials', { name: '铜棒', unit: '千克' })
  const product = (name: string, quantity: number) =>
    add('/factory/product-wizard', {
      name,
      unit: '个',
      unit_price: 2,
      bom_items: [{ material_id, quantity, unit: '克' }],
    })
  // One piece takes 300 g or 100 g of the same bar. With 50 pieces of each, that is 15 kg and 5
  // kg, so the handle’s share is 15 / 20 = 75%.
  const [handle, hook] = [await product('铜把手', 300), await product('铜挂钩', 100)]
  await add('/factory/purchases', {
    material_id,
    product_name: '铜棒',
    quantity: 100,
    unit: '千克',
    unit_price: 60,
  })
  for (const product_id of [handle, hook])
    await worker('POST', '/factory/records', { product_id, quantity: 50 })
  // The adjustment below needs the warehouse in which the handles were stocked, so it is read from
  // their stock row.
  const { list: stock } = (await boss('GET', '/factory/inventory?keyword=铜把手')).data
  const { warehouse_id } = stock[0]
  const sale = { product_name: '铜把手', quantity: 20, unit: '个', unit_price: 45 }
  const sold = await add('/factory/sales', sale)
  await boss('POST', `/factory/sales/${sold}/return`, { return_qty: 5 })
  await boss('POST', '/factory/inventory/adjust', {
    warehouse_id,
    material_id: handle,
    quantity: -3,
    change_type: 'sales_out',
  })

  const trace = async (days = ''): Promise<ProductTrace> =>
    (await boss('GET', `/factory/traceability/${handle}?pageSize=200${days}`)).data
  const { summary, timeline = [] } = await trace()
  // Purchases are 75% of 100 × 60 = 4500, and production is 50 × 2 = 100. Sales are 20 × 45 = 900
  // less 5 returned × 45 = 225, which leaves 675.
  expect(summary).toEqual({
    purchase_amount: 4500,
    production_amount: 100,
    sale_amount: 675,
    net_cashflow: 675 - 4500 - 100,
  })
  const of = (source: string) => timeline.filter(({ _source }) => _source === source)
  expect(of('采购')).toMatchObject([
    { product_name: '铜棒（按用量分摊 75%）', quantity: 75, amount: 4500, remark: '整单 100千克' },
  ])
  expect(of('生产')).toMatchObject([{ quantity: 50, amount: 100 }])
  expect(of('销售')).toMatchObject([{ quantity: 15, amount: 675 }])
  // Newest first: the adjustment, the return, the sale and the output. All fall on one day, so
  // this also tests the order within a day.
  expect(of('库存').map(({ quantity, change_label }) => [quantity, change_label])).toEqual([
    [-3, '销售出库'],
    [5, '入库'],
    [-20, '销售出库'],
    [50, '成品入库'],
  ])

  // The pages contain each entry once, and add up to the sums.
  const hinge = (await boss('GET', '/factory/products?keyword=不锈钢合页')).data.list[0].id as number
  const page = async (page: number, source = ''): Promise<ProductTrace> =>
    (await boss('GET', `/factory/traceability/${hinge}?pageSize=40&page=${page}&source=${source}`)).data
  const { summary: whole, total = 0 } = await page(1)
  // Pages count from 1, while the array index starts at 0.
  const pages = await Promise.all(Array.from({ length: Math.ceil(total / 40) }, (_, at) => page(at + 1)))
  const all = pages.flatMap(({ timeline = [] }) => timeline)
  expect(total).toBeGreaterThan(100)
  // An id is unique only within its source, so the source is part of the key. An entry repeated or
  // skipped between pages would change the size of the set.
  expect(new Set(all.map(({ _source, id }) => `${_source} ${id}`)).size).toBe(total)
  const worth = (source: string) =>
    sum(
      all.filter(({ _source }) => _source === source),
      ({ amount }) => fenOf(amount),
    )
  expect(worth('采购')).toBe(fenOf(whole!.purchase_amount))
  expect(worth('生产')).toBe(fenOf(whole!.production_amount))
  const sales = all.filter(({ _source }) => _source === '销售')
  // Filtering by source must keep the order of the mixed list and count only the entries of that
  // source.
  expect(await page(1, '销售')).toMatchObject({ total: sales.length, timeline: sales.slice(0, 40) })
  // Everything above was entered today, so a period that ends yesterday has no entries.
  expect((await trace(`&startDate=2026-01-01&endDate=${addDays(today(), -1)}`)).timeline).toEqual([])
  close()
})
