/*
 * Tests that other income entered for the previous salary month reaches the wages report of that
 * month exactly once, even if the response to the first attempt is lost. The report is read before
 * and after, and the difference per person is compared, so existing bonuses don't matter.
 */
import { expect, it } from 'vitest'
import { monthAfter, monthText } from '../src/core/format/dates'
import { currentSalaryMonth } from '../src/core/format/salaryMonth'
import { button, KEPT_OFFLINE_TEXT, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()
const LAST = monthAfter(currentSalaryMonth(), -1)

interface Report {
  list: { name: string; group_name: string; bonus: number }[]
}
const report = async () => (await app.request<Report>(people.boss, `/salary/report?month=${LAST}`)).list

it('adds other income to the shown month once when the response is lost', async () => {
  const before = await report()
  const page = await app.open('/factory/salary-center?tab=report', { as: people.boss })
  await button(page, '上个月').click()
  await button(page, '其他收入').click()
  await button(page, new RegExp(`^归属月份.*${monthText(LAST)}`)).waitFor()
  // The form can be reached in two ways, by the button and by the link. Both have to take over the
  // month shown in the report.
  await page.goBack()
  await page.getByRole('link', { name: `记一笔${monthText(LAST)}的其他收入` }).click()

  // Fills in the form for everybody in one team and checks the month in the question before
  // confirming. The form must be open and empty.
  const enter = async (amount: string) => {
    await page.getByLabel('每人金额').fill(amount)
    await page.getByRole('checkbox', { name: '全选包装组' }).check()
    await button(page, /^确认发放/).click()
    const question = page.getByRole('dialog', { name: '确认其他收入' })
    await question.getByText(`月份：${LAST}`).waitFor()
    await question.getByRole('button', { name: '确定' }).click()
  }
  await loseResponse(page, '**/api/salary/other-income/batch')
  await enter('88.8')
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  // The form is empty, and the page can be closed.
  await page.getByRole('button', { name: '确认发放（0人' }).waitFor()
  // The reload also shows that the kept entry survives it and is then sent again.
  await page.reload()
  await waitForToast(page, '已入账')
  await button(page, /^归属月份/).waitFor()
  await enter('11.2')
  await page.getByText(/^已记入 \d+ 人×¥11.2元/).waitFor()
  await page.waitForURL(/salary-center\?.*tab=report/)

  // Compared in whole cents, because yuan amounts are fractions: 88.8 + 11.2 = 100 yuan gives
  // 10,000. If the first entry were booked twice, it would be 18,880. People outside the team must
  // stay at 0. Both reports are expected to list people in the same order.
  const added = (await report()).map(({ bonus }, place) => Math.round((bonus - before[place]!.bonus) * 100))
  expect(added).toEqual(before.map(({ group_name }) => (group_name === '包装组' ? 10_000 : 0)))
})
