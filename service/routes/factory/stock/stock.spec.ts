/*
 * Tests stock through the service's endpoints: unit conversion, reversals, delayed entries,
 * batches, duplicate materials, warehouses, costs and recipe figures. The tests share one service,
 * so what one of them adds remains for those that follow, and each uses item names of its own.
 * Most set up a material, bring it in by a purchase or an adjustment, and then read the stock
 * back.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import type { Fields } from '../../../database'
import { serveTests } from '../../../testService'

const { as } = serveTests(beforeAll)
/**
 * Here `as` returns the request function directly, so it can be called before the tests start,
 * without awaiting it.
 */
const [boss, worker] = [as('13800000002'), as('13800000003')]

/**
 * The status isn't checked here, so requests that should be refused are sent with `boss` directly.
 */
const add = async (path: string, fields: Fields) => (await boss('POST', path, fields)).data as { id: number }
/**
 * Returns the first row found, so it suits items that are in a single warehouse. An item without a
 * stock row counts as 0.
 */
const heldOf = async (id: number) => {
  const { list } = (await boss('GET', '/factory/inventory')).data
  return list.find((row: Fields) => row.material_id === id)?.quantity ?? 0
}
/**
 * The price of 3 applies to the unit of the purchase, and the cost test below relies on it. No
 * warehouse is given, so the service picks one.
 */
const buy = (material_id: number, quantity: number, unit: string) =>
  boss('POST', '/factory/purchases', { material_id, product_name: '料', quantity, unit, unit_price: 3 })
/**
 * `quantity` is the amount of material for one finished piece, in a unit that may differ from the
 * stock unit.
 */
const recipe = (name: string, material_id: number, quantity: number, unit: string) => ({
  name,
  unit: '个',
  unit_price: 1,
  bom_items: [{ material_id, quantity, unit }],
})

it('takes grams from stock kept in tons', async () => {
  const { id } = await add('/factory/materials', { name: '色母', unit: '吨' })
  expect((await buy(id, 2000, '千克')).status).toBe(200)
  expect(await heldOf(id)).toBe(2)
  const { id: product_id } = await add('/factory/product-wizard', recipe('彩色胶塞', id, 40, '克'))
  // Each report takes 40 grams, which is 0.00004 tons. Five separate reports make 0.0002, so 2
  // becomes 1.9998. Rounding each withdrawal to fewer than five decimals would break this.
  for (let report = 0; report < 5; report++)
    await worker('POST', '/factory/records', { product_id, quantity: 1 })
  expect(await heldOf(id)).toBe(1.9998)
})

it('refuses a unit that can’t be converted to the stock unit, unless the weight per piece is known', async () => {
  const { id } = await add('/factory/materials', { name: '铝板', unit: '张' })
  const refused = await buy(id, 10, '千克')
  expect(refused).toMatchObject({ status: 400, message: '「铝板」按「张」管库存，不能用「千克」填写' })
  // A recipe is held to the same rule as a purchase, so the mistake shows up before anything is
  // produced.
  expect((await boss('POST', '/factory/product-wizard', recipe('铝牌', id, 5, '千克'))).status).toBe(400)
  expect(await heldOf(id)).toBe(0)
  await boss('PUT', `/factory/materials/${id}`, { weight_per_unit: 20 })
  await buy(id, 10, '千克')
  // With 20 kilograms per sheet, 10 kilograms are half a sheet.
  expect(await heldOf(id)).toBe(0.5)
  // Half a sheet is still in stock, which is enough to block a new unit.
  const renamed = await boss('PUT', `/factory/materials/${id}`, { unit: '吨' })
  expect(renamed).toMatchObject({ status: 400, message: expect.stringContaining('请先盘清库存') })
})

