/*
 * Checks the annual report from a sale made through the API to the exported file. The income read
 * before the sale is the baseline for the sum expected on the page, and an intercepted response
 * removes one part of the report so that its separate reload can be tested.
 */
import { expect, it } from 'vitest'
import { yuanText } from '../src/core/format/money'
import { button, people, useApp } from './support'

const app = useApp()

interface Year {
  domains: { business: { income: number }; trade: { sales_amount: number } }
}
const year = () => app.request<Year>(people.boss, '/reports-v2/annual')

it("includes today's sale in the year, reloads a failed part alone, and exports the report", async () => {
  const { income } = (await year()).domains.business
  await app.request(people.boss, '/factory/sales', {
    product_name: '旧货架',
    quantity: 3,
    unit_price: 33.335,
  })
  const page = await app.open('/factory/dashboard', { as: people.boss, width: 1280 })
  await page.route('**/reports-v2/annual?*', async (route) => {
    const response = await route.fetch()
    const body = (await response.json()) as { data: { domains: Partial<Year['domains']> } }
    // Only the request for all parts loses its trade data. The retry for a single part has another
    // ending and passes unchanged, so the route can stay in place.
    if (route.request().url().endsWith('domain=all')) delete body.data.domains.trade
    await route.fulfill({ response, json: body })
  })
  await page.getByRole('link', { name: '年度报表' }).click()
  // 3 × 33.335 = 100.005, which is rounded to 100.01. The same sum is looked up in both parts, so
  // the test data must have equal business income and trade sales.
  const sum = yuanText(income + 100.01)
  const part = (name: string) => page.getByRole('region', { name: `${name}年度数据` })
  await part('经营').getByText(sum).first().waitFor()
  await page.getByText('以下分区暂不可用：采销，可单独重试').waitFor()
  await part('采销').getByText('未返回该分区数据，请重试').waitFor()
  await button(page, '重试加载采销分区').click()
  await part('采销').getByText(sum).first().waitFor()
  expect(await page.getByText('以下分区暂不可用').count()).toBe(0)

  // The wait starts before the click and is awaited afterwards, so a fast download can't be
  // missed.
  const file = page.waitForEvent('download')
  await button(page, '导出年度报表（表格文件）').click()
  expect((await file).suggestedFilename()).toBe(`Kelvra_年度报表_${new Date().getFullYear()}.xlsx`)
  await button(page, '上一年').click()
  await part('员工个人收入').waitFor()
  await button(page, '下一年').click()
  await part('经营').getByText(sum).first().waitFor()
  expect(await button(page, '下一年').isDisabled()).toBe(true)
})
