/*
 * Sends feedback and checks that no text is lost or turned into a second ticket. One test loses
 * the response to a signed-in worker's question; the other blocks sending for a visitor who isn't
 * signed in, and who can copy the text instead.
 */
import { expect, it } from 'vitest'
import { button, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()

it('opens one ticket when the response is lost, and another for a changed question', async () => {
  const page = await app.open('/help', { as: people.worker })
  await page.getByRole('tab', { name: '意见反馈' }).click()
  const questionField = page.getByLabel('反馈内容')
  await questionField.fill('工资明细打不开')
  await loseResponse(page, '**/api/independent/feedback/ticket')
  await button(page, '提交反馈').click()
  await waitForToast(page, '网络错误')
  expect(await questionField.inputValue()).toBe('工资明细打不开')

  const confirmation = page.getByText(/^反馈已提交，工单编号：/)
  await button(page, '提交反馈').click()
  const first = await confirmation.innerText()
  await questionField.fill('工资明细又能打开了')
  await button(page, '提交反馈').click()
  // The earlier confirmation may still be on the page, so the text is polled until the ticket
  // number changes.
  await expect.poll(() => confirmation.innerText()).not.toBe(first)

  const { list } = await app.request<{ list: { description: string }[] }>(people.operator, '/support-tickets')
  const about = (text: string) => list.filter(({ description }) => description.includes(text))
  // The first question was sent twice but has one ticket, and the changed text has its own.
  expect([about('工资明细打不开').length, about('工资明细又能打开了').length]).toEqual([1, 1])
})

it("keeps a question that couldn't be sent, also without signing in, and offers to copy it", async () => {
  const page = await app.open('/feedback', {
    context: { permissions: ['clipboard-read', 'clipboard-write'] },
  })
  await page.route('**/api/independent/feedback', (route) => route.abort())
  await button(page, '提交反馈').click()
  await waitForToast(page, '请输入反馈内容')
  // Typed without choosing a field, since the rejected submission must have put the focus there.
  await page.keyboard.type('扫码以后没有反应')
  await button(page, '返回').click()
  // Going back with unsent text asks first, and staying keeps the text.
  await button(page, '继续填写').click()
  await page.getByRole('tab', { name: '问题反馈' }).click()
  await button(page, '提交反馈').click()
  await waitForToast(page, '已存本机')
  await button(page, '复制反馈内容').click()
  await waitForToast(page, '反馈内容已复制')
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('【问题反馈】扫码以后没有反应')
})