it('takes back the quantity that a purchase added, even if the weight per piece has changed', async () => {
  const { id } = await add('/factory/materials', { name: '铜板', unit: '张', weight_per_unit: 2 })
  const { data } = await buy(id, 200, '千克')
  expect(await heldOf(id)).toBe(100)
  // 200 kilograms were entered as 100 sheets at 2 kilograms each. Converting again at 20 kilograms
  // would take back only 10 sheets and leave 90, so the reversal has to use the quantity that was
  // recorded.
  await boss('PUT', `/factory/materials/${id}`, { weight_per_unit: 20 })
  expect((await boss('DELETE', `/factory/purchases/${data.id}`)).status).toBe(200)
  expect(await heldOf(id)).toBe(0)
  // The stock is 0, but its row still exists, and that is enough to prevent deletion.
  expect((await boss('DELETE', `/factory/materials/${id}`)).status).toBe(400)
  // The cancelled purchase doesn't count as used material.
  const { id: product_id } = await add('/factory/product-wizard', recipe('铜牌', id, 1, '张'))
  const { materials } = (await boss('GET', `/factory/recipe-consumption/plan?product_id=${product_id}`)).data
  expect(materials[0].monthly.at(-1)).toMatchObject({ inboundQty: 0, consumed: 0 })
})

it('stores a delayed withdrawal whatever the stock is by then, but asks about a conflict when online', async () => {
  const { id: material_id } = await add('/factory/materials', { name: '焊丝', unit: '卷' })
  await buy(material_id, 10, '卷')
  // The purchase named no warehouse, so the test looks up where the goods went.
  const [{ warehouse_id }] = (await boss('GET', '/factory/inventory?keyword=焊丝')).data.list
  // The snapshot claims 12 while 10 are in stock, so each call carries an outdated quantity.
  const take = (quantity: number, headers?: Record<string, string>) =>
    boss(
      'POST',
      '/factory/inventory/adjust',
      { warehouse_id, material_id, quantity, expected_snapshot: { quantity: 12 } },
      headers,
    )
  expect(await take(-4)).toMatchObject({ status: 409, data: { server: { quantity: 10 } } })
  // An entry time one hour ago marks the request as delayed, which skips the comparison with the
  // snapshot.
  const late = { entered_at: String(Date.now() - 3_600_000) }
  expect((await take(-4, late)).status).toBe(200)
  // After the first late withdrawal 6 are left. Being delayed doesn't allow the stock to fall
  // below zero, so taking 7 is refused.
  expect((await take(-7, late)).status).toBe(400)
  expect(await heldOf(material_id)).toBe(6)
})

it('keeps each stock quantity equal to the sum of its movements', async () => {
  const sums = new Map<string, number>()
  // Stock is kept per warehouse and item, so the sums need both ids in their key.
  const keyOf = ({ warehouse_id, material_id }: Fields) => `${String(warehouse_id)} ${String(material_id)}`
  const { list: moves, total } = (await boss('GET', '/factory/inventory/logs?pageSize=100000')).data
  // Makes sure that the page contains the whole log. A log that was cut off would give wrong sums
  // below.
  expect(moves).toHaveLength(total)
  // The cost of finished goods reveals wages.
  const { list: transfers } = (await boss('GET', '/factory/multi-warehouse/transfers')).data
  for (const move of [...moves, ...transfers]) expect(move).not.toHaveProperty('unit_cost')
  for (const move of moves) sums.set(keyOf(move), (sums.get(keyOf(move)) ?? 0) + move.quantity)
  const { list } = (await boss('GET', '/factory/inventory')).data
  // Without this, an empty list would pass the loop below unnoticed.
  expect(list.length).toBeGreaterThan(10)
  // Adding many decimals leaves tiny binary errors, so the sums are compared to six decimals
  // instead of exactly.
  for (const row of list) expect(sums.get(keyOf(row)) ?? 0).toBeCloseTo(row.quantity, 6)
})

