/*
 * Runs the tool endpoints through requests sent as one boss account: first a loan with its
 * returns, then issues for a machine. The stock row read before the tests is the baseline. It
 * supplies the ids for each request body, and the loan test measures its stock changes against it.
 */
import { beforeAll, expect, it } from 'vitest'
import type { Fields } from '../../../database'
import { serveTests } from '../../../testService'

const boss = serveTests(beforeAll).as('13800000002')
let stock: { warehouse_id: number; material_id: number; quantity: number }
beforeAll(async () => {
  stock = await stockNow('加厚角码 30×30')
})

const stockNow = async (name: string) =>
  (await boss('GET', '/factory/inventory')).data.list.find((row: Fields) => row.item_name === name)
/**
 * The change since the baseline, negative while tools are out.
 */
const left = async () => (await stockNow('加厚角码 30×30')).quantity - stock.quantity
const tool = (more: Fields) => ({
  product_id: stock.material_id,
  warehouse_id: stock.warehouse_id,
  quantity: 5,
  ...more,
})

it('lends tools once per request, takes back at most those lent, and keeps damaged ones out of stock', async () => {
  const entry = tool({ borrower: '王芳', loan_time: '2026-03-05 14:07:09', idempotency_key: 'web-loan:1-a' })
  const { data: loan } = await boss('POST', '/factory/tool-loans', entry)
  // Repeating the request with the same key must yield the first loan. The stock of -5 below, and
  // not -10, shows that the tools were taken only once.
  expect((await boss('POST', '/factory/tool-loans', entry)).data.id).toBe(loan.id)
  expect(await left()).toBe(-5)

  const giveBack = (body: Fields) => boss('POST', `/factory/tool-loans/${loan.id}/returns`, body)
  expect((await giveBack({ quantity: 2, condition: 'good' })).data.status).toBe('partial')
  // 2 of 5 are back already, so 4 more would make 6.
  expect((await giveBack({ quantity: 4 })).status).toBe(400)
  expect((await giveBack({ quantity: 1, return_time: '昨天' })).status).toBe(400)
  expect((await giveBack({ quantity: 3, condition: 'damaged' })).data.status).toBe('returned')
  // The 2 good tools came back to stock, but the 3 damaged ones didn't: -5 + 2 = -3.
  expect(await left()).toBe(-3)
  expect((await boss('GET', '/factory/tool-loans/outstanding')).data.list).toEqual([])
})

it('refuses unknown tools, and shows the days between two issues for a machine', async () => {
  const refused = await boss('POST', '/factory/tool-issues', tool({ product_id: 0, recipient: '王芳' }))
  expect(refused.status).toBeGreaterThanOrEqual(400)
  const machine_id = (await boss('POST', '/factory/tool-machines', { name: '冲床', code: 'C1' })).data.id
  // The later day is entered first, so the result below depends on sorting by issue time and not
  // by order of entry.
  for (const day of ['2026-03-08', '2026-03-01'])
    await boss(
      'POST',
      '/factory/tool-issues',
      tool({ recipient: '王芳', machine_id, issue_time: `${day} 08:30` }),
    )
  const { list } = (await boss('GET', `/factory/tool-machines/${machine_id}/history`)).data
  expect(list.map((use: Fields) => use.interval_days)).toEqual([7, null])
})
