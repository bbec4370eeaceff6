/*
 * Tests output reports through requests to a test service and checks what they do to pay, stock,
 * logs and notifications. The setup creates a bench that is made of boards and yields sawdust as a
 * paid by-product. The tests share these goods and one stock, so their order matters: those that
 * expect exact stock rely on earlier ones having deleted their reports. The 1000 benches reported
 * further down use up the boards for the tests after them.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { addDays, today } from '../../../clock'
import type { Fields } from '../../../database'
import { type TestRequest, serveTests } from '../../../testService'

/**
 * `as` returns a function that sends requests as one account. It takes the method, the path, the
 * body and, if needed, a third argument for what travels outside the body, such as an idempotency
 * key.
 */
const { as } = serveTests(beforeAll)
const [boss, worker] = [as('13800000002'), as('13800000003')]
let board: { id: number; name: string }
let dust: { id: number }
let bench: { id: number }
let store: { id: number }

/**
 * Stock rows hold the id of a product in `material_id` too, so this also works for benches and
 * sawdust. It finds only the first row, so goods in two warehouses need another helper, and it
 * returns undefined rather than 0 if there is no row.
 */
const stockOf = async (id: number) => {
  const { list } = (await boss('GET', '/factory/inventory')).data
  return list.find((row: Fields) => row.material_id === id)?.quantity
}
/**
 * The order is boards, benches, sawdust; expectations such as [60, 10, 2] depend on it.
 */
const goods = async () => [await stockOf(board.id), await stockOf(bench.id), await stockOf(dust.id)]
const ownRecords = async () => (await worker('GET', '/factory/records/today')).data

// The warehouse, the boards and the sawdust must exist before the bench, because its recipe refers
// to their ids.
beforeAll(async () => {
  store = (await boss('POST', '/factory/warehouses', { name: '木料仓', type: 'raw' })).data
  board = (await boss('POST', '/factory/materials', { name: '木板', unit: '千克' })).data
  await boss('POST', '/factory/inventory/adjust', {
    warehouse_id: store.id,
    material_id: board.id,
    quantity: 100,
  })
  dust = (await boss('POST', '/factory/products', { name: '锯末', unit: '千克', unit_price: 0.5 })).data
  const tiers = (await boss('GET', '/salary-rate/tiers')).data.list
  // The units differ from those in stock on purpose of conversion: 0.004 tons are 4 kilograms of
  // boards per bench, and 200 grams are 0.2 kilograms of sawdust. Each tier gets the price 2.5, so
  // the worker earns this whatever his tier is, and not the 2.00 of the product itself.
  bench = (
    await boss('POST', '/factory/product-wizard', {
      name: '长凳',
      unit: '个',
      product_type: 'finished',
      unit_price: '2.00',
      default_warehouse_id: store.id,
      bom_items: [{ material_id: board.id, quantity: 0.004, unit: '吨', warehouse_id: null }],
      output_items: [
        { product_id: dust.id, quantity: 200, unit: '克', warehouse_id: store.id, payable: true },
      ],
      loss_items: [{ name: '水分', quantity: 0.1, unit: 'kg' }],
      pricing: tiers.map(({ id }: Fields) => ({ tier_id: id, unit_price: 2.5, rate_unit_id: 8 })),
    })
  ).data
})

it('stores nothing of a product whose recipe is refused', async () => {
  // The recipe is refused with 404, and the search afterwards shows that the product wasn't stored
  // ahead of it.
  const wrong = { name: '方凳', unit: '个', bom_items: [{ material_id: 1, quantity: 1, unit: '个' }] }
  expect((await boss('POST', '/factory/product-wizard', wrong)).status).toBe(404)
  expect((await boss('GET', '/factory/products?keyword=方凳')).data.total).toBe(0)
  const twin = await boss('POST', '/factory/products', { name: '长凳', unit: '个' })
  expect(twin.message).toContain('已存在')
})

