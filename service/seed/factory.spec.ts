/*
 * Starts the seeded service at several moments and checks through its HTTP routes that the figures
 * agree with one another. Wages are compared with output, stock with its log, and receivables with
 * credit sales. The moments cover the first seconds of a year, the end of February and an ordinary
 * evening, where date arithmetic in the seed is most likely to differ.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { fenOf, sum } from '../fields'
import { groupBy } from '../routes/factory/base/shared'
import { createTestService } from '../testService'

afterEach(() => vi.useRealTimers())

interface Figures {
  [field: string]: number
}

it.each(['2027-01-01T00:00:10', '2027-02-28T10:20:00', '2027-06-20T18:40:00'])(
  'has consistent figures when the demonstration factory starts on %s',
  async (moment) => {
    // Just `Date` is replaced, so real timers and promises still run while the service answers.
    // The clock must be set before the service is created.
    vi.useFakeTimers({ now: new Date(moment), toFake: ['Date'] })
    const service = createTestService()
    const boss = await service.as('13800000002')
    // The large page size fetches a whole list at once, since sums over a single page would not
    // match.
    const all = async (path: string) => {
      const { data } = await boss('GET', `${path}${path.includes('?') ? '&' : '?'}pageSize=100000`)
      return data.list as (Figures & { [text: string]: string })[]
    }
    const [staff, products, records, logs, stock, sales] = await Promise.all(
      ['staff', 'products', 'records', 'inventory/logs', 'inventory', 'sales'].map((path) =>
        all(`/factory/${path}`),
      ),
    )
    // The 13 products are the twelve in the seed table plus the offcuts, which the next filter
    // removes as they are not finished goods.
    expect([staff!.length, products!.length]).toEqual([26, 13])
    const made = products!.filter(({ product_type }) => String(product_type) === 'finished')
    // A finished product has at least one material plus the carton, hence more than one recipe
    // item.
    for (const { bom_item_count, priced_tiers } of made)
      expect([bom_item_count! > 1, priced_tiers]).toEqual([true, 4])
    const workshops = (await boss('GET', '/factory/groups/tree')).data
    expect(workshops.map(({ children }: { children: object[] }) => children.length)).toEqual([2, 2])

    // Piecework wages equal the sum of the output's amounts.
    for (const statement of await all('/factory/salaries')) {
      const paid = records!.filter(
        ({ user_id, work_date }) =>
          user_id === statement.user_id && String(work_date).startsWith(String(statement.salary_month)),
      )
      expect(sum(paid, ({ amount }) => fenOf(amount))).toBe(fenOf(statement.piece_amount))
    }

    // Stock always equals receipts minus issues, and never more was received than produced.
    const byItem = groupBy(logs!.toReversed(), ({ material_id }) => material_id)
    for (const { material_id, quantity } of stock!) {
      let inStock = 0
      for (const move of byItem.get(material_id) ?? []) {
        inStock += move.quantity!
        expect([inStock >= 0, inStock]).toEqual([true, move.quantity_after])
      }
      expect(inStock).toBe(quantity)
      const stored = sum(byItem.get(material_id) ?? [], (move) =>
        move.change_type === 'product_in' ? move.quantity! : 0,
      )
      // The bound is not an equality, as output may be recorded without having been put into
      // stock.
      expect(stored).toBeLessThanOrEqual(
        sum(records!, ({ product_id, quantity: made }) => (product_id === material_id ? made! : 0)),
      )
    }

    const owed = (await boss('GET', '/factory/sales-receivables/statistics')).data
    const onCredit = sales!.filter(({ payment_mode }) => String(payment_mode) === 'credit')
    expect(fenOf(owed.total_amount)).toBe(sum(onCredit, ({ total }) => fenOf(total)))
    expect(fenOf(owed.unpaid_amount)).toBe(fenOf(owed.total_amount) - fenOf(owed.received_amount))

    const now = new Date()
    const late = [...records!, ...logs!, ...sales!].filter(
      ({ created_at }) => new Date(String(created_at)) > now,
    )
    // Comparing with an empty list makes a failure print the offending rows.
    expect(late).toEqual([])
    service.close()
  },
)
