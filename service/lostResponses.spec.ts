// @vitest-environment happy-dom
import fc from 'fast-check'
import { afterAll, expect, it, vi } from 'vitest'
import { independentApi } from '@/core/api/independent'
import { equipmentApi, multiWarehouseApi, scrapApi } from '@/core/api/factory/stock'
import { accountPeriodApi, tradeApi } from '@/core/api/factory/trade'
import { connectClient, type WriteOptions } from '@/core/http/client'
import { flushOutboxWhole, followRequest, listOutboxItems } from '@/core/outbox/outbox'
import { forgetStores } from '@/core/stores/defineStore'
import { ask } from '@/ui/forms/ask'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { createService } from './app'
import { anyKind, openDatabase } from './database'
import { createTestService } from './testService'

// Vitest moves this mock above the imports, so the form sheet asks the mocked `ask`, and the loop
// below decides each answer.
vi.mock('@/ui/forms/ask', () => ({ ask: vi.fn() }))

const base = createTestService()
const boss = await base.as('13800000002')
const rows = async (path: string) => {
  const { data } = await boss('GET', path)
  return (Array.isArray(data) ? data : data.list) as Record<string, never>[]
}
/**
 * Returns the row whose `by` field is the largest number, and the first such row on a tie. Without
 * a starting value, `reduce` throws on an empty list, so missing demo data stops the test at once.
 */
const most = (list: Record<string, never>[], by: string) =>
  list.reduce((one, other) => (Number(other[by]) > Number(one[by]) ? other : one))

const products = new Set((await rows('/factory/products?pageSize=500')).map(({ id }) => id))
/**
 * Up to 8 entries, each made twice with a quantity of 1 or 2, can ask for 32 units of the same
 * goods. The fullest stock row leaves the most room for that.
 */
const goods = most(
  (await rows('/factory/inventory')).filter(({ material_id }) => products.has(material_id)),
  'quantity',
)
const { warehouse_id, material_id } = goods
const otherWarehouse = (await rows('/factory/warehouses')).find(({ id }) => id !== warehouse_id)!
const receivable = (await rows('/account-periods/ledger?type=receivable')).find(
  ({ origin }) => origin !== 'trade',
)!
const sale = most(await rows('/factory/sales?pageSize=100'), 'quantity')
const scrap = most(await rows('/scrap/waste-inventory'), 'quantity')
const customer = (await rows('/factory/customers'))[0]!
const tool = { product_id: material_id, warehouse_id }
/**
 * All generated returns go against this one loan. They add up to at most 8 × 2 × 2 = 32, which
 * stays below the 40 on loan.
 */
const { data: loan } = await boss('POST', '/factory/tool-loans', { ...tool, borrower: '王芳', quantity: 40 })
/**
 * Taken after the loan is created, so that every run finds the loan under the same id and the
 * counts before a run include it.
 */
const start = base.copy()
afterAll(base.close)

/** Requests that create a row, by its kind. Nothing else in the test needs their responses. */
const KINDS: Record<string, (quantity: number, options: WriteOptions) => Promise<unknown>> = {
  // The ledger's ids can carry the prefix `manual:`, which is removed before the payment is
  // marked.
  noted_payment: (quantity, options) =>
    accountPeriodApi.markPaid(
      String(receivable.id).replace('manual:', ''),
      { amount: String(quantity) },
      options,
    ),
  supplier_delivery: (quantity, options) =>
    independentApi.createSupplierDelivery(
      {
        entity_name: '宏达',
        note: '',
        items: [{ product_name: '定位销', quantity, unit_price: 1 }],
      } as never,
      options,
    ),
  bonus: (amount, options) =>
    independentApi.createBonus({ bonus_type: 'monthly', year: 2026, month: 1, amount, note: null }, options),
  tool_loan: (quantity, options) =>
    equipmentApi.toolLoanCreate({ ...tool, borrower: '王芳', quantity }, options),
  tool_issue: (quantity, options) =>
    equipmentApi.toolIssueCreate({ ...tool, recipient: '王芳', quantity }, options),
  tool_return: (quantity, options) => equipmentApi.toolLoanReturn(loan.id, { quantity }, options),
  sale_return: (return_qty, options) => tradeApi.returnSale(sale.id, { return_qty }, options),
  sale: (quantity, options) =>
    scrapApi.sell(
      {
        product_name: scrap.material_name,
        material_id: scrap.material_id,
        warehouse_id: scrap.warehouse_id,
        unit: scrap.unit,
        customer_id: customer.id,
        payment_mode: 'cash',
        quantity,
        unit_price: 1,
        total: quantity,
      } as never,
      options,
    ),
  // The move is counted by its log rows, as `countIn` shows, and not by a kind of its own.
  transfer_out: (quantity, options) =>
    multiWarehouseApi.move(
      { from_warehouse_id: warehouse_id, to_warehouse_id: otherWarehouse.id, material_id, quantity },
      options,
    ),
}
/**
 * These keys are also the names under which `countIn` looks up the stored rows, so a new key has
 * to match a database kind or get a case there.
 */
