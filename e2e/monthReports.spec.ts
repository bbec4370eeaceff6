/*
 * Books wages, a purchase and an inspection through the service, then checks that the month's
 * figures move by those amounts and that the pages show them. The figures are read before and
 * after the bookings, so data that already exists doesn't matter. The later reading supplies the
 * text expected on the report, salary, quality and annual pages, so nothing may be booked between
 * that reading and the page checks.
 */
import { expect, it } from 'vitest'
import { button, people, useApp } from './support'

const app = useApp()
/**
 * The Swedish locale writes dates as YYYY-MM-DD, so the first seven characters are the month, as
 * in 2025-03.
 */
const today = () => new Date().toLocaleDateString('sv')
const month = () => today().slice(0, 7)
/**
 * Drops the sign, so a cost of -90 and one of 90 both give 90.00.
 */
const yuan = (amount: number) =>
  Math.abs(amount).toLocaleString('zh-CN', { minimumFractionDigits: 2, maximumFractionDigits: 2 })

interface Profit {
  materialCost: number
  laborCost: number
  netProfit: number
}
const profit = () => app.request<Profit>(people.boss, `/reports-v2/profit/statement?month=${month()}`)

const defective = async () =>
  (
    await app.request<{ defective_quantity: number }>(
      people.boss,
      `/reports-v2/production/quality?month=${month()}`,
    )
  ).defective_quantity

it("includes a day's work, wages, a purchase and an inspection in the month's figures and documents", async () => {
  const { user } = await app.signIn(people.factoryWorker)
  const before = await profit()
  const defectiveBefore = await defective()
  await app.request(people.boss, '/factory/purchases', { product_name: '机油', quantity: 2, unit_price: 45 })
  const [year, number] = month().split('-').map(Number)
  const otherIncome = { user_ids: [user.id], year, month: number, amount: 200.5, description: '盘点' }
  await app.request(people.boss, '/salary/other-income/batch', otherIncome)
  const { list } = await app.request<{ list: { id: number }[] }>(people.factoryWorker, '/factory/products')
  const work = { product_id: list[0]!.id, quantity: 100 }
  await app.request(people.factoryWorker, '/factory/records', work)
  const check = { product_id: list[0]!.id, check_type: 'outgoing', total_qty: 40 }
  const { id } = await app.request<{ id: number }>(people.boss, '/quality/checks', check)
  // Of 40 inspected pieces 30 pass and 10 fail, so the month's defective count must rise by 10.
  await app.request(people.boss, `/quality/checks/${id}`, { pass_qty: 30, defect_qty: 10 }, 'PUT')

  const after = await profit()
  // The purchase of 2 at 45 each makes 90.
  expect(after.materialCost - before.materialCost).toBeCloseTo(90, 6)
  // The other income alone accounts for 200.5; the wages for the reported pieces must come on top.
  expect(after.laborCost - before.laborCost).toBeGreaterThan(200.5)

  const page = await app.open('/factory/reports?tab=profit', { as: people.boss })
  const costs = page.getByRole('table', { name: '成本构成' })
  await costs.getByText(yuan(after.materialCost)).waitFor()
  await costs.getByText(yuan(after.laborCost)).waitFor()

  // The documents add up to the figure above them.
  await button(page, /^看来源/).click()
  const drawer = page.getByRole('dialog', { name: '利润数字来源' })
  await drawer.getByRole('button', { name: '查看来源 机油' }).getByText('-¥90.00元').waitFor()
  const amounts = await drawer.getByText(/^-?¥[\d,.]+元$/).allTextContents()
  // Keeps the minus but strips the currency sign, commas and unit: -¥1,090.00元 becomes -1090.
  const sum = amounts.reduce((total, text) => total + Number(text.replace(/[¥,元]/g, '')), 0)
  expect(sum).toBeCloseTo(after.netProfit, 2)
  await drawer.getByRole('button', { name: '查看来源 机油' }).click()
  await page.waitForURL('**/factory/purchases?id=*')
  await page.getByText('只显示这一单').waitFor()
  await page.goBack()

  await button(page, '导出').click()
  // Waits from before the click, or a quick download could be missed.
  const file = page.waitForEvent('download')
  await button(page, /^导出 PDF/).click()
  expect((await file).suggestedFilename()).toBe(`Kelvra_利润报表_${month()}.pdf`)

  await page.getByRole('tab', { name: '工资' }).click()
  await page.getByRole('region', { name: '本月工资' }).getByText(yuan(after.laborCost)).first().waitFor()
  await page.getByRole('tab', { name: '品质' }).click()
  await page
    .getByRole('region', { name: '本月品质' })
    .getByText(`不良${defectiveBefore + 10}件`)
    .waitFor()

  await page.goto(`${app.url}/factory/annual-report`)
  const business = page.getByRole('region', { name: '经营年度数据' })
  await business.getByText(yuan(after.netProfit)).first().waitFor()
})
