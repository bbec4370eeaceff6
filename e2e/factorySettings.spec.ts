import { expect, it } from 'vitest'
import { button, people, useApp } from './support'

const app = useApp()

it('a switch moved over a change from another window is refused, and shows what holds now', async () => {
  const page = await app.open('/factory/settings', { as: people.boss, width: 1280 })
  const other = await app.open('/factory/settings', { as: people.boss })
  const monthly = page.getByRole('switch', { name: '月薪' })
  const elsewhere = other.getByRole('switch', { name: '月薪' })
  const before = await monthly.isChecked()
  expect(await elsewhere.isChecked()).toBe(before)

  const saved = other.waitForResponse((answer) => answer.request().method() === 'PUT')
  await elsewhere.click()
  expect((await saved).ok()).toBe(true)
  await page.getByRole('switch', { name: '借支管理' }).click()
  await page.locator('.toast-fail').waitFor()
  await expect.poll(() => monthly.isChecked()).toBe(!before)
})

it('500 products are checked, taken over without the three bad ones in between, and rolled back without a trace', async () => {
  const count = async () => (await app.ask<{ total: number }>(people.boss, '/factory/products')).total
  const before = await count()
  const page = await app.open('/factory/master-data-import', { as: people.boss, width: 1280 })
  const line = (place: number) =>
    JSON.stringify({ 名称: [7, 99, 300].includes(place) ? '' : `试件 ${place}`, 单位: '件', 单价: 0.5 })
  const lines = Array.from({ length: 500 }, (_, place) => line(place))
  const text = page.getByLabel('导入数据')

  await text.fill(lines.join('\n'))
  await button(page, '预览校验').click()
  await page.getByText('存在 3 处错误，请修正后重试。').waitFor()
  expect(await button(page, '确认导入').isDisabled()).toBe(true)

  await text.fill(lines.filter((each) => !each.includes('""')).join('\n'))
  await button(page, '预览校验').click()
  await page.getByText('新增 497 行').waitFor()
  await button(page, '确认导入').click()
  await page.getByText('导入成功，整批数据已提交。').waitFor()
  expect(await count()).toBe(before + 497)

  await button(page, '回滚本批').click()
  await button(page, '回滚').last().click()
  await page.getByText('已回滚').first().waitFor()
  expect(await count()).toBe(before)
})
