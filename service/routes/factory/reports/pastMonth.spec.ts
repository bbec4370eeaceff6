/*
 * Tests that the reports of a finished month stay as they are, whatever is entered later, and that
 * its stock is valued correctly. The clock is simulated: `at` sets the time, and entries made
 * afterwards belong to that time. Each test gets its own factory and fills it with `workInMarch`,
 * whose quantities and prices are the basis of the expected numbers.
 */
import { beforeEach, expect, it } from 'vitest'
import type { Fields } from '../../../database'
import { sum } from '../../../fields'
import { useTestFactory, dataOf } from '../../../testService'

const { boss, at, hire } = useTestFactory(beforeEach, '2027-03-01 07:00')
const get = (path: string) => dataOf(boss('GET', path))
const post = (path: string, fields: Fields) => dataOf(boss('POST', path, fields))
/**
 * The quantity is a change and not a new level: 100 adds to the stock, -20 takes from it.
 */
const adjust = (place: Fields, quantity: number, more: Fields = {}) =>
  post('/factory/inventory/adjust', { ...place, quantity, ...more })

const MARCH = 'month=2027-03'
/**
 * Some entries already contain a query, so the month must be appended with `&` there and with `?`
 * elsewhere.
 */
const REPORTS = [
  'overview',
  'overview/trend',
  'profit/statement',
  'production/daily',
  'production/salary',
  'sales/daily',
  'purchases/daily',
  'finance/income-expense',
  ...'production salary sales purchases profit finance inventory'
    .split(' ')
    .map((type) => `export?type=${type}`),
]
/**
 * Collects the March figures under one key per report, so that two calls can be compared as a
 * whole and a difference shows which report has changed.
 */
async function everyReport() {
  const paths = [
    ...REPORTS.map((name) => `/reports-v2/${name}${name.includes('?') ? '&' : '?'}${MARCH}`),
    ...['profit', 'cost', 'labor'].map((type) => `/reports/result-sources?type=${type}&${MARCH}`),
  ]
  const responses = await Promise.all(paths.map(async (path) => [path, await get(path)] as const))
  // Only the totals, because the unpaid part changes with each payment.
  const { sale } = await get(`/reports-v2/finance/trade-summary?${MARCH}`)
  // The annual report also covers April, which the later entries do change. Therefore only the
  // March row of each domain is kept; a domain without monthly rows gives undefined.
  const { domains } = await get('/reports-v2/annual?year=2027')
  const ofYear = Object.entries(domains as Record<string, { by_month?: Fields[] }>).map(
    ([name, { by_month }]) => [name, by_month?.find(({ month }) => month === '2027-03')] as const,
  )
  return Object.fromEntries<unknown>([...responses, ...ofYear, ['credit', [sale.cash, sale.credit]]])
}

/**
 * A month of a small factory, which buys steel, makes hinges of it and sells them. Some steel was in stock
 * before, and some is handed out.
 */
async function workInMarch() {
  const { id: steel } = await post('/factory/materials', {
    name: '钢板',
    unit: '千克',
    reference_price: 12.5,
  })
  const { id: store } = await post('/factory/warehouses', { name: '原料仓', type: 'material' })
  const place = { warehouse_id: store, material_id: steel }
  // The opening stock has no price of its own and is valued at the reference price of 12.50.
  await adjust(place, 100)
  // Half a kilogram per hinge: the 80 hinges recorded below use up 40 kg of steel.
  const { id: hinge } = await post('/factory/product-wizard', {
    name: '合页',
    unit: '个',
    unit_price: 1.5,
    bom_items: [{ material_id: steel, quantity: 0.5, unit: '千克' }],
  })
  const worker = await hire({ name: '小何' })
  at('2027-03-10 09:00')
  const steelAt = (unit_price: number) => ({
    material_id: steel,
    product_name: '钢板',
    quantity: 100,
    unit_price,
  })
  // Brings the average price to (100 × 12.50 + 100 × 10.00) / 200 = 11.25.
  await post('/factory/purchases', steelAt(10))
  await dataOf(worker.request('POST', '/factory/records', { product_id: hinge, quantity: 80 }))
  await adjust(place, -20, { remark: '车间领料' })
  at('2027-03-20 09:00')
  // Sold on credit for 60 days, so the debt is still open when April begins. 50 of the 80 hinges
  // remain in stock.
  const sale = await post('/factory/sales', {
    product_name: '合页',
    material_id: hinge,
    quantity: 30,
    unit_price: 20,
    payment_mode: 'credit',
    payment_days: 60,
  })
  return { steel, hinge, place, sale, steelAt, worker }
}