it('uses the newest batch last, and lists batches that expire soon', async () => {
  const [template] = (await boss('GET', '/bom/templates?keyword=角码')).data.list
  const made = template.items[0].product_id as number
  const { batch_no } = (await boss('POST', '/factory/production/batch', { bom_id: template.id, quantity: 1 }))
    .data
  const batches = async () => (await boss('GET', `/factory/batch-inventory/${made}`)).data.batches as Fields[]
  const [batch] = await batches()
  expect(batch).toMatchObject({ batch_no, status: 'active' })
  const { warehouse_id, quantity } = batch!
  // This is the stock of the product outside the new batch.
  const rest = (await heldOf(made)) - Number(quantity)
  // Takes that remainder and 100 more. If older stock goes first, the new batch loses exactly 100.
  const take = { warehouse_id, material_id: made, quantity: -rest - 100 }
  await boss('POST', '/factory/inventory/adjust', take)
  expect(await batches()).toMatchObject([{ batch_no, quantity: Number(quantity) - 100 }])
  // A batch keeps its number in another warehouse.
  const { id: other } = await add('/factory/warehouses', { name: '外租仓' })
  const move = { from_warehouse_id: warehouse_id, to_warehouse_id: other, material_id: made, quantity: 30 }
  await boss('POST', '/factory/multi-warehouse/transfer', move)
  // The 30 that were moved come off the first row, after the 100 taken before, and appear as a
  // second row with the same batch number.
  expect(await batches()).toMatchObject([
    { batch_no, quantity: Number(quantity) - 130 },
    { batch_no, quantity: 30, warehouse_id: other },
  ])
  const expiring = (await boss('GET', '/factory/batch-inventory/expiring/all')).data.batches as Fields[]
  expect(expiring.length).toBeGreaterThan(0)
})

it('refuses a duplicate material, unless its model, specification, grade or group differs', async () => {
  // A group may share its name with a material, because `is_group` is one of the compared fields.
  const group = await add('/factory/materials', { name: '螺栓', is_group: true })
  const bolt = { name: '螺栓', unit: '个', model: 'M8', spec: '30mm', material_grade: '304' }
  const enter = async (fields: Fields) =>
    (await boss('POST', '/factory/materials', { ...bolt, ...fields })).message
  const first = await add('/factory/materials', bolt)
  // Each variant is entered twice. The first attempt differs from the stored bolts and succeeds;
  // the second meets the one just created and is refused.
  for (const other of [{ model: 'M6' }, { spec: '40mm' }, { material_grade: '316' }, { parent_id: group.id }])
    expect([await enter(other), await enter(other)]).toEqual(['ok', '物料「螺栓」已存在'])

  // An edit sends null for empty fields; a new material omits them.
  const plain = await add('/factory/materials', { name: '垫片', unit: '个' })
  const empty = { model: null, material_grade: '', parent_id: null }
  await boss('PUT', `/factory/materials/${plain.id}`, { name: '垫片', unit: '个', ...empty })
  // `undefined` overrides the values of `bolt`, so these fields are left out. They must still
  // equal the null and the empty string saved by the edit above.
  expect(await enter({ name: '垫片', model: undefined, spec: undefined, material_grade: undefined })).toBe(
    '物料「垫片」已存在',
  )

  // An inactive material allows another one with the same fields, and then can't be reactivated.
  const change = async (fields: Fields) =>
    (await boss('PUT', `/factory/materials/${first.id}`, fields)).message
  // The edit repeats the material's own values and must not count as a duplicate of itself. The
  // unit may change because none of it is in stock.
  expect([await change({ ...bolt, unit: '只' }), await change({ status: 'inactive' })]).toEqual(['ok', 'ok'])
  // The active copy entered first is what then stands in the way of reactivating the original.
  expect([await enter({}), await change({ status: 'active' })]).toEqual(['ok', '物料「螺栓」已存在'])
})

