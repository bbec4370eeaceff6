/*
 * Follows an independent worker from entering a factory's code to receiving the money for a
 * delivery. The code comes from the service's own seed data, so both sides agree on it. The totals
 * are read from the service before the journey and again after the delivery and the payment, and
 * only their differences are checked.
 */
import { expect, it } from 'vitest'
import type { SupplierPaymentStats } from '../src/core/model/supplierBook'
import { SUPPLIER_CODE } from '../service/seed/supplierBook'
import { backOnline, button, KEPT_OFFLINE_TEXT, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()
const sums = () => app.request<SupplierPaymentStats>(people.worker, '/independent/supplier/payments/stats')

it("connects a supplier by the factory's code, books a delivery once, and marks it as paid", async () => {
  const before = await sums()
  const page = await app.open('/supplier-payments?tab=customers', { as: people.worker })
  await button(page, '添加客户').click()
  await button(page, '输入邀请码绑定工厂').click()
  await page.getByLabel('邀请码', { exact: true }).fill(SUPPLIER_CODE)
  await page.getByText('将绑定：宏达五金厂').waitFor()
  await button(page, '绑定').click()
  await waitForToast(page, '绑定成功')

  await button(page, '记货款：宏达五金厂').click()
  const sheet = page.getByRole('dialog', { name: '添加送货货款' })
  await sheet.getByText('客户：宏达五金厂').waitFor()
  const goods = sheet.getByRole('region', { name: '货物 1' })
  await goods.getByLabel('数量').fill('250')
  // 250 × 0.99 makes 247.50, but the sum stays at 0.00 until the line has a product name.
  await goods.getByLabel('单价').fill('0.99')
  // Goods without a name aren't saved, so they aren't owed either.
  await sheet.getByText('有 1 行缺产品名称或数量').waitFor()
  await sheet.getByText('¥0.00元').waitFor()
  await goods.getByLabel('产品').fill('定位销')
  await sheet.getByText('¥247.50元').waitFor()
  await loseResponse(page, '**/independent/supplier/deliveries')
  await sheet.getByRole('button', { name: '保存' }).click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  // The sheet closes although the response was lost, because the delivery is kept in the queue.
  await sheet.waitFor({ state: 'hidden' })
  await backOnline(page)
  // The delivery is sent again in the background, so the totals are read only once it is listed.
  await page.getByRole('button', { name: '查看货款详情' }).filter({ hasText: '¥247.50' }).waitFor()
  // A delivery booked twice would add 495. The comparison allows for the tiny rounding errors of
  // adding decimal fractions.
  expect((await sums()).unpaid_amount).toBeCloseTo(Number(before.unpaid_amount) + 247.5, 6)

  await page.getByRole('button', { name: '查看货款详情' }).filter({ hasText: '宏达五金厂' }).click()
  await page.getByText('250个 × ¥0.99元').waitFor()
  await button(page, '标记已收款').click()
  await page
    .getByRole('dialog', { name: '确认已收到这笔货款？' })
    .getByRole('button', { name: '确定' })
    .click()
  await waitForToast(page, '已标记收款')
  await page.getByRole('dialog', { name: '货款详情' }).waitFor({ state: 'hidden' })
  expect((await sums()).paid_amount).toBeCloseTo(Number(before.paid_amount) + 247.5, 6)
})