it('keeps stock, consumption and all reports of a month unchanged by entries in the next one', async () => {
  const { steel, hinge, place, sale, steelAt, worker } = await workInMarch()
  // Must be spelled exactly as `everyReport` builds the path. Otherwise both lookups give
  // undefined and the comparison proves nothing.
  const stock = `/reports-v2/export?type=inventory&${MARCH}`
  at('2027-03-31 23:00')
  const inTheEvening = await everyReport()
  at('2027-04-01 08:00')
  const before = await everyReport()
  // Only the stock is compared across midnight. The trend, for one, treats a month differently
  // while it is under way.
  expect(before[stock]).toEqual(inTheEvening[stock])

  // Functions, so that nothing is entered before the loop calls them one after the other.
  const entries: Record<string, () => Promise<unknown>> = {
    // A price far from the 10.00 paid in March, so that it would visibly shift the average if it
    // were counted there.
    purchase: () => post('/factory/purchases', steelAt(99)),
    'opening stock': () => adjust(place, 500),
    'a count that finds less': () => adjust(place, -7),
    'a return': () => post(`/factory/sales/${sale.id}/return`, { return_qty: 10, reason: '尺寸不对' }),
    'a sale': () => post('/factory/sales', { product_name: '合页', quantity: 5, unit_price: 30 }),
    'a reference price': () =>
      dataOf(boss('PUT', `/factory/materials/${steel}`, { name: '钢板', unit: '千克', reference_price: 40 })),
    'a price of work': () => dataOf(boss('PUT', `/factory/products/${hinge}`, { unit_price: 3 })),
    'a recipe': async () => {
      // The plan supplies the id of the recipe's line, which the change has to name. With 0.9 kg
      // instead of 0.5, the March output would need 72 kg and not 40.
      const { materials } = await get(`/factory/recipe-consumption/plan?product_id=${hinge}`)
      const [{ itemId: item_id, materialId: material_id }] = materials
      const items = [{ item_id, material_id, quantity: 0.9 }]
      await post('/factory/recipe-consumption/apply', { product_id: hinge, items })
    },
    'goods carried to another warehouse': async () => {
      const { id: to_warehouse_id } = await post('/factory/warehouses', { name: '新仓', type: 'material' })
      // A transfer calls the source `from_warehouse_id`, so the key is renamed and the material is
      // passed on unchanged.
      const { warehouse_id: from_warehouse_id, ...rest } = place
      const move = { ...rest, from_warehouse_id, to_warehouse_id, quantity: 30 }
      await post('/factory/multi-warehouse/transfer', move)
    },
    'new work': () => dataOf(worker.request('POST', '/factory/records', { product_id: hinge, quantity: 9 })),
    'a repair': async () => {
      const { id } = await post('/factory/equipment', { name: '冲床' })
      await post(`/factory/equipment/${id}/maintenance`, { fault_desc: '漏油', cost: 80 })
    },
    'a purchase taken back': async () => {
      // Neither the absurd price nor its removal may leave a trace in March.
      const { id } = await post('/factory/purchases', steelAt(5000))
      await dataOf(boss('DELETE', `/factory/purchases/${id}`))
    },
  }
  // The entries add up, since none is undone between the steps. Comparing after each one with the
  // same `before` makes the test fail at the first entry that alters March, and `name` tells
  // which.
  for (const [name, enter] of Object.entries(entries)) {
    await enter()
    expect(await everyReport(), name).toEqual(before)
  }
})

