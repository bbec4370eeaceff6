/*
 * Follows two grades of the same scrap through a sale, its cancellation, a transfer, and a
 * production report that is deleted again. After these steps it checks that the scrap counted for
 * today stays at the 40 kilograms added at the start, while the stock goes up and down. The steps
 * build on each other, so their order matters.
 */
import { expect, it } from 'vitest'
import type { Fields } from '../../../database'
import { createTestService } from '../../../testService'

it('counts scrap that was added to waste warehouses and sold, and sells the selected item', async () => {
  const { as, close } = createTestService()
  const boss = await as('13800000002')
  const get = async (path: string) => (await boss('GET', path)).data
  const add = async (path: string, fields: Fields) => (await boss('POST', path, fields)).data.id as number
  const ranked = async () =>
    (await get('/scrap/by-product')).find(({ productName }: Fields) => productName === '铜屑')
  const stock = async () =>
    (await get('/scrap/waste-inventory')).map(({ material_id, quantity }: Fields) => [material_id, quantity])

  // The type makes this a waste warehouse, and the scrap endpoints only look at those.
  const warehouse_id = await add('/factory/warehouses', { name: '后院', type: '废料' })
  // Both materials have the same name. The different grade keeps the second from being refused as
  // a duplicate.
  const scrapOf = (material_grade: string) =>
    add('/factory/materials', { name: '铜屑', material_grade, unit: '千克' })
  const [fine, coarse] = [await scrapOf('一级'), await scrapOf('二级')]
  // The figures from before are kept, so the later checks compare increases and don't depend on
  // what the service already contains.
  const { today } = await get('/scrap/summary')
  for (const material_id of [fine, coarse])
    await boss('POST', '/factory/inventory/adjust', { warehouse_id, material_id, quantity: 20 })
  expect((await get('/scrap/summary')).today).toEqual({
    scrapQty: today.scrapQty + 40,
    inStock: today.inStock + 40,
  })

  const sale = { product_name: '铜屑', warehouse_id, material_id: coarse, unit: '千克', unit_price: 40 }
  // This is only 0.001 more than the 20 in stock, so it also shows that the quantity isn't rounded
  // down to fit.
  const tooMuch = await boss('POST', '/factory/sales', { ...sale, quantity: 20.001 })
  expect(tooMuch).toMatchObject({ status: 400, message: expect.stringContaining('库存不足') })
  const id = await add('/factory/sales', { ...sale, quantity: 15 })
  // 20 - 15 leaves 5 of the grade that was selected. The other grade keeps its 20, although the
  // sale uses the same product name.
  expect(await stock()).toEqual(
    expect.arrayContaining([
      [fine, 20],
      [coarse, 5],
    ]),
  )
  // `direction=out` selects negative movements. The row shows the signed change and its absolute
  // value.
  expect((await get('/scrap/list?direction=out&keyword=铜')).list).toMatchObject([
    { quantity: 15, quantity_change: -15, unit: '千克', warehouse_name: '后院' },
  ])
  // Goods returned from a sale aren't new scrap.
  await boss('DELETE', `/factory/sales/${id}`)
  expect(await stock()).toEqual(expect.arrayContaining([[coarse, 20]]))
  // It doesn't matter which grade is found, as both give this row. For the sold one, the 15 sold
  // and the 15 returned cancel out to 0, and the return doesn't count as another batch.
  expect(await ranked()).toEqual({ productName: '铜屑', scrapQty: 20, outQty: 0, totalBatches: 1 })
  expect((await get('/scrap/summary')).today.scrapQty).toBe(today.scrapQty + 40)

  // Scrap that moves to another waste warehouse isn't new either.
  const yard = await add('/factory/warehouses', { name: '前院', type: '废料' })
  const load = { from_warehouse_id: warehouse_id, to_warehouse_id: yard, material_id: coarse, quantity: 20 }
  expect((await boss('POST', '/factory/multi-warehouse/transfer', load)).status).toBe(200)
  expect((await get('/scrap/summary')).today.scrapQty).toBe(today.scrapQty + 40)

  // Neither is scrap that was melted down and returns because the report was wrong.
  const ingot = await add('/factory/product-wizard', {
    name: '铜锭',
    unit: '个',
    unit_price: 1,
    bom_items: [{ material_id: fine, quantity: 2, unit: '千克' }],
  })
  const report = await add('/factory/records', { product_id: ingot, quantity: 5 })
  // 5 pieces at 2 kilograms each take 10 of the 20.
  expect(await stock()).toEqual(expect.arrayContaining([[fine, 10]]))
  expect((await boss('DELETE', `/factory/records/${report}`, { reason: '记错了' })).status).toBe(200)
  expect(await stock()).toEqual(expect.arrayContaining([[fine, 20]]))
  expect((await get('/scrap/summary')).today.scrapQty).toBe(today.scrapQty + 40)

  const keeper = await as('13800000007')
  // This user may sign in but isn't the boss, so the scrap figures are refused.
  expect((await keeper('GET', '/scrap/summary')).status).toBe(403)
  close()
})
