/*
 * Sells scrap through the form while the first answer gets lost, then repeats the sale. Cash and
 * stock are read from the service before and after, so a sale that was booked twice would show in
 * both.
 */
import { expect, it } from 'vitest'
import { monthOf, today } from '../service/clock'
import { button, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()

it('sells scrap once when the response is lost, with matching cash and stock', async () => {
  const cash = async () =>
    (
      await app.request<{ endingCashCents: number }>(
        people.finance,
        `/factory/finance/reports/cash-flow?period=${monthOf(today())}`,
      )
    ).endingCashCents
  const scrapStock = async () =>
    (await app.request<{ quantity: number }[]>(people.boss, '/scrap/waste-inventory'))[0]!.quantity
  const before = { cash: await cash(), stock: await scrapStock() }

  const page = await app.open('/factory/scrap', { as: people.boss })
  await button(page, '卖出废料').click()
  await button(page, '确认卖出（现款）').click()
  await page.getByText('请选择要卖的废料').first().waitFor()
  await button(page, /^废料/).click()
  await button(page, '钢板边角料').click()
  await button(page, /^客户/).click()
  await button(page, '东升家具厂').click()
  await page.getByLabel('数量').fill('12.5')
  await page.getByLabel('单价').fill('1.15')
  // 12.5 × 1.15 is 14.375, which is rounded up to 14.38. The same amount appears as 1438 cents in
  // the cash check below.
  await page.getByText('¥14.38元').waitFor()
  await loseResponse(page, '**/factory/sales')
  await button(page, '确认卖出（现款）').click()
  await page.getByText('没收到回音').waitFor()
  // Sends the unchanged form again, as a user would who doesn't know whether the first attempt
  // arrived.
  await button(page, '确认卖出（现款）').click()
  await waitForToast(page, '卖出成功，废料库已减库存')

  await page.getByText('-12.5').waitFor()
  await page.getByText(`废料库在库 ${before.stock - 12.5}`).waitFor()
  // A sale booked twice would have taken 25.
  expect(await scrapStock()).toBe(before.stock - 12.5)
  expect(await cash()).toBe(before.cash + 1438)
  await page.getByRole('tab', { name: '产品废料率排行' }).click()
  await page.getByText('已卖 12.5').waitFor()
})
