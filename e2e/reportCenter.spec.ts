/*
 * Compares the report pages with figures that the tests read from the service. Sales, returns and
 * purchases are created through `app.request` before the page opens, and expected amounts are
 * worked out from the service's answers, so other data in the month does no harm. The tests also
 * hold or abort requests to see that the page shows the chosen period and says when loading
 * failed.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { monthAfter, monthOf } from '../src/core/format/dates'
import { button, people, waitForToast, useApp } from './support'

const app = useApp()
/**
 * The `sv` locale writes the local day as year-month-day, from which `slice` takes month and day.
 * `toISOString()` would give the UTC day, which in China is still yesterday until 8:00.
 */
const today = () => new Date().toLocaleDateString('sv')
/**
 * Drops the sign and groups thousands, so -1234.5 becomes "1,234.50"; a minus sign has to be
 * looked for separately.
 */
const yuan = (amount: number) =>
  Math.abs(amount).toLocaleString('zh-CN', { minimumFractionDigits: 2, maximumFractionDigits: 2 })

interface Profit {
  revenue: number
  netProfit: number
}
/** The profit or, in a month without sales, the costs. */
const result = (page: Page, { netProfit }: Profit) =>
  page
    .getByRole('region', { name: '本月利润' })
    .getByText(`¥${yuan(netProfit)}元`)
    .first()
const profit = () =>
  app.request<Profit>(people.boss, `/reports-v2/profit/statement?month=${today().slice(0, 7)}`)

it("includes today's sale and return in the day, its documents, the month and the export", async () => {
  const before = await profit()
  // This price makes each line round on its own: 3 pieces are 100.005, shown as 100.01, and the
  // returned one is shown as -33.34. The two that stay come to exactly 66.67, all of which counts
  // as profit.
  const goods = { product_name: '旧货架', quantity: 3, unit_price: 33.335 }
  const { id } = await app.request<{ id: number }>(people.boss, '/factory/sales', goods)
  await app.request(people.boss, `/factory/sales/${id}/return`, { return_qty: 1, reason: '客户拒收' })
  const after = await profit()
  expect(after.netProfit).toBeCloseTo(before.netProfit + 66.67, 6)

  const page = await app.open('/factory/reports', { as: people.boss })
  await page.getByRole('tab', { name: '销售' }).click()
  const report = page.getByRole('region', { name: '销售报表' })
  await report.getByText(yuan(after.revenue)).first().waitFor()
  const day = `${Number(today().slice(5, 7))}月${Number(today().slice(8))}日`
  await report.getByRole('button', { name: new RegExp(`^${day}`) }).click()
  const documents = report.getByRole('region', { name: `${today()} 单据明细` })
  await documents.getByText('旧货架（退货）').waitFor()
  await documents.getByText('-¥33.34').waitFor()
  await documents.getByText('100.01').waitFor()

  await button(page, '导出').click()
  // The wait starts before the click that causes the download and is awaited only afterwards, so
  // the event can't be missed.
  const file = page.waitForEvent('download')
  await button(page, /^导出 Excel/).click()
  expect((await file).suggestedFilename()).toBe(`Kelvra_销售报表_${today().slice(0, 7)}.xlsx`)
  await waitForToast(page, '导出成功')

  await page.getByRole('tab', { name: '利润' }).click()
  await result(page, after).waitFor()
  // A key figure links to its report; "back" then leaves the page.
  await button(page, '查看当月营收').click()
  // The day opened earlier has to be open again when the link leads back to the sales report.
  await documents.waitFor()
  expect(new URL(page.url()).searchParams.get('tab')).toBe('sales')
})

it('applies the chosen month to every report, export and linked page', async () => {
  const last = monthAfter(monthOf(), -1)
  const { revenue } = await app.request<Profit>(people.boss, `/reports-v2/profit/statement?month=${last}`)
  const page = await app.open('/factory/reports?tab=sales', { as: people.boss })
  const sales = page.getByRole('region', { name: '销售报表' })
  await button(page, '上一周期').click()
  await sales.getByText(yuan(revenue)).first().waitFor()
  await page.getByRole('tab', { name: '利润' }).click()
  await page.getByRole('region', { name: '本月利润' }).getByText(yuan(revenue)).waitFor()
  await page.getByRole('tab', { name: '库存' }).click()
  await page.getByText('当前库存总值').waitFor()
  await page.getByRole('tab', { name: '财务' }).click()
  await page.getByText('当前应收总额').waitFor()
  // The month has to survive the reload, or the link would lead to this month's sales.
  await page.reload()
  await button(page, '查看当月营收').click()
  await sales.getByText(yuan(revenue)).first().waitFor()

  await button(page, '导出').click()
  const file = page.waitForEvent('download')
  await button(page, /^导出 PDF/).click()
  expect((await file).suggestedFilename()).toBe(`Kelvra_销售报表_${last}.pdf`)
})