describe('warehouses', () => {
  // These ids and the stock behind them are shared by the tests of this group. The second test
  // starts from the 6 and 4 that the first one leaves, so they can't be reordered or run alone.
  let from: number
  let to: number
  let item: number
  beforeAll(async () => {
    from = (await add('/factory/warehouses', { name: '甲仓' })).id
    to = (await add('/factory/warehouses', { name: '乙仓' })).id
    item = (await add('/factory/materials', { name: '方管', unit: '米', model: 'F-1', reference_price: 3 }))
      .id
    await boss('POST', '/factory/inventory/adjust', { warehouse_id: from, material_id: item, quantity: 10 })
  })
  // Moves 1 from the first warehouse to the second unless the given fields say otherwise.
  const move = (fields: Fields) =>
    boss('POST', '/factory/multi-warehouse/transfer', {
      from_warehouse_id: from,
      to_warehouse_id: to,
      material_id: item,
      quantity: 1,
      ...fields,
    })
  // Returns the quantities in the order from, to, with 0 where there is no row.
  const held = async () => {
    const { list } = (await boss('GET', '/factory/inventory')).data
    return [from, to].map(
      (id) => list.find((row: Fields) => row.material_id === item && row.warehouse_id === id)?.quantity ?? 0,
    )
  }

  it('move goods completely or not at all, and list the transfer on both sides', async () => {
    // In turn: the same warehouse on both sides, nothing, a negative quantity, and more than the
    // 10 in stock.
    for (const wrong of [{ to_warehouse_id: from }, { quantity: 0 }, { quantity: -1 }, { quantity: 10.5 }])
      expect((await move(wrong)).status).toBe(400)
    expect(await held()).toEqual([10, 0])
    expect((await move({ quantity: 4 })).status).toBe(200)
    expect(await held()).toEqual([6, 4])
    // The name also contains the keyword, but the item has no stock, so the search must still list
    // it, after the one in stock.
    await add('/factory/materials', { name: '方管 镀锌', unit: '米' })
    const found = (await boss('GET', '/factory/inventory/search?keyword=方管')).data.list as Fields[]
    // The first item has 6 + 4 in two warehouses. The second has neither a total nor any places.
    expect(found.map(({ total, stocks }) => [total, (stocks as Fields[]).length])).toEqual([
      [10, 2],
      [0, 0],
    ])
    const { list } = (await boss('GET', `/factory/multi-warehouse/transfers?warehouse_id=${to}`)).data
    expect(list).toMatchObject([{ change_type: 'transfer_in', quantity_change: 4, material_unit: '米' }])
  })

  it('can’t be closed while they contain stock, and accept nothing afterwards', async () => {
    const refused = await boss('DELETE', `/factory/warehouses/${to}`)
    // The refusal says what is in the way: one stock record.
    expect(refused).toMatchObject({ status: 409, data: { refs: [{ where: '库存', count: 1 }] } })
    await move({ from_warehouse_id: to, to_warehouse_id: from, quantity: 4 })
    // A safety stock of 20 is above the 10 in the first warehouse and the 0 in the second, so both
    // would be short by quantity alone. The second is left out because its last movement was a
    // transfer to another warehouse.
    await boss('PUT', `/factory/materials/${item}`, { safety_stock: 20 })
    const shortIn = async () =>
      ((await boss('GET', '/factory/inventory/low-stock')).data.list as Fields[])
        .filter(({ material_id }) => material_id === item)
        .map(({ warehouse_id }) => warehouse_id)
    expect(await shortIn(), 'all of it was moved back').toEqual([from])
    expect((await boss('DELETE', `/factory/warehouses/${to}`)).status).toBe(200)
    expect(await shortIn()).toEqual([from])
    // The default move goes into the warehouse that was just closed.
    expect((await move({})).status).toBe(400)
    const goods = { warehouse_id: to, material_id: item, quantity: 1 }
    expect((await boss('POST', '/factory/inventory/adjust', goods)).status).toBe(400)
    const all = (await boss('GET', '/factory/multi-warehouse/list')).data.list as Fields[]
    // A closed warehouse isn't removed. It stays in this list as inactive.
    expect(all.find(({ id }) => id === to)).toMatchObject({ status: 'inactive', item_count: 0 })
  })

  it('are listed for everyone who may read all stock, by position or by personal grant', async () => {
    const open = (await boss('GET', '/factory/warehouses')).data.list as Fields[]
    const { list } = (await boss('GET', '/factory/staff?keyword=13800000003')).data
    // Gives the worker a personal right to read stock. The other user in the loop below gets the
    // same right without such a grant.
    await boss('POST', `/factory/permissions/${list[0].id}`, { permissions: ['warehouse.read'] })
    for (const phone of ['13800000008', '13800000003']) {
      const request = as(phone)
      const { records } = (await request('GET', '/factory/permissions/effective')).data.capability_snapshot
      // Each open warehouse must appear as a record of its own. Other records may be present too.
      expect(records).toEqual(
        expect.arrayContaining(
          open.map(({ id }) => ({ key: 'warehouse.read', scope_type: 'warehouse', scope_id: id })),
        ),
      )
    }
    // Takes the grant back, because later tests use the same worker and the same service.
    await boss('POST', `/factory/permissions/${list[0].id}`, { permissions: [] })
  })
})

