/*
 * Tests the supplier's customers, invitation codes, deliveries and payments through requests made
 * by several accounts. The tests share one service and its seeded data, so money is checked as the
 * difference between two readings of `sums`, not as a fixed balance. Codes used up in one test
 * stay used in the next.
 */
import { beforeAll, expect, it } from 'vitest'
import { addDays, today } from '../clock'
import { SUPPLIER_CODE } from '../seed/supplierBook'
import { type TestRequest, serveTests } from '../testService'

const { as } = serveTests(beforeAll)
const supplier = as('13800000001')

const sums = async () => (await supplier('GET', '/independent/supplier/payments/stats')).data
const deliver = (body: object) => supplier('POST', '/independent/supplier/deliveries', { ...body })

it('accepts each invitation code of a factory only once', async () => {
  // Sent in lower case, because the service has to accept a code however it's typed.
  const bind = (request: TestRequest) =>
    request('POST', '/independent/supplier/relations/invite', { code: SUPPLIER_CODE.toLowerCase() })
  // Looking up the factory must not use up the code, or the binding after it would fail.
  const preview = await supplier('GET', `/independent/supplier/relations/by-code?code=${SUPPLIER_CODE}`)
  expect(preview.data.factory_name).toBe('宏达五金厂')
  expect((await bind(supplier)).data).toMatchObject({ bind_type: 'invite', entity_name: '宏达五金厂' })
  expect((await bind(supplier)).status).toBe(400)
  // Another account is refused as well: the code is spent, not just this supplier's binding.
  expect((await bind(as('13800000008'))).status).toBe(400)
  const { list } = (await supplier('GET', '/independent/supplier/relations?q=宏达')).data
  expect(list).toHaveLength(1)
  expect(list[0].factory_name_linked).toBe('宏达五金厂')
})

it('lets the boss create codes, and delete unused ones', async () => {
  const boss = as('13800000002')
  const path = '/factory/supplier-invite-codes'
  const make = async () => (await boss('POST', `${path}/generate`, { count: 1 })).data.codes[0].code as string
  const [used, spare] = [await make(), await make()]
  const other = as('13800000009')
  expect((await other('POST', '/independent/supplier/relations/invite', { code: used })).status).toBe(200)
  // A code that connected a supplier can't be deleted and stays in the list.
  expect((await boss('DELETE', `${path}/${used}`)).status).toBe(400)
  expect((await boss('DELETE', `${path}/${spare}`)).status).toBe(200)
  const codes = (await boss('GET', path)).data.list.map(({ code }: { code: string }) => code)
  expect([codes.includes(used), codes.includes(spare)]).toEqual([true, false])
  const manager = as('13800000004')
  expect((await manager('POST', `${path}/generate`, {})).status).toBe(403)
})

it("calculates the amount and due date by the customer's terms, and keeps the first payment date", async () => {
  const before = await sums()
  const terms = { payment_mode: 'credit', payment_days: 15 }
  const { data: customer } = await supplier('POST', '/independent/supplier/relations/manual', {
    entity_name: '东风机修',
    ...terms,
  })
  // Three at 0.335 make 100.5 fen, which must round up to 1.01. The free sample adds nothing but
  // has to be accepted.
  const items = [
    { product_name: '螺栓', quantity: 3, unit_price: 0.335 },
    { product_name: '样品', quantity: 1, unit_price: 0 },
  ]
  // The 90 days sent here must lose to the customer's stored 15.
  const { data: delivery } = await deliver({ relation_id: customer.id, items, payment_days: 90 })
  expect(delivery).toMatchObject({ total_amount: '1.01', due_date: addDays(today(), 15), ...terms })
  const owed = await sums()
  // Subtracting fractions leaves tiny errors, so the difference is compared to six decimals.
  expect(owed.unpaid_amount - before.unpaid_amount).toBeCloseTo(1.01, 6)
  expect(owed.overdue_amount).toBe(before.overdue_amount)

  const confirm = () => supplier('POST', `/independent/supplier/payments/${delivery.id}/confirm`)
  const { paid_at } = (await confirm()).data
  expect((await confirm()).data.paid_at).toBe(paid_at)
  expect((await sums()).paid_amount - before.paid_amount).toBeCloseTo(1.01, 6)
  // The answer is 404, as for a delivery that doesn't exist.
  const stranger = as('13800000008')
  expect((await stranger('POST', `/independent/supplier/payments/${delivery.id}/confirm`)).status).toBe(404)
})

it('accepts a new customer with only a name or a phone number', async () => {
  const items = [{ product_name: '门轴', quantity: 2, unit_price: 35 }]
  // An address alone doesn't identify a customer.
  expect((await deliver({ items, address: '河西路 8 号' })).status).toBe(400)
  const cash = await deliver({ items, contact_phone: '13900007788' })
  expect(cash.data).toMatchObject({ payment_mode: 'full', payment_days: 0, due_date: today() })
  // The contact name would be enough here, so it's the negative price that is refused.
  expect((await deliver({ contact_name: '老李', items: [{ ...items[0], unit_price: -1 }] })).status).toBe(400)
})