const kinds = Object.keys(KINDS)

const entry = fc.record({
  kind: fc.constantFrom(...kinds),
  quantity: fc.constantFrom(1, 2),
  /** What is lost in each attempt to send the entry: the request, its response or nothing. */
  faults: fc.array(fc.constantFrom('none', 'requestLost', 'responseLost'), { maxLength: 3 }),
  /** Whether the user closes and reopens the form before submitting it again after a lost response. */
  reopensForm: fc.boolean(),
})

it('stores every entry exactly once when requests or responses are lost and entries are equal', async () => {
  // Opens a copy of the database, so counting can't disturb the service that is being tested. Only
  // the number of rows per kind is compared, not their quantities.
  const countIn = (copy: Buffer) => {
    const db = openDatabase(copy)
    const found = (kind: string) =>
      kind === 'transfer_out'
        ? db.find(anyKind('inventory_log'), { change_type: kind })
        : db.find(anyKind(kind))
    const counts = Object.fromEntries(kinds.map((kind) => [kind, found(kind).length]))
    db.close()
    return counts
  }
  const before = countIn(start)
  await fc.assert(
    fc.asyncProperty(fc.array(entry, { minLength: 1, maxLength: 8 }), async (entries) => {
      // Every run starts from the same bytes, so `before` holds for all runs and a failing example
      // can be replayed while fast-check shrinks it.
      const service = createService({ file: start })
      // The stubbed `fetch` reads this variable at each request, so assigning a new list changes
      // the faults for the requests that follow.
      let faults: string[] = []
      vi.stubGlobal('fetch', async (url: string, { method, headers, body }: RequestInit) => {
        // Log reports are answered before a fault is taken. Otherwise a report could use up a
        // fault that was meant for an entry.
        if (url.endsWith('/logs/report')) return Response.json({ code: 0 })
        // Only a POST takes the next fault. Once the list is empty, `shift` gives undefined and
        // requests pass normally.
        const fault = method === 'POST' ? faults.shift() : undefined
        // Here the service never sees the request. With `responseLost` it has already handled the
        // request, yet the page gets the same error and can't tell the two cases apart.
        if (fault === 'requestLost') throw new TypeError('Failed to fetch')
        const answer = await service.fetch(new Request(`http://localhost${url}`, { method, headers, body }))
        if (fault === 'responseLost') throw new TypeError('Failed to fetch')
        return answer
      })
      localStorage.clear()
      forgetStores()
      // Signing in calls the service directly instead of the stubbed `fetch`, so it needs no
      // connected client.
      const signIn = new Request('http://localhost/api/independent/login-by-id', {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify({ id: '13800000002', password: 'Kelvra2027' }),
      })
      const { token, user } = (await (await service.fetch(signIn)).json()).data
      localStorage.setItem('token', token)
      localStorage.setItem('userInfo', JSON.stringify(user))
      connectClient({
        session: { token: () => token, expire: () => undefined },
        notify: () => undefined,
        follow: followRequest,
      })

      const expectedCounts = { ...before }
      // The second form has equal contents but the faults in reverse: `['responseLost', 'none']`
      // becomes `['none', 'responseLost']`. Two equal entries must still give two rows.
      for (const { kind, quantity, faults: entryFaults, reopensForm } of entries)
        // Each entry is made twice.
        for (const attemptFaults of [entryFaults, entryFaults.toReversed()]) {
          const form = useFormSheet({
            name: 'record',
            fields: () => ({ quantity }),
            body: (fields) => ({ kind, ...fields }),
            send: (body, options) => KINDS[kind]!(body.quantity, options),
          })
          // `shift` empties the list, so a copy keeps the generated example intact for fast-check.
          faults = [...attemptFaults]
          // The first submission has its question confirmed, and those after a refusal have it
          // cancelled. The mock keeps its last answer, so it is set again for each form.
          vi.mocked(ask).mockResolvedValue('confirm')
          form.open()
          while ((await form.submit()) === 'refused') {
            vi.mocked(ask).mockResolvedValue('cancel')
            if (reopensForm) form.open()
          }
          // Counted once per form, however often it was submitted: an entry with the faults
          // `['responseLost']` adds 2 in total, one for each of its forms.
          expectedCounts[kind]!++
        }
      // Faults left over from the last form would otherwise hit the requests that flush the
      // outbox. The rows are counted only after the outbox is empty, because an entry may still be
      // waiting there.
      faults = []
      await flushOutboxWhole()
      expect(await listOutboxItems()).toEqual([])
      expect(countIn(service.copy())).toEqual(expectedCounts)
      service.close()
    }),
    { numRuns: 25 },
  )
}, 60_000)