it('shows stock, deliveries and consumption of a month, and nothing before the factory existed', async () => {
  const { hinge } = await workInMarch()
  at('2027-04-05 08:00')
  const of = (name: string, month: string) =>
    get(`/reports-v2/${name}${name.includes('?') ? '&' : '?'}month=${month}`)
  // 100 at 12.50 and 100 at 10.00, of which 40 were used and 20 handed out.
  const stock = async (month: string) => {
    const { rows } = await of('export?type=inventory', month)
    return (rows as Fields[]).filter(({ item_type }) => item_type === 'material')
  }
  // 200 kg less 40 used and 20 handed out leaves 140, worth 140 × 11.25 = 1575.
  expect(await stock('2027-03')).toMatchObject([{ quantity: 140, unit_price: 11.25, amount: 1575 }])
  // Steel handed out counts as consumed too: 40 + 20 = 60 kg, or 675 yuan.
  expect((await of('profit/statement', '2027-03')).materialConsumeCost).toBe(60 * 11.25)
  const { sources } = await get(`/reports/result-sources?type=cost&${MARCH}`)
  // The sources are in fen, so the price is 1125 and the sum 67,500.
  expect(sum(sources as Fields[], ({ amount_cents }) => Number(amount_cents))).toBe(60 * 1125)
  const { materials } = await get(`/factory/recipe-consumption/plan?product_id=${hinge}`)
  const march = materials[0].monthly.find(({ month }: Fields) => month === '2027-03')
  // The month starts at 0 because the opening stock was itself entered on 1 March. It counts as
  // inbound together with the purchase.
  expect(march).toMatchObject({ startQty: 0, inboundQty: 200, endQty: 140, consumed: 60 })
  // No rows at all, instead of rows with a quantity of 0.
  expect(await stock('2027-02')).toEqual([])
  expect((await get('/reports-v2/inventory/turnover')).turnover).toBeGreaterThan(0)
})

it('values goods without a price at their known cost, including returned ones', async () => {
  const { hinge, worker } = await workInMarch()
  // Output of the handles goes to this warehouse, their default one, while returned goods arrive
  // in another.
  const { id: default_warehouse_id } = await post('/factory/warehouses', { name: '展厅', type: 'other' })
  const { id: handle } = await post('/factory/products', {
    name: '拉手',
    unit: '个',
    unit_price: 2,
    default_warehouse_id,
  })
  await dataOf(worker.request('POST', '/factory/records', { product_id: handle, quantity: 9 }))
  const { id } = await post('/factory/sales', { product_name: '拉手', quantity: 9, unit_price: 20 })
  // The four handles come back to a warehouse that has never held any, so their cost can't be
  // taken from its own stock.
  await post(`/factory/sales/${id}/return`, { return_qty: 4 })
  // The hinge's id is passed as `material_id`, as in the sale of March. No price is given, so the
  // cost has to come from what is known of the hinge.
  await adjust({ warehouse_id: default_warehouse_id, material_id: hinge }, 5)
  const stockRows = async (name: string) => {
    const { list } = await get(`/factory/inventory?keyword=${name}`)
    return (list as Fields[]).map((row) => [row.warehouse_name, row.quantity, row.unit_cost])
  }
  // Without a recipe, a handle costs just the 2.00 paid for the work. The sold-out warehouse keeps
  // its row and its unit cost.
  expect(await stockRows('拉手')).toEqual([
    ['展厅', 0, 2],
    ['成品仓', 4, 2],
  ])
  // Steel and work together: 0.5 × 11.25 + 1.50 = 7.125, the same in both warehouses.
  expect(await stockRows('合页')).toEqual([
    ['成品仓', 50, 0.5 * 11.25 + 1.5],
    ['展厅', 5, 0.5 * 11.25 + 1.5],
  ])
})
