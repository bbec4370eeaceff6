/*
 * Takes one inspection from creation through its result and a defect to the quality board. Each
 * step uses the batch made by the one before, so the order matters.
 */
import { it } from 'vitest'
import { button, people, waitForToast, useApp } from './support'

const app = useApp()

it('creates an inspection, enters result and defect, and shows them on the board', async () => {
  const page = await app.open('/factory/quality', { as: people.boss })
  await button(page, '新建质检批次').click()
  await button(page, /^产品/).click()
  await button(page, /^加厚角码 30×30/).click()
  await button(page, /^检验类型/).click()
  await button(page, '出货检验').last().click()
  await page.getByLabel('检验数量').fill('10')
  await button(page, '创建').click()
  await waitForToast(page, '创建成功')

  // The new batch is the first after the list has reloaded.
  const first = page.getByRole('article').first()
  // An exact match, so that a longer text that contains 10 doesn't pass for the quantity.
  await first.filter({ hasText: '加厚角码 30×30' }).getByText('10', { exact: true }).waitFor()
  await first.getByText('待检验').waitFor()
  await first.getByRole('button', { name: /^查看质检批次/ }).click()
  await page.getByLabel('合格数').fill('8')
  await page.getByLabel('不良数').fill('1')
  await button(page, '提交结果').click()
  // 8 + 1 = 9 doesn't add up to the 10 inspected, so the result is refused until the defects are
  // set to 2.
  await page.getByText('合格数+不良数必须等于10').first().waitFor()
  await page.getByLabel('不良数').fill('2')
  await button(page, '提交结果').click()
  await waitForToast(page, '提交成功')
  const sheet = page.getByRole('dialog', { name: '质检详情' })
  // The pass rate: 8 of 10.
  await sheet.getByText('80.0%').waitFor()

  await page.getByLabel('缺陷名称').fill('缺角')
  // Far more than other defects are likely to have, so that this one comes first on the board.
  await page.getByLabel('数量').fill('9000')
  await button(page, '添加').click()
  await waitForToast(page, '添加成功')
  await sheet.getByRole('region', { name: '缺陷明细' }).getByText('缺角').waitFor()

  const board = await app.open('/factory/quality-dashboard', { as: people.boss, width: 1280 })
  await board.getByText('1. 缺角').waitFor()
})
