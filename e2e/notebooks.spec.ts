/*
 * Tests a worker's own memos, loans and bonuses in the browser, mainly that an entry is counted
 * once even if the connection or the response is lost. Entries are made through the forms, partly
 * with invalid input first, which must leave the form open for a correction. The page is then
 * checked for what is waiting and what is booked, and app.request reads what the service really
 * holds. The tests share one app, and the later steps of each rely on the entries made before.
 */
import { expect, it } from 'vitest'
import { monthOf } from '../src/core/format/dates'
import { backOnline, button, KEPT_OFFLINE_TEXT, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()

interface Loan {
  counterparty: string
  amount: number
  type: string
}
/**
 * Returns duplicates too. The comparisons below use arrays of one element, and toMatchObject also
 * compares the length, so a loan booked twice would fail them.
 */
const loansWith = async (name: string) =>
  (await app.request<{ list: Loan[] }>(people.worker, '/borrowing')).list.filter(
    ({ counterparty }) => counterparty === name,
  )

it('creates a memo, finds it by tag, completes and deletes it', async () => {
  const page = await app.open('/memo?tab=todo', { as: people.worker })
  await button(page, '添加备忘录').click()
  const form = page.getByRole('dialog', { name: '添加备忘录' })
  // Two spaces must count as empty text.
  await form.getByLabel('正文').fill('  ')
  await form.getByRole('button', { name: '添加', exact: true }).click()
  await page.getByText('请输入备忘内容').first().waitFor()
  // The first line serves as the title: the button for deletion is later named 买菜 only.
  await form.getByLabel('正文').fill('买菜\n鸡蛋 牛奶')
  await form.getByRole('textbox', { name: '标签' }).fill('家里')
  await form.getByRole('button', { name: '添加', exact: true }).click()
  await form.waitFor({ state: 'hidden' })

  await button(page, '家里').click()
  const done = page.getByRole('checkbox')
  // Waits until the tag has narrowed the list to one memo, so that the click below can't hit
  // another.
  await expect.poll(() => done.count()).toBe(1)
  await page.getByText('鸡蛋 牛奶').waitFor()
  await done.click()
  await page.getByText('暂无待办').waitFor()

  await page.getByRole('tab', { name: '已完成' }).click()
  await button(page, '删除：买菜').click()
  await page.getByRole('dialog', { name: '确认删除' }).getByRole('button', { name: '删除' }).click()
  await page.getByText('暂无已完成').waitFor()
  const { list } = await app.request<{ list: { content: string }[] }>(people.worker, '/memos')
  expect(list.filter(({ content }) => content.startsWith('买菜'))).toEqual([])
})

it('books a loan once when entered offline, and allows to correct it', async () => {
  const page = await app.open('/borrowing', { as: people.worker })
  await page.getByText('老赵').waitFor()
  await button(page, '新增记录').click()
  const form = page.getByRole('dialog', { name: '新增记录' })
  await form.getByLabel('对方').fill('小李')
  await form.getByLabel('金额').fill('-5')
  await form.getByRole('button', { name: '保存' }).click()
  await page.getByText('请输入有效金额').first().waitFor()
  await form.getByLabel('金额').fill('1500')
  await page.context().setOffline(true)
  await form.getByRole('button', { name: '保存' }).click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await page.getByRole('region', { name: '待上传' }).getByText('小李').waitFor()

  await page.context().setOffline(false)
  const card = page.getByRole('button', { name: '编辑借支记录' }).filter({ hasText: '小李' })
  await card.getByText('已到期').waitFor()
  expect(await loansWith('小李')).toMatchObject([{ type: '借出', amount: 1500 }])

  await card.click()
  const edit = page.getByRole('dialog', { name: '编辑记录' })
  await edit.getByLabel('金额').fill('1200.5')
  await page.context().setOffline(true)
  await edit.getByRole('button', { name: '保存' }).click()
  // While offline, the card shows the new amount together with the waiting mark. Once online the
  // mark must go and the amount stay.
  await card.getByText('待上传').waitFor()
  await card.getByText('1,200.50').waitFor()
  await page.context().setOffline(false)
  await card.getByText('待上传').waitFor({ state: 'hidden' })
  await card.getByText('1,200.50').waitFor()
  expect(await loansWith('小李')).toMatchObject([{ type: '借出', amount: 1200.5 }])

  // A repayment settles it.
  await button(page, '新增记录').click()
  await form.getByRole('tab', { name: /^借入/ }).click()
  await form.getByLabel('对方').fill('小李')
  await form.getByLabel('金额').fill('1200.5')
  await form.getByRole('button', { name: '保存' }).click()
  // Borrowing 1200.5 from the person who was lent 1200.5 brings the balance to 0, so both cards
  // are marked as settled.
  await expect.poll(() => card.getByText('已结清').count()).toBe(2)

  // After a lost response, the loan appears once the list is reloaded, and no longer as waiting.
  await button(page, '新增记录').click()
  await form.getByLabel('对方').fill('阿强')
  await form.getByLabel('金额').fill('300')
  await loseResponse(page, '**/api/borrowing')
  await form.getByRole('button', { name: '保存' }).click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await page.getByRole('tab', { name: '借出', exact: true }).click()
  await page.getByRole('button', { name: '编辑借支记录' }).filter({ hasText: '阿强' }).waitFor()
  // Polls because the waiting entry and the booked one may be visible together for a moment.
  await expect.poll(() => page.getByText('阿强').count()).toBe(1)
})

it('counts a bonus once when the response is lost, until it is deleted', async () => {
  const page = await app.open('/bonus-manage', { as: people.worker })
  const sum = page.getByRole('region', { name: '本月已加奖金' })
  await sum.getByText('共 1 条记录').waitFor()
  await button(page, '添加奖金').click()
  const form = page.getByRole('dialog', { name: '添加奖金' })
  await form.getByLabel('金额（元）').fill('200')
  await loseResponse(page, '**/api/independent/bonuses')
  await form.getByRole('button', { name: '添加', exact: true }).click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await form.waitFor({ state: 'hidden' })
  await backOnline(page)
  await sum.getByText('共 2 条记录').waitFor()
  // The 200 just added makes 350, so 150 was there before. Counting it twice would give 550. Later
  // 1000 more makes 1,350, and deleting the 200 leaves 1,150.
  await sum.getByText('350.00').waitFor()

  // The next bonus needs a new type.
  await button(page, '添加奖金').click()
  await form.getByLabel('金额（元）').fill('1000')
  await form.getByRole('button', { name: '添加', exact: true }).click()
  await page.getByText('请选择奖金类型').first().waitFor()
  await form.getByRole('tab', { name: '年度奖金' }).click()
  await form.getByRole('button', { name: '添加', exact: true }).click()
  await sum.getByText('1,350.00').waitFor()

  await button(page, '删除：月度奖金 ¥200.00元').click()
  await page.getByRole('dialog', { name: '确认删除' }).getByRole('button', { name: '删除' }).click()
  await sum.getByText('1,150.00').waitFor()
  const { month_bonus } = await app.request<{ month_bonus: unknown }>(
    people.worker,
    `/independent/stats?${new URLSearchParams({ year: monthOf().slice(0, 4), month: monthOf().slice(5) })}`,
  )
  // The type of the sum is left open, so it is converted first: both 1150 and the string "1150.00"
  // pass.
  expect(Number(month_bonus)).toBe(1150)
})
