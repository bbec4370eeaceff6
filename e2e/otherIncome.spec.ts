import { expect, it } from 'vitest'
import { monthAfter, monthText } from '../src/core/format/dates'
import { currentSalaryMonth } from '../src/core/format/salaryMonth'
import { button, loseAnswer, people, useApp } from './support'

const app = useApp()
const LAST = monthAfter(currentSalaryMonth(), -1)

interface Report {
  list: { name: string; group_name: string; bonus: number }[]
}
const report = async () => (await app.ask<Report>(people.boss, `/salary/report?month=${LAST}`)).list

it('extra pay for a team goes into the month that was on screen, once', async () => {
  const before = await report()
  const page = await app.open('/factory/salary-center?tab=report', { as: people.boss })
  await button(page, '上个月').click()
  await button(page, '其他收入').click()
  await button(page, new RegExp(`^归属月份.*${monthText(LAST)}`)).waitFor()
  await page.goBack()
  await page.getByRole('link', { name: `记一笔${monthText(LAST)}的其他收入` }).click()

  await page.getByLabel('每人金额').fill('88.8')
  await page.getByRole('checkbox', { name: '全选包装组' }).check()
  await loseAnswer(page, '**/api/salary/other-income/batch')
  const send = async () => {
    await button(page, /^确认发放/).click()
    const question = page.getByRole('dialog', { name: '确认其他收入' })
    await question.getByText(`月份：${LAST}`).waitFor()
    await question.getByRole('button', { name: '确定' }).click()
  }
  await send()
  await page.getByText('没收到回音').waitFor()
  await send()
  await page.getByText(/^已记入 \d+ 人×¥88.8元/).waitFor()
  await page.waitForURL(/salary-center\?.*tab=report/)

  const more = (await report()).map(({ bonus }, place) => Math.round((bonus - before[place]!.bonus) * 100))
  expect(more).toEqual(before.map(({ group_name }) => (group_name === '包装组' ? 8880 : 0)))
})