it('pays the worker, uses the materials and adds the goods, and reverses this when the report is deleted', async () => {
  const before = await ownRecords()
  // The price and amount sent here must have no effect: pay is 10 × 2.5 = 25, not 9999.
  const report = { product_id: bench.id, quantity: 10, unit_price: 99, amount: 9999 }
  const { id, amount, unit_price } = (await worker('POST', '/factory/records', report)).data
  expect([unit_price, amount]).toEqual([2.5, 25])
  // Ten benches take 40 of the 100 kilograms of boards and yield 10 × 0.2 = 2 kilograms of
  // sawdust.
  expect(await goods()).toEqual([60, 10, 2])
  // Ten benches, and two kilograms of sawdust at half a yuan each.
  expect((await ownRecords()).total_amount).toBeCloseTo(before.total_amount + 26, 2)

  const changes = { quantity: 5 }
  // A worker may not correct even his own report, so the same change is then sent by the boss.
  // Half the benches remain, so 20 kilograms of boards come back and 1 kilogram of sawdust goes.
  expect((await worker('PUT', `/factory/records/${id}`, changes)).message).toContain('删除后重新报工')
  await boss('PUT', `/factory/records/${id}`, changes)
  expect(await goods()).toEqual([80, 5, 1])
  const [line] = (await boss('GET', '/factory/audit-logs')).data.list
  expect(line.action).toMatch(/修改报工记录.* 10个 → .* 5个$/)

  // A reason that consists of spaces counts as missing. This must be tried before the real
  // deletion, because a deleted record is answered with 200 before its reason is read.
  expect((await worker('DELETE', `/factory/records/${id}`, { reason: ' ' })).status).toBe(400)
  // The second deletion finds the kept copy and succeeds without doing anything. If it reversed
  // the stock again, there would be more than 100 kilograms of boards and a further log entry
  // below.
  for (const _ of [1, 2])
    expect((await worker('DELETE', `/factory/records/${id}`, { reason: '记错了' })).status).toBe(200)
  expect(await goods()).toEqual([100, 0, 0])
  const { list } = (await boss('GET', '/factory/inventory/logs?type=production_consume&pageSize=9')).data
  const used = (list as Fields[]).filter(({ material_id }) => material_id === board.id)
  // Newest first: 20 returned by the deletion, 20 by the correction to 5 benches, and 40 used by
  // the report. They add up to 0.
  expect(used.map(({ quantity }) => quantity)).toEqual([20, 20, -40])
  expect(await ownRecords()).toEqual(before)
  const [message] = (await boss('GET', '/notifications')).data.list
  expect(message.title).toBe('产量记录已删除')
})

it('uses no further material when only the quality changes, even if the recipe was corrected', async () => {
  // `stool` is declared further down, which works because `held` is first called after that.
  const held = async () => [await stockOf(board.id), await stockOf(stool.id)]
  const of = { name: '脚凳', unit: '个', unit_price: 1, default_warehouse_id: store.id }
  const bom_items = [{ material_id: board.id, quantity: 1, unit: '千克' }]
  const stool = (await boss('POST', '/factory/product-wizard', { ...of, bom_items })).data
  const { id } = (await worker('POST', '/factory/records', { product_id: stool.id, quantity: 10 })).data
  const [line] = (await boss('GET', `/factory/products/${stool.id}/bom-materials`)).data.list
  const items = [{ item_id: line.id, material_id: board.id, quantity: 2 }]
  // The recipe now takes 2 kilograms per stool, but the 10 stools reported before used 1 kilogram
  // each.
  await boss('POST', '/factory/recipe-consumption/apply', { product_id: stool.id, items })
  // Defective stools leave the stock and return when judged good, while the boards stay at 90.
  // Applying the corrected recipe here would lower them to 80.
  for (const [quality, made] of [
    ['defective', 0],
    ['good', 10],
  ]) {
    await boss('PUT', `/factory/records/${id}/quality`, { quality })
    expect(await held()).toEqual([90, made])
  }
  // The deletion gives back the 10 kilograms that were used, not the 20 of the corrected recipe.
  await boss('DELETE', `/factory/records/${id}`, { reason: '试' })
  expect(await held()).toEqual([100, 0])
})

