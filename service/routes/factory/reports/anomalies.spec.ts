/*
 * Tests the anomaly list through HTTP requests: who may change a status, when an anomaly
 * disappears or comes back as a new one, and how a quiet order is described. The first two tests
 * share the server and data set up at the top, so their changes persist and they look up anomalies
 * that are still open. The last suite asks for a factory of its own before each case and moves its
 * clock, because its result depends on the days that have passed.
 */
import { beforeAll, beforeEach, describe, expect, it } from 'vitest'
import type { ProductionAnomaly } from '../../../../src/core/model/reports/anomalies'
import { lastMonths } from '../../../clock'
import type { Fields } from '../../../database'
import { type TestRequest, useTestFactory, dataOf, serveTests } from '../../../testService'

/**
 * The later month is the default for `listed`. The earlier one is needed for the quality check,
 * which is listed under the month it belongs to.
 */
const [lastMonth, month] = lastMonths(2) as [string, string]
const { as } = serveTests(beforeAll)
const boss = as('13800000002')

const base = '/reports-v2/production/anomalies'
const listed = async (of = month) =>
  (await boss('GET', `${base}?month=${of}`)).data.anomalies as ProductionAnomaly[]
/**
 * Takes the first match in list order, which is the most urgent open one. The `!` hides a missing
 * match, so without suitable data the test breaks later, where the anomaly is used.
 */
const oneOf = async (type: string, of?: string) =>
  (await listed(of)).find((anomaly) => anomaly.source?.type === type && anomaly.status === 'open')!
const begin = { status: 'in_progress', next_action: '继续核对原始质检记录' }

it('keeps the status of an anomaly, and lets only those responsible change it', async () => {
  const check = await oneOf('quality_check', lastMonth)
  const debt = await oneOf('purchase_payable_overdue')
  const [finance, director, inspector, stranger] = (await Promise.all(
    ['13800000005', '13800000008', '13800000006', '13800000001'].map(as),
  )) as [TestRequest, TestRequest, TestRequest, TestRequest]
  const act = async (request: TestRequest, { id }: ProductionAnomaly, body: Fields = begin) =>
    (await request('POST', `${base}/${id}/action`, body)).status
  expect(await act(finance, debt)).toBe(200)
  // `ignored` is not an accepted step. The request is refused before anything is stored, so the
  // status set just before must survive, as checked below.
  expect(await act(boss, debt, { status: 'ignored' })).toBe(400)
  expect([await act(finance, check), await act(director, debt)]).toEqual([403, 403])
  expect([await act(stranger, check), await act(inspector, check)]).toEqual([403, 200])

  const after = await listed()
  expect(after.find(({ id }) => id === debt.id)).toMatchObject(begin)
  expect((await listed(lastMonth)).find(({ id }) => id === check.id)).toMatchObject(begin)
  const { fact } = (await boss('GET', `${base}/${check.id}/source`)).data
  expect(fact).toMatchObject({ 结果: '不合格' })
  expect((await boss('GET', `${base}/quality_check-1/source`)).status).toBe(404)
})

it('removes a debt from the anomalies when it is paid, and lists a repeated shortage as a new one', async () => {
  const debt = await oneOf('sales_receivable_overdue')
  const id = Number(debt.source!.id)
  const { list } = (await boss('GET', `/factory/sales-receivables?id=${id}`)).data
  // Paying exactly the unpaid amount settles the debt, so it no longer has the status `overdue`
  // that puts it on the list.
  await boss('POST', `/factory/sales-receivables/${id}/receive`, { amount: list[0].unpaid_amount })
  expect((await listed()).map((anomaly) => anomaly.id)).not.toContain(debt.id)
  expect((await boss('POST', `${base}/${debt.id}/action`, begin)).status).toBe(404)

  const short = await oneOf('inventory_low_stock')
  await boss('POST', `${base}/${short.id}/action`, { status: 'resolved', next_action: '已补货' })
  const row = (await boss('GET', '/factory/inventory?pageSize=1000')).data.list.find(
    (each: Fields) => each.id === short.source!.id,
  )
  const { warehouse_id, material_id } = row
  const move = (quantity: number) =>
    boss('POST', '/factory/inventory/adjust', { warehouse_id, material_id, quantity })
  // Matches by stock row and not by anomaly id, because the id changes when the stock falls short
  // again.
  const ofItem = async () => (await listed()).filter(({ source }) => source?.id === short.source!.id)
  await move(-1)
  expect(await ofItem()).toMatchObject([{ id: short.id, status: 'resolved' }])
  // With a safety stock of 10 and 4 on hand, the three moves leave 3, 13 and 3. The first keeps
  // the old shortage and its status, the second ends it, and the third starts a new one.
  await move(row.safety_stock)
  expect(await ofItem()).toEqual([])
  await move(-row.safety_stock)
  expect(await ofItem()).toMatchObject([{ status: 'open' }])
})

describe('an order without recent reports', () => {
  const factory = useTestFactory(beforeEach, '2027-03-01 07:00')

  it.each([
    [0, '合页 接单后没有报工', '计划 20个，完成 0个'],
    [12, '合页 已有 3 天没有报工', '计划 20个，完成 12个'],
  ])('with %d of 20 completed is listed as "%s"', async (quantity, title, description) => {
    const { id: product_id } = await dataOf(
      factory.boss('POST', '/factory/products', { name: '合页', unit: '个', unit_price: 1 }),
    )
    const worker = await factory.hire()
    const order = { product_id, target_quantity: 20, assignee_id: worker.id }
    const { id } = await dataOf(factory.boss('POST', '/factory/dispatch-orders', order))
    await dataOf(worker.request('POST', `/factory/dispatch-orders/${id}/accept`))
    if (quantity)
      await dataOf(worker.request('POST', `/factory/dispatch-orders/${id}/complete`, { quantity }))
    // Seven days later, both the order and its report of 12 pieces lie before the three-day
    // window, which starts on 5 March.
    factory.at('2027-03-08 08:00')
    const { anomalies } = await dataOf(factory.boss('GET', `${base}?month=2027-03`))
    expect(anomalies).toMatchObject([{ title, impact: { description } }])
  })
})
