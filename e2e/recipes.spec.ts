import { expect, it } from 'vitest'
import { button, KEPT, people, useApp } from './support'

const app = useApp()

it('a batch whose answer is lost moves the stock once', async () => {
  interface Stock {
    list: { material_name: string; quantity: number }[]
  }
  const steel = async () => {
    const { list } = await app.ask<Stock>(people.boss, '/factory/inventory?pageSize=500')
    return list
      .filter(({ material_name }) => material_name === '冷轧钢板')
      .reduce((sum, { quantity }) => sum + Number(quantity), 0)
  }
  const before = await steel()
  const page = await app.open('/factory/bom', { as: people.boss, width: 1280 })
  let lost = 0
  await page.route('**/factory/production/batch', async (route) => {
    if (lost++) return route.continue()
    await route.fetch()
    await route.abort()
  })
  await button(page, '批量生产').first().click()
  await page.getByLabel('生产数量').fill('2')
  await button(page, '确认生产报工').click()
  await page.getByText(KEPT).waitFor()
  // The page may go: the batch stays.
  await page.reload()
  await page.getByRole('status').filter({ hasText: '已入账' }).waitFor()
  expect(await steel()).toBe(before - 2 * 62)
})