it("opens a group's first report, reloads a failed one, and ignores late responses", async () => {
  const page = await app.open('/factory/reports?group=finance', { as: people.finance, width: 1280 })
  const tabs = page.getByRole('tablist', { name: '报表分类选项卡' }).getByRole('tab')
  await tabs.first().waitFor()
  expect(await tabs.allInnerTexts()).toEqual(['利润', '财务', '库存'])
  await page.route('**/finance/ar-aging*', (route) => route.abort(), { times: 1 })
  await page.getByRole('tab', { name: '财务' }).click()
  await page.getByText('应收账款加载失败').waitFor()
  await button(page, '重试').click()
  await page.getByText('应收总额').waitFor()

  // The response for the previous month arrives after the one for this month.
  let release = () => {}
  await page.route(
    '**/profit/statement*',
    async (route) => {
      // `release` does nothing until the held request arrives here and replaces it. Only this one
      // request is held, so a later one can be answered first.
      await new Promise<void>((resolve) => (release = resolve))
      await route.continue()
    },
    { times: 1 },
  )
  await page.getByRole('tab', { name: '利润' }).click()
  await button(page, '上月').click()
  await button(page, '本月').click()
  const shown = result(page, await profit())
  await shown.waitFor()
  const arrived = page.waitForResponse('**/profit/statement*')
  release()
  await arrived
  // `isVisible()` looks once, and only after the late response has arrived, which must not have
  // replaced this month's result.
  expect(await shown.isVisible()).toBe(true)
})

it('shows a director all reports, without an export', async () => {
  const page = await app.open('/factory/reports?group=nothing', { as: people.director })
  await page.getByRole('region', { name: '生产报表' }).waitFor()
  // The group in the address is unknown, so all eight reports are offered. The anchors keep other
  // tabs, such as `日报`, out of the count.
  expect(await page.getByRole('tab', { name: /^(产量|工资|销售|采购|利润|财务|库存|品质)$/ }).count()).toBe(8)
  expect(await button(page, '导出').count()).toBe(0)

  // Returning to a custom period restores the days chosen before.
  const period = page.getByRole('group', { name: '报表周期', exact: true })
  const chosen = period.getByText(/^\d{4}-\d\d-01 至 /)
  await period.getByRole('tab', { name: '自定义' }).click()
  await button(page, '确定').click()
  await chosen.waitFor()
  await period.getByRole('tab', { name: '日报' }).click()
  await chosen.waitFor({ state: 'detached' })
  await period.getByRole('tab', { name: '自定义' }).click()
  // Closing the dialog without confirming must leave the range accepted before in place.
  await page.getByRole('dialog', { name: '选择日期范围' }).getByRole('button', { name: '关闭' }).click()
  await chosen.waitFor()
})

it('lets finance resolve an overdue payable, and shows a failed list as an error', async () => {
  // Bought 50 days ago and due after 1 day, this purchase is about 49 days overdue.
  await app.request(people.boss, '/factory/purchases', {
    product_name: '轴承',
    supplier: '急件轴承行',
    quantity: 2,
    unit_price: 45,
    payment_mode: 'credit',
    payment_days: 1,
    purchase_date: new Date(Date.now() - 50 * 86_400_000).toLocaleDateString('sv'),
  })
  const page = await app.open('/factory/reports', { as: people.finance })
  const center = page.getByRole('region', { name: '生产异常中心' })
  const overduePayable = center.getByRole('article').filter({ hasText: '应付逾期：急件轴承行' })
  // The list is below all days of the month, and a page scrolls to its top shortly after opening.
  const scrollTo = async () => {
    // Each attempt scrolls again before counting, so the poll recovers when the page jumps back to
    // its top.
    await center.getByRole('heading', { name: '异常中心' }).scrollIntoViewIfNeeded()
    return overduePayable.count()
  }
  await expect.poll(scrollTo).toBe(1)
  await overduePayable.getByRole('button', { name: '查看原始记录' }).click()
  await page.getByRole('dialog', { name: '异常原始记录' }).getByText('供应商: 急件轴承行').waitFor()
  await button(page, '知道了').click()
  await overduePayable.getByRole('button', { name: '开始处理' }).click()
  await waitForToast(page, '异常已进入处理中')
  await overduePayable.getByText('处理中').waitFor()
  // Set after the first list has loaded, so that it's the reading after the change that fails. The
  // change itself goes through, as the status from the service shows at the end.
  await page.route('**/production/anomalies?*', (route) => route.abort(), { times: 1 })
  await overduePayable.getByRole('button', { name: '标记已解决' }).click()
  await center.getByText('生产异常加载失败').waitFor()
  await center.getByRole('button', { name: '重新加载' }).click()
  await center.getByRole('article').first().waitFor()
  const { anomalies } = await app.request<{ anomalies: { title: string; status: string }[] }>(
    people.boss,
    '/reports-v2/production/anomalies',
  )
  expect(anomalies.find(({ title }) => title.includes('急件轴承行'))?.status).toBe('resolved')
})
