/*
 * Takes one accounting voucher through the browser from an unbalanced draft to posting, then
 * checks its effect in the income statement and the balance sheet. The income statement is read
 * over the API before the page opens, as the baseline for the comparison after posting. The form
 * takes yuan, whereas the statements return cents.
 */
import { expect, it } from 'vitest'
import { button, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()

interface Statement {
  periodExpenseCents: number
  preTaxProfitCents: number
  balanced: boolean
}
/**
 * The Swedish locale writes a date as 2027-03-09, so the first seven characters are the month in
 * local time; toISOString would give the UTC month.
 */
const month = () => new Date().toLocaleDateString('sv').slice(0, 7)
const read = <T>(path: string) => app.request<T>(people.finance, `/factory/finance/${path}`)
const statement = (name: string) => read<Statement>(`reports/${name}?period=${month()}`)

it('writes a voucher once when the response is lost, and shows it in the statements after approval', async () => {
  const before = await statement('income-statement')
  const page = await app.open('/factory/finance/vouchers', { as: people.finance, width: 1280 })
  await button(page, '新建凭证').click()
  const sheet = page.getByRole('dialog', { name: '新建凭证（草稿）' })
  const line = (number: number) => sheet.getByRole('region', { name: `分录 ${number}` })
  const choose = async (number: number, account: string) => {
    await line(number).getByRole('button', { name: /^科目/ }).click()
    await button(page, account).click()
  }
  await sheet.getByLabel('摘要').fill('办公室用纸')
  await choose(1, '6602 管理费用')
  await line(1).getByLabel('借方(元)').fill('100.10')
  await choose(2, '1002 银行存款')
  await line(2).getByLabel('贷方(元)').fill('50.05')
  // 100.10 in debit less 50.05 in credit leaves 50.05, and the draft can't be saved while the
  // sides differ.
  await sheet.getByText('借贷不平衡 · 贷方还差 ¥50.05').waitFor()
  expect(await button(page, '保存草稿').isDisabled()).toBe(true)
  await button(page, '加一行').click()
  await line(3).getByLabel('贷方(元)').fill('50.05')
  await button(page, '保存草稿').click()
  await page.getByText('第 3 行未选择科目').first().waitFor()
  await choose(3, '1001 库存现金')

  await loseResponse(page, '**/factory/finance/vouchers')
  await button(page, '保存草稿').click()
  await page.getByText('没收到回音').waitFor()
  // Pressing again repeats the request whose answer was lost, and must not write a second voucher.
  await button(page, '保存草稿').click()
  await waitForToast(page, '凭证草稿已保存')
  const written = await read<{ description: string }[]>(`vouchers?period=${month()}`)
  expect(written.filter(({ description }) => description === '办公室用纸')).toHaveLength(1)

  const row = page.getByRole('row', { name: /办公室用纸/ })
  for (const [step, state] of [
    ['提交', '待审核'],
    ['审核通过', '已审核'],
    ['过账', '已过账'],
  ] as const) {
    await row.getByRole('button', { name: new RegExp(`^${step}`) }).click()
    await button(page, '确认').click()
    await row.getByText(state).waitFor()
  }
  const after = await statement('income-statement')
  // 100.10 yuan are 10,010 cents. Only the line on 6602 counts as an expense, not the two credits.
  expect(after.periodExpenseCents).toBe(before.periodExpenseCents + 10_010)
  expect((await statement('balance-sheet')).balanced).toBe(true)

  await page.goto(`${new URL(page.url()).origin}/factory/finance/reports?tab=balance`)
  await page.getByText('资产=负债+权益').waitFor()
  await page.getByRole('tab', { name: '利润表' }).click()
  await page.getByText('管理费用').waitFor()
  expect(new URL(page.url()).search).toContain(`period=${month()}`)
})
