/*
 * Sends requests that move money or change pay, and checks that each leaves an entry with the
 * expected text in the audit log. The first part creates a purchase, a sale, an advance, a leave
 * request and an output record. Their ids go into the paths of the table below, whose requests the
 * boss sends one after another.
 */
import { beforeAll, expect, it } from 'vitest'
import { today } from '../../../clock'
import type { Fields } from '../../../database'
import { dataOf, serveTests } from '../../../testService'

const { as } = serveTests(beforeAll)
const [boss, worker] = [as('13800000002'), as('13800000003')]

it('logs everything that moves money or changes pay, with the person who did it', async () => {
  const rows = async (path: string) => (await dataOf(boss('GET', path))).list as (Fields & { id: number })[]
  // The log is listed by time with the newest first, so its first entry belongs to the request
  // just sent.
  const newest = async () => (await rows('/factory/audit-logs'))[0]!
  const [product] = await rows('/factory/products')
  const [, tier] = await rows('/salary-rate/tiers')
  const me = (await rows('/factory/staff?pageSize=100')).find(({ phone }) => phone === '13800000003')!
  // Two pieces at 5 yuan give the 10.00 in both messages, and returning one of them gives the 5.00
  // further down. The partial payments of 4 and 3 stay below the total.
  const deal = { quantity: 2, unit_price: 5, payment_mode: 'credit', payment_days: 30 }
  const bought = await dataOf(boss('POST', '/factory/purchases', { ...deal, product_name: '机油' }))
  expect(await newest()).toMatchObject({ action: '采购 机油 ¥10.00元', user_name: '周建国' })
  const sold = await dataOf(boss('POST', '/factory/sales', { ...deal, product_name: '旧货架' }))
  expect((await newest()).action).toBe('销售 旧货架 ¥10.00元')
  const lent = await dataOf(worker('POST', '/factory/borrowing-requests', { amount: 300 }))
  const leave = { type: '事假', start_date: today(), end_date: today() }
  const off = await dataOf(worker('POST', '/attendance/leave', leave))
  const { id: made } = await dataOf(
    worker('POST', '/factory/records', { product_id: product!.id, quantity: 3 }),
  )

  for (const [method, path, body, expectedAction] of [
    ['POST', `/factory/purchase-payables/${bought.id}/pay`, { amount: 4 }, /^付款 .*4\.00元$/],
    ['POST', `/factory/sales-receivables/${sold.id}/receive`, { amount: 3 }, /^收款 .*3\.00元$/],
    ['POST', `/factory/sales/${sold.id}/return`, { return_qty: 1 }, /^销售退货 旧货架 ¥5\.00元$/],
    ['POST', `/factory/borrowing-requests/${lent.id}/approve`, { status: 'approved' }, /陈阿秀的借支 ¥300/],
    ['POST', `/attendance/leave/${off.id}/approve`, { status: 'approved' }, /^通过陈阿秀的事假/],
    [
      'POST',
      '/salary-rate/tier-prices',
      { product_id: product!.id, prices: [{ tier_id: tier!.id, unit_price: 7.5 }] },
      /工价由 .* 改为 ¥7\.50元$/,
    ],
    ['POST', '/salary-rate/bindings', { user_id: me.id, tier_id: tier!.id }, /^陈阿秀从 .* 起按/],
    ['PUT', `/salary-rate/tiers/${tier!.id}`, { daily_wage: 188 }, /日薪 ¥188/],
    ['PUT', `/factory/staff/${me.id}/retro-permission`, { enabled: true }, /^开通陈阿秀的补记权限$/],
    ['PUT', '/factory/backfill-switch', { enabled: true }, /^允许全员补记产量$/],
    ['PUT', `/factory/records/${made}/quality`, { quality: 'defective' }, /判为次品$/],
  ] as const) {
    // Each request is awaited before the log is read, as its entry must be among the newest.
    await dataOf(boss(method, path, body))
    // Searching the newest three leaves room for a request that logs more than one entry.
    expect((await rows('/factory/audit-logs?pageSize=3')).map(({ action }) => action)).toContainEqual(
      expect.stringMatching(expectedAction),
    )
  }
})