it('names other warehouses with stock when one has too little, and refuses half pieces', async () => {
  const { id: material_id } = await add('/factory/materials', { name: '木托盘', unit: '个' })
  const [east, west] = [
    await add('/factory/warehouses', { name: '东库', type: 'material' }),
    await add('/factory/warehouses', { name: '西库', type: 'material' }),
  ]
  const bring = (warehouse_id: number, quantity: number) =>
    boss('POST', '/factory/inventory/adjust', { warehouse_id, material_id, quantity })
  for (const { id } of [east, west]) await bring(id, 60)
  // The two warehouses hold 120 together, but the sale takes from the east one only, where 60
  // isn't enough for 100.
  const sale = { product_name: '木托盘', quantity: 100, unit: '个', unit_price: 30, warehouse_id: east.id }
  expect((await boss('POST', '/factory/sales', sale)).message).toBe(
    '东库的木托盘库存不足，现存 60个；西库还有 60个',
  )
  const carry = (quantity: number) =>
    boss('POST', '/factory/multi-warehouse/transfer', {
      from_warehouse_id: east.id,
      to_warehouse_id: west.id,
      material_id,
      quantity,
    })
  // There would be enough stock for 10.5, so the refusal comes from the unit, which is counted in
  // whole pieces. The adjustment by half a piece fails for the same reason.
  expect((await carry(10.5)).message).toBe('「木托盘」按个计，数量要填整数')
  expect((await bring(east.id, 0.5)).status).toBe(400)
  expect((await carry(10)).status).toBe(200)
})

it('shares the material cost between a product and its by-products', async () => {
  const { id: sheet } = await add('/factory/materials', { name: '镀锌板', unit: '千克' })
  const { id: offcut } = await add('/factory/products', { name: '边角料', unit: '千克', unit_price: 1 })
  // Making one offcut on its own gives it a cost of 1 yuan, which is wages only. The 0.5 kilograms
  // that each box yields are therefore worth 0.5 yuan.
  await worker('POST', '/factory/records', { product_id: offcut, quantity: 1 })
  await buy(sheet, 100, '千克')
  const { id: warehouse_id } = await add('/factory/warehouses', { name: '边料仓' })
  const output_items = [{ product_id: offcut, quantity: 0.5, unit: '千克', warehouse_id }]
  const { id } = await add('/factory/product-wizard', { ...recipe('底盒', sheet, 1, '千克'), output_items })
  await worker('POST', '/factory/records', { product_id: id, quantity: 10 })
  const { list } = (await boss('GET', '/factory/inventory')).data
  // Reads the cost from the stock list, since the movement log leaves it out.
  const costOf = (item: number) => list.find((row: Fields) => row.material_id === item).unit_cost
  // 3 yuan for the sheet minus 0.5 yuan for offcuts, plus 1 yuan of wages.
  expect([costOf(id), costOf(offcut)]).toEqual([3.5, 1])
})

it('doesn’t suggest a smaller quantity for a recipe whose material ran out', async () => {
  const { id } = await add('/factory/materials', { name: '松香', unit: '千克' })
  await buy(id, 2, '千克')
  const { id: product_id } = await add('/factory/product-wizard', recipe('焊盘', id, 500, '克'))
  // 10 pieces at 500 grams would need 5 kilograms, but only 2 are in stock. The report is still
  // accepted and uses what is there.
  await worker('POST', '/factory/records', { product_id, quantity: 10 })
  const { materials } = (await boss('GET', `/factory/recipe-consumption/plan?product_id=${product_id}`)).data
  // 2000 grams over 10 pieces give 200 each. That figure comes from the shortage and not from a
  // lower need, so no new recipe quantity is suggested.
  expect(materials).toMatchObject([{ recipeQuantity: 500, actualPerUnit: 200, suggestedQuantity: null }])
})