it('doesn’t add goods again when a report is corrected after they were sold or moved', async () => {
  const step = { name: '踏板', unit: '个', unit_price: 1, default_warehouse_id: store.id }
  const { id: material_id } = (await boss('POST', '/factory/products', step)).data
  // Lists the quantity of each warehouse, since the goods will lie in two: first the default one,
  // then the shop.
  const held = async () => {
    const { list } = (await boss('GET', '/factory/inventory?keyword=踏板')).data
    return (list as Fields[]).map(({ quantity }) => quantity)
  }
  const { id } = (await worker('POST', '/factory/records', { product_id: material_id, quantity: 100 })).data
  await boss('POST', '/factory/sales', { product_name: '踏板', quantity: 70, unit_price: 9 })
  const { id: other } = (await boss('POST', '/factory/warehouses', { name: '门市' })).data
  const goods = { from_warehouse_id: store.id, to_warehouse_id: other, material_id, quantity: 30 }
  await boss('POST', '/factory/multi-warehouse/transfer', goods)
  expect(await held()).toEqual([0, 30])
  // Ten fewer were made, but the default warehouse is empty, so they are taken from the 30 in the
  // shop.
  await boss('PUT', `/factory/records/${id}`, { quantity: 90 })
  expect(await held()).toEqual([0, 20])
  // The 5 more go to the default warehouse. Only the difference from 90 is added, although 70 of
  // the goods are already sold.
  await boss('PUT', `/factory/records/${id}`, { quantity: 95 })
  expect(await held()).toEqual([5, 20])
  // The report covers 95, but only 5 + 20 are left. Stock ends at 0 in both places instead of
  // going below it.
  await worker('DELETE', `/factory/records/${id}`, { reason: '试' })
  expect(await held()).toEqual([0, 0])
})

describe('output of a past day', () => {
  const daysAgo = (days: number) => addDays(today(), -days)
  const newest = async () => (await boss('GET', '/notifications')).data.list[0] as Fields
  // Reads `me` only when called, so the setup below must find the worker before it withdraws the
  // permission.
  const allow = (enabled: boolean) => boss('PUT', `/factory/staff/${me.id}/retro-permission`, { enabled })
  let me: { id: number; group_id: number }
  beforeAll(async () => {
    const { list } = (await boss('GET', '/factory/staff')).data as { list: (typeof me & Fields)[] }
    me = list.find(({ phone }) => phone === '13800000003')!
    await allow(false)
  })

  it('counts if it was entered soon after midnight and arrived days later', async () => {
    const work_date = daysAgo(12)
    const report = { product_id: bench.id, quantity: 1, work_date, work_time: `${work_date}T23:50` }
    // The entry time is 15 minutes after the work time but on the next day. The same report is
    // first sent without it and refused, which shows that the entry time, not the arrival,
    // decides.
    const midnight = { entered_at: String(Date.parse(`${daysAgo(11)}T00:05`)) }
    expect((await worker('POST', '/factory/records', report)).message).toContain('没有补记权限')
    const { status, data } = await worker('POST', '/factory/records', report, midnight)
    expect([status, data.work_date, data.amount]).toEqual([200, work_date, 2.5])
    await worker('DELETE', `/factory/records/${data.id}`, { reason: '试' })
  })

  it('can be reported for a team with the permission, and notifies the boss of the wages that change', async () => {
    const reportForTeam = (work_date: string) =>
      worker('POST', '/factory/records/group-report', {
        group_id: me.group_id,
        product_id: bench.id,
        total_quantity: 5,
        work_date,
      })
    // The permission is still withdrawn from the setup; the same report passes once it is granted.
    expect((await reportForTeam(daysAgo(4))).message).toContain('没有补记权限')
    await allow(true)
    const { group_report_id } = (await reportForTeam(daysAgo(4))).data
    const { records } = (await boss('GET', `/factory/records/group/${group_report_id}`)).data
    // `Number` drops the leading zero, so a salary month ending in 05 is expected as 5月 in the
    // message.
    const [year, month] = String(records[0].salary_month).split('-')
    expect(await newest()).toMatchObject({
      title: '补记产量',
      summary: expect.stringContaining(`算入${year}年${Number(month)}月的工资`) as string,
    })
    for (const { id } of records) await boss('DELETE', `/factory/records/${id}`, { reason: '试' })
  })
})

