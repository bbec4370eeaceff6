/*
 * Runs the comparison twice: through the endpoint, on data made by ordinary requests, where
 * nothing may differ, and then directly on a database copy with two altered rows.
 */
import { expect, it } from 'vitest'
import { openDatabase } from '../../../database'
import { createTestService } from '../../../testService'
import { consistencyOf } from './consistency'

it('finds nothing in correct data, and names a wrong stock and a wrong debt', async () => {
  const service = createTestService()
  const boss = await service.as('13800000002')
  const credit = { payment_mode: 'credit', payment_days: 30 }
  // 7 × 0.335 is 2.345, exactly half a fen, so documents and ledger agree only if they round
  // alike.
  const sale = { product_name: '加厚角码 30×30', quantity: 7, unit: '个', unit_price: 0.335, ...credit }
  const { id } = (await boss('POST', '/factory/sales', sale)).data
  await boss('POST', `/factory/sales/${id}/return`, { return_qty: 2 })
  await boss('POST', `/factory/sales-receivables/${id}/receive`, { amount: 1 })
  // Milligrams that add up to about half of the last decimal shown.
  const { data: dye } = await boss('POST', '/factory/materials', { name: '染料', unit: '千克' })
  const [{ id: warehouse_id }] = (await boss('GET', '/factory/warehouses')).data.list
  for (const quantity of [0.2, -0.00055])
    await boss('POST', '/factory/inventory/adjust', { warehouse_id, material_id: dye.id, quantity })
  const { checks, issues } = (await boss('GET', '/factory/reconcile')).data
  expect(issues).toEqual([])
  // One check for the stock and one each for receivables, payables, wages and advances.
  expect(checks.map(({ status }: { status: string }) => status)).toEqual(Array(5).fill('PASS'))
  const manager = await service.as('13800000004')
  expect((await manager('GET', '/factory/reconcile')).status).toBe(403)

  const db = openDatabase(service.copy())
  const factoryId = db.first('account', { phone: '13800000002' })!.factory_id!
  // Writing straight to the row adds no movement, so the stock is now 3 above its log.
  const stock = db.first('inventory', { factory_id: factoryId })!
  db.change('inventory', stock.id, { quantity: stock.quantity + 3 })
  // Price and total change together, as 7 × 0.435 = 3.045 rounds to 3.05. Only the ledger still
  // has the old amount.
  db.change('sale', id, { unit_price: 0.435, total: 3.05 })
  const found = consistencyOf({ db, factoryId })
  // The results follow the order in `consistencyOf`: stock, receivables, payables, wages,
  // advances.
  expect(found.checks.map(({ status }) => status)).toEqual(['FAIL', 'FAIL', 'PASS', 'PASS', 'PASS'])
  expect(found.issues).toHaveLength(2)
  db.close()
  service.close()
})
