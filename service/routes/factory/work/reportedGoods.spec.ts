/*
 * Follows stock through purchases, reports, sales and corrections in a factory that starts empty,
 * and checks warehouses, quantities and values after each stage. The tests share this factory and
 * its data, so each one looks at materials and products that it created itself. Requests go
 * through one helper that also checks their status, and stock is read back through the inventory
 * endpoint.
 */
import { beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { addDays, today } from '../../../clock'
import type { Fields } from '../../../database'
import { serveTests } from '../../../testService'

const boss = serveTests(beforeAll).as('13800000001')
/** A new factory without any data. */
beforeAll(async () => {
  await boss('POST', '/factory/create', { factory_name: '新开木器厂' })
})

/**
 * Checks the status of each request, so a failed preparation step stops the test right there and
 * not at a later stock figure.
 */
const send = async (method: string, path: string, body?: Fields) => {
  const response = await boss(method, path, body)
  expect(response).toMatchObject({ status: 200 })
  return response.data as Fields & { id: number }
}
const add = (path: string, body: Fields) => send('POST', path, body)
const stock = async () => (await send('GET', '/factory/inventory')).list as Fields[]
/**
 * Gives one pair of warehouse name and quantity for each place where the item is stored, and an
 * empty list if it has no stock row.
 */
const stockOf = async (id: number) => {
  const rows = (await stock()).filter(({ material_id }) => material_id === id)
  return rows.map(({ warehouse_name, quantity }) => [warehouse_name, quantity])
}

it('creates missing warehouses for the first purchase and output of a new factory', async () => {
  const { id: board } = await add('/factory/materials', { name: '松木板', unit: '张' })
  const bought = { material_id: board, product_name: '松木板', quantity: 10, unit: '张', unit_price: 30 }
  await add('/factory/purchases', bought)
  const { id: box } = await add('/factory/products', { name: '木箱', unit: '个', unit_price: 5 })
  await add('/factory/records', { product_id: box, quantity: 20 })
  // The material and the product end up in different warehouses, though the test created neither.
  expect([await stockOf(board), await stockOf(box)]).toEqual([[['原材料仓', 10]], [['成品仓', 20]]])
  await add('/factory/sales', { product_name: '木箱', quantity: 20, unit_price: 60 })
  // Selling all 20 leaves a row with 0; the row itself stays.
  expect(await stockOf(box)).toEqual([['成品仓', 0]])
})

it('stores goods in a general warehouse if there is none for their kind', async () => {
  const { id: goods } = await add('/factory/warehouses', { name: '大仓', type: 'general' })
  const { id: stool } = await add('/factory/products', {
    name: '半成品凳面',
    unit: '个',
    product_type: 'semi_finished',
  })
  // The warehouses left by the first test are for materials and finished products, so
  // semi-finished goods have only the general one to go to.
  await add('/factory/records', { product_id: stool, quantity: 3 })
  expect(await stockOf(stool)).toEqual([['大仓', 3]])
  // If that warehouse was closed, another one is created.
  await add('/factory/multi-warehouse/transfer', {
    from_warehouse_id: goods,
    to_warehouse_id: (await add('/factory/warehouses', { name: '外仓', type: 'finished_product' })).id,
    material_id: stool,
    quantity: 3,
  })
  // The transfer has emptied this warehouse, so the 3 stools stay in stock elsewhere after it is
  // gone.
  await send('DELETE', `/factory/warehouses/${goods}`)
  await add('/factory/records', { product_id: stool, quantity: 4 })
  expect(await stockOf(stool)).toEqual([
    ['外仓', 3],
    ['半成品仓', 4],
  ])
})

it('values products by their material and wages, precisely even if the material is very cheap', async () => {
  const { id: sand } = await add('/factory/materials', { name: '石英砂', unit: '千克' })
  // At this price 100,000 kg are worth 1234.56. If the price were rounded to 0.01, they would come
  // to 1000.
  const bought = { material_id: sand, product_name: '石英砂', unit: '千克', unit_price: 0.0123456 }
  await add('/factory/purchases', { ...bought, quantity: 100_000 })
  const worth = async (kind: string, name: string) => {
    const { list } = await send('GET', `/reports-v2/inventory/${kind}`)
    return (list as Fields[]).find((row) => row.name === name)?.value
  }
  expect(await worth('materials', '石英砂')).toBe(1234.56)
  const bag = {
    name: '砂袋',
    unit: '袋',
    unit_price: 0.5,
    bom_items: [{ material_id: sand, quantity: 1000, unit: '千克' }],
  }
  const { id } = await add('/factory/product-wizard', bag)
  await add('/factory/records', { product_id: id, quantity: 10 })
  // A bag takes 1000 kg for 12.3456 and 0.5 in wages, together 12.8456. Ten of them are worth
  // 128.456, rounded only at the end.
  expect(await worth('products', '砂袋')).toBe(128.46)
})

describe('a report that needed 20 kg with 5 in stock, before stocktaking found 30', () => {
  let steel: number
  let hook: number
  let report: number
  // Numbers the names, because each test adds its own steel and hooks to the same factory.
  let names = 0
  // The quantities of steel and hooks, in this order, each from the first warehouse that has the
  // item.
  const held = async () => [(await stockOf(steel))[0]?.[1], (await stockOf(hook))[0]?.[1]]
  // Sets the stock to the given quantity in the first warehouse listed; it doesn't add to what is
  // there.
  const adjust = async (material_id: number, quantity: number) => {
    const [{ id: warehouse_id }] = (await send('GET', '/factory/warehouses')).list as { id: number }[] as [
      { id: number },
    ]
    await add('/factory/inventory/adjust', { warehouse_id, material_id, quantity })
  }
  beforeEach(async () => {
    names++
    steel = (await add('/factory/materials', { name: `圆钢${names}`, unit: '千克' })).id
    await adjust(steel, 5)
    const bom_items = [{ material_id: steel, quantity: 0.2, unit: '千克' }]
    hook = (
      await add('/factory/product-wizard', { name: `挂钩${names}`, unit: '个', unit_price: 1, bom_items })
    ).id
    // 100 hooks need 100 × 0.2 = 20 kg, but only 5 are there. The report is accepted all the same
    // and takes these 5, which leaves 0.
    report = (await add('/factory/records', { product_id: hook, quantity: 100 })).id
    expect(await held()).toEqual([0, 100])
    await adjust(steel, 30)
  })

  // One hook less returns 0.2 kg to the 30. Ten more take another 2 kg, which leaves 28. A new
  // date changes no quantity. Booking the report afresh would take 20 kg or so from the new stock.
  it.each<[string, Fields, number[]]>([
    ['one piece less', { quantity: 99 }, [30.2, 99]],
    ['ten pieces more', { quantity: 110 }, [28, 110]],
    ['another day', { work_date: addDays(today(), -1) }, [30, 100]],
  ])('moves only the difference after a correction: %s', async (_, changes, left) => {
    await send('PUT', `/factory/records/${report}`, changes)
    expect(await held()).toEqual(left)
  })

  it('takes defective goods out of stock without using more material', async () => {
    await add(`/factory/records/${report}/quality-split`, { defective_qty: 10 })
    expect(await held()).toEqual([30, 90])
    // Deleting all of it returns only what was actually taken.
    const { list } = await send('GET', `/factory/records?product_id=${hook}`)
    // The split may leave several records for the hooks, so all that are listed get deleted, not
    // just the first report.
    for (const { id } of list as Fields[])
      await send('DELETE', `/factory/records/${String(id)}`, { reason: '报错' })
    // The 5 kg taken come back on top of the 30. Returning the 20 kg that were needed would give
    // 50.
    expect(await held()).toEqual([35, 0])
  })
})