it('doesn’t let workers delete output whose quality others have judged', async () => {
  const { list } = (await boss('GET', '/factory/staff?pageSize=100')).data as { list: Fields[] }
  const user_id = list.find(({ phone }) => phone === '13800000003')!.id
  // The boss enters the record for the worker, who thereby owns it and could delete it if no one
  // had judged it.
  const enter = async (quality: string) => {
    const entry = { product_id: bench.id, quantity: 3, reported_for_user_id: user_id, quality }
    return (await boss('POST', '/factory/records', entry)).data.id as number
  }
  const remove = async (request: TestRequest, id: number) =>
    (await request('DELETE', `/factory/records/${id}`, { reason: '重报' })).status
  const [good, defective, corrected] = [await enter('good'), await enter('defective'), await enter('good')]
  // A correction that changes the quality counts as a judgment, just like an entry as defective.
  await boss('PUT', `/factory/records/${corrected}`, { quality: 'returned' })
  expect([
    await remove(worker, good),
    await remove(worker, defective),
    await remove(worker, corrected),
  ]).toEqual([200, 403, 403])
  expect([await remove(boss, defective), await remove(boss, corrected)]).toEqual([200, 200])

  const { id } = (await worker('POST', '/factory/records', { product_id: bench.id, quantity: 3 })).data
  const parts = (await boss('POST', `/factory/records/${id}/quality-split`, { defective_qty: 1 })).data
  // Splitting 3 benches into 2 good and 1 defective judges both parts, so the worker can't delete
  // the good one either. His attempt must come first, as the boss's removes the record.
  for (const part of [parts.good, parts.defective])
    expect([await remove(worker, part.id), await remove(boss, part.id)]).toEqual([403, 200])
})

it('accepts output of a production line only as a team report', async () => {
  const { list } = (await boss('GET', '/factory/products?keyword=长凳')).data
  const own = (await worker('POST', '/factory/records', { product_id: bench.id, quantity: 1 })).data
  await boss('PUT', `/factory/products/${list[0].id}`, { wage_mode: 'pipeline' })
  const report = { product_id: bench.id, quantity: 2 }
  // With the same user id, the worker reports for himself and the boss for someone else. Both must
  // be refused.
  for (const request of [worker, boss]) {
    const { message } = await request('POST', '/factory/records', {
      ...report,
      reported_for_user_id: own.user_id,
    })
    expect(message).toContain('集体上报')
  }
  // Earlier records stay and can be corrected.
  expect((await boss('PUT', `/factory/records/${own.id}`, { quantity: 2 })).status).toBe(200)
  // Later tests report benches individually again, which would fail if the product stayed on the
  // line.
  await boss('PUT', `/factory/products/${list[0].id}`, { wage_mode: 'individual' })
  await worker('DELETE', `/factory/records/${own.id}`, { reason: '试' })
})

