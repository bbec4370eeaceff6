/*
 * Follows goods through the factory as the boss. The first test creates materials and a product
 * through the API, then lets the production card lead from one missing step to the next until the
 * chain is complete. The second looks a product up on the tracing page and then cuts off its
 * requests.
 */
import { expect, it } from 'vitest'
import { button, people, waitForToast, useApp } from './support'

const app = useApp()

it('names missing materials for a new product, and continues after the boss has bought them', async () => {
  const add = async (path: string, fields: object) =>
    (await app.request<{ id: number }>(people.boss, path, fields)).id
  // A decoy with the same name and another spec. Its id isn't kept; the product uses the φ12
  // material below.
  await add('/factory/materials', { name: '铜棒', unit: '千克', spec: 'φ8' })
  const material_id = await add('/factory/materials', { name: '铜棒', unit: '千克', spec: 'φ12' })
  const product = await add('/factory/product-wizard', {
    name: '铜把手',
    unit: '个',
    unit_price: 1.2,
    bom_items: [{ material_id, quantity: 0.2, unit: '千克' }],
  })

  const page = await app.open(`/factory/production-card?product_id=${product}`, { as: people.boss })
  await page.getByRole('heading', { name: '生产卡 · 铜把手' }).waitFor()
  await button(page, '下一步：原料库存：「铜棒」没有库存').click()
  const sheet = page.getByRole('dialog', { name: '录入采购' })
  // Shows that the purchase is filled in with the recipe's material and not with its φ8 namesake.
  await sheet.getByText('φ12').first().waitFor()
  await button(page, /^供货商/).click()
  await button(page, '鑫源钢材').click()
  await sheet.getByLabel('数量').fill('30')
  await sheet.getByLabel('单价').fill('62')
  await sheet.getByText('现款').click()
  await button(page, '确认录入').click()
  await waitForToast(page, '录入成功')
  // Going back while the sheet is still open could close the sheet instead of leaving the page.
  await sheet.waitFor({ state: 'detached' })

  await page.goBack()
  // The card has moved on: with copper in stock, the missing step is now the work report.
  await button(page, '下一步：报工：还没有人报过这个产品').waitFor()
  await button(page, '去入库').click()
  await button(page, '物料：铜把手').waitFor()
  await button(page, /^仓库/).click()
  await button(page, /^成品仓/).click()
  await page.getByLabel('数量').fill('8')
  await button(page, '提交').click()
  await waitForToast(page, '入库成功')
  await page.goBack()
  await page.getByText('库存 8 · 单位 个').waitFor()
  // Switches the card to another product, whose chain is already complete.
  await button(page, /^产品：/).click()
  await button(page, '加厚角码 30×30（个）').click()
  await page.getByText('全链已打通').waitFor()
  const { list } = await app.request<{ list: { material_id: number; quantity: number }[] }>(
    people.boss,
    '/factory/inventory?keyword=铜棒',
  )
  // Exactly one row: the 30 kg bought, under the φ12 id. Receiving 8 handles didn't consume
  // copper, or 8 × 0.2 = 1.6 kg would be missing.
  expect(list.map((row) => [row.material_id, row.quantity])).toEqual([[material_id, 30]])
})

it('follows a product through the factory, and keeps the results when the connection is lost', async () => {
  const page = await app.open('/factory/traceability', { as: people.boss, width: 1280 })
  await page.getByText('该产品暂无追溯数据').waitFor()
  await button(page, /^产品：/).click()
  await button(page, '不锈钢合页 4寸(4寸)').click()
  await button(page, '全部').click()
  await page.getByText('工人：').first().waitFor()
  await page.getByRole('tab', { name: '采购明细' }).click()
  await page.getByRole('columnheader', { name: '供应商' }).waitFor()
  await page.getByRole('cell', { name: '粤海不锈钢' }).first().waitFor()
  // Blocked only after results are on the page, because the test is about keeping them.
  await page.route('**/factory/traceability/**', (route) => route.abort())
  // Another period forces a new query, which now fails.
  await button(page, '本年').click()
  await waitForToast(page, '追溯查询失败')
  // The failed query must leave the earlier rows in place.
  await page.getByRole('cell', { name: '粤海不锈钢' }).first().waitFor()
})