it('credits each member of a team with the full quantity, but adds the goods once', async () => {
  const { group_id } = (await worker('GET', '/factory/groups/leader-check')).data
  const { roster } = (await worker('GET', `/factory/group-roster/${group_id}`)).data
  const report = {
    group_id,
    product_id: bench.id,
    total_quantity: 5,
    worker_ids: roster.map(({ id }: Fields) => id),
  }
  const { group_report_id: id, worker_count } = (
    await worker('POST', '/factory/records/group-report', report)
  ).data
  expect(worker_count).toBe(roster.length)
  const { records } = (await boss('GET', `/factory/records/group/${id}`)).data
  // Each member is credited with all 5 benches, 5 × 2.5 = 12.5, rather than a share of them.
  expect(records.map(({ quantity, amount }: Fields) => [quantity, amount])).toEqual(
    roster.map(() => [5, 12.5]),
  )
  // The stock counts the 5 benches once, however many members there are: 20 kilograms of boards
  // used and 1 kilogram of sawdust gained.
  expect(await goods()).toEqual([80, 5, 1])

  // The id of the sawdust serves as a worker who isn't in the team. One such id refuses the whole
  // report.
  const strangers = { ...report, worker_ids: [...report.worker_ids, dust.id] }
  expect((await worker('POST', '/factory/records/group-report', strangers)).status).toBe(400)

  // One member came late. Then the count is corrected for all others, which changes their by-products too.
  const [late, ...others] = records as (Fields & { id: number; user_id: number })[]
  await boss('PUT', `/factory/records/${late!.id}`, { quantity: 2 })
  // The others still have 5 benches, so the stock keeps 5 although one record now says 2.
  expect(await goods()).toEqual([80, 5, 1])
  for (const record of others) await boss('PUT', `/factory/records/${record.id}`, { quantity: 4 })
  // Now 4 is the highest count left: 16 kilograms of boards used and 4 × 0.2 = 0.8 of sawdust. The
  // late member's 2 doesn't matter.
  expect(await goods()).toEqual([84, 4, 0.8])
  const { list } = (await boss('GET', `/factory/records?user_id=${others[0]!.user_id}&pageSize=5`)).data
  expect(list).toContainEqual(expect.objectContaining({ byproduct_of: id, quantity: 0.8 }))
  for (const record of records) await boss('DELETE', `/factory/records/${record.id}`, { reason: '重报' })
  expect(await goods()).toEqual([100, 0, 0])
  await worker('POST', '/factory/records/group-report', report)
})

it('refuses a team report until its sender knows of other reports of the same output', async () => {
  const { group_id } = (await worker('GET', '/factory/groups/leader-check')).data
  const { id: product_id } = (
    await boss('POST', '/factory/products', { name: '滑轨', unit: '副', unit_price: 3 })
  ).data
  const { roster } = (await worker('GET', `/factory/group-roster/${group_id}`)).data as { roster: Fields[] }
  // `reports` is the number of other people's reports that the sender knows of. Without it, the
  // request carries no snapshot at all.
  const reportForTeam = (request: TestRequest, reports?: number, key?: string) =>
    request(
      'POST',
      '/factory/records/group-report',
      {
        group_id,
        product_id,
        total_quantity: 10,
        ...(reports !== undefined && { expected_snapshot: { reports } }),
      },
      key ? { 'Idempotency-Key': key } : undefined,
    )
  /** What the product has earned on average per member. */
  const owed = async () => {
    const { list } = (await boss('GET', `/factory/records?product_id=${product_id}&pageSize=200`)).data
    return list.reduce((sum: number, { amount }: { amount: number }) => sum + amount, 0) / roster.length
  }

  expect((await reportForTeam(worker, 0, 'first')).status).toBe(200)
  const refused = await reportForTeam(boss, 0)
  expect(refused).toMatchObject({ status: 409, data: { code: 'CONFLICT', server: { reports: 1 } } })
  expect(refused.message).toMatch(/已为全组报过「滑轨」，每人10副$/)
  // The first response was lost. The worker's own reports don't count as reports of others.
  expect((await reportForTeam(worker, 0, 'first')).status).toBe(200)
  // Still one report's worth, so the repeated key returned success without booking the output
  // twice.
  expect(await owed()).toBe(30)

  // The boss now states the one report by the worker. His own then counts for the worker, whose
  // next attempt with 0 is refused and with 1 accepted. Three reports make 90.
  expect((await reportForTeam(boss, 1)).status).toBe(200)
  expect((await reportForTeam(worker, 0)).status).toBe(409)
  expect((await reportForTeam(worker, 1)).status).toBe(200)
  expect(await owed()).toBe(90)
  // Clients that don't send the number aren't refused.
  expect((await reportForTeam(boss)).status).toBe(200)
})

it('pays output in full even if the materials are missing in stock', async () => {
  const { amount } = (await worker('POST', '/factory/records', { product_id: bench.id, quantity: 1000 })).data
  expect(amount).toBe(2500)
  // The benches would need 4000 kilograms of boards. The stock stops at 0 instead of turning
  // negative.
  expect(await stockOf(board.id)).toBe(0)
})

it('weighs in kilograms and pays by the ton', async () => {
  const gravel = { name: '碎石', unit: '吨', price_mode: 'per_weight', unit_price: 200 }
  const { id } = (await boss('POST', '/factory/products', gravel)).data
  const weigh = (gross_weight: unknown, tare_weight: unknown) =>
    worker('POST', '/factory/records', { product_id: id, gross_weight, tare_weight })
  // The net weight is 1500 kilograms, or 1.5 tons, at 200 each. The quantity stays in kilograms
  // while the price refers to tons.
  expect((await weigh(1510.3, 10.3)).data).toMatchObject({
    quantity: 1500,
    unit: '千克',
    amount: 300,
    rate_unit: '吨',
  })
  // Refused are a net weight of zero, one below zero, a missing tare, which isn't read as 0, a net
  // weight of only 4 grams, and a missing gross weight.
  for (const [gross, tare] of [
    [5, 5],
    [5, 6],
    [5, ''],
    [5.004, 5],
    ['', 0],
  ])
    expect((await weigh(gross, tare)).status).toBe(400)
})

it('shows the materials of a product down to the raw ones', async () => {
  const set = (
    await boss('POST', '/factory/product-wizard', {
      name: '桌凳套装',
      unit: '套',
      bom_items: [
        { material_id: bench.id, material_type: 'product', quantity: 4, unit: '个' },
        { material_id: board.id, quantity: 9, unit: '千克' },
      ],
    })
  ).data
  const { tree, totals, summary } = (await boss('GET', `/factory/products/${set.id}/dependency`)).data
  expect(tree.inputs[0]).toMatchObject({ kind: 'product', child: { depth: 1, inputs: [{ name: '木板' }] } })
  // Four benches contain 4 × 4 = 16 kilograms of boards, and 9 are used directly, which makes 25.
  // They are insufficient because the 1000 benches above emptied the stock.
  expect(totals).toMatchObject([{ material_id: board.id, per_output_text: '25 千克', insufficient: true }])
  expect(summary).toMatchObject({ total_nodes: 3, input_kinds: 2 })
  const users = (await boss('GET', `/factory/bom-material-references?material_id=${bench.id}`)).data
  expect(users).toEqual({ count: 1, products: [{ id: set.id, name: '桌凳套装' }] })
})

it('lets a manager of one team enter and change output only there', async () => {
  const manager = as('13800000004')
  const { list } = (await boss('GET', '/factory/staff')).data as { list: (Fields & { id: number })[] }
  const workers = list.filter((person) => person.factory_role === 'worker' && person.group_id)
  // The test data must have workers in at least two teams, and the manager found by role must be
  // the account that `manager` signs in with.
  const ownTeamWorker = workers[0]!
  const otherTeamWorker = workers.find((person) => person.group_id !== ownTeamWorker.group_id)!
  const { id } = list.find(({ factory_role }) => factory_role === 'manager')!
  await boss('PUT', `/factory/roles/users/${id}/scopes`, { group_ids: [ownTeamWorker.group_id] })

  const bookFor = (request: TestRequest, person: Fields) =>
    request('POST', '/factory/records', {
      product_id: bench.id,
      quantity: 1,
      reported_for_user_id: person.id,
    })
  expect([
    (await bookFor(manager, ownTeamWorker)).status,
    (await bookFor(manager, otherTeamWorker)).status,
  ]).toEqual([200, 403])
  // The boss enters this record because the manager was just refused; it gives the manager
  // something outside his team to change and delete.
  const elsewhere = (await bookFor(boss, otherTeamWorker)).data.id as number
  expect((await manager('PUT', `/factory/records/${elsewhere}`, { quantity: 2 })).status).toBe(403)
  expect((await manager('DELETE', `/factory/records/${elsewhere}`, { reason: '试试' })).status).toBe(403)
})
