/*
 * End-to-end tests of the operator's console: errors reported from phones, support tickets and
 * announcements. Each test acts on one side and checks the other, so a worker's error or ticket
 * has to reach the console, and an announcement has to reach the users. Where a response is lost,
 * the operator repeats or continues the step, and the result must be neither doubled nor
 * overwritten by old text.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { button, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()
const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true }).click()

it("shows an error from a user's phone, and reopens it when it occurs again after being resolved", async () => {
  const phone = await app.open('/home', { as: people.worker })
  // The button shows that the page is running. The wait for the report is set up before the error
  // is raised, otherwise a quick response could be missed.
  const fail = async () => {
    await button(phone, '记 工').waitFor()
    const reported = phone.waitForResponse('**/api/logs/report')
    // Rejecting from a timer leaves the promise unhandled in the page. Returned from evaluate, it
    // would fail the test instead. The tags in the message must show up in the console as plain
    // text.
    await phone.evaluate(() => void setTimeout(() => Promise.reject(new RangeError('<i>单价</i>读不出来'))))
    await reported
  }
  await fail()

  const page = await app.open('/admin/errors', { as: people.operator })
  const fault = page.getByRole('article').filter({ hasText: 'RangeError' })
  await fault.getByText('<i>单价</i>读不出来').click()
  await fault.getByText('发生次数：1').waitFor()
  await fault.getByRole('button', { name: '✓ 标记已解决' }).click()
  await fault.getByText('已解决').first().waitFor()
  // This filter stays on during the later refresh, so the error can come back into view only if it
  // has been reopened. A count of 2 then shows that the old entry was continued.
  await button(page, /^状态/).click()
  await button(page, '待处理').click()
  await fault.waitFor({ state: 'detached' })

  await phone.reload()
  await fail()
  await button(page, '刷新').click()
  await fault.getByText('发生次数：2').waitFor()

  // A worker who opens the console's address is sent to the home page.
  await phone.goto(`${app.url}/admin`)
  await phone.waitForURL('**/home')
})

it('keeps each reply to a ticket, also a second one in the same state', async () => {
  const phone = await app.open('/help?tab=feedback', { as: people.worker })
  await phone.getByLabel('反馈内容').fill('少了一笔工资')
  await button(phone, '提交反馈').click()
  const reported = await phone.getByText(/^反馈已提交，工单编号：/).textContent()
  // Drops whatever isn't a digit, so a text ending in 工单编号：17 gives 17. This holds as long as the
  // text contains no other digits.
  const id = Number(reported!.replace(/\D/g, ''))

  const page = await app.open('/admin', { as: people.operator })
  await tab(page, '支持工单')
  await page.getByRole('button', { name: `#${id} 少了一笔工资` }).click()
  const sheet = page.getByRole('dialog', { name: '工单处理' })
  await sheet.getByText('手机：13800000001').waitFor()
  const storedTicket = async () => {
    const { list } = await app.request<{ list: { id: number }[] }>(people.operator, '/support-tickets')
    return list.find((ticket) => ticket.id === id)
  }
  for (const resolution of ['正在核对流水', '已补记，请刷新账本']) {
    await sheet.getByLabel('处理说明').fill(resolution)
    // In the second round the toast of the first may still be showing, so it is this response that
    // proves the second reply was saved.
    const response = page.waitForResponse('**/api/support-tickets/*')
    await button(page, '开始处理').click()
    await response
    await waitForToast(page, '工单已更新')
    expect(await storedTicket()).toMatchObject({ status: 'in_progress', resolution })
  }

  // After a lost response, the list still has the old note, which would replace the new one when opened
  // again.
  const last = '已和您通过电话'
  await sheet.getByLabel('处理说明').fill(last)
  await loseResponse(page, '**/api/support-tickets/*')
  await button(page, '等待用户').click()
  await sheet.getByText('没收到回音，不知道保存了没有。').waitFor()
  await page.keyboard.press('Escape')
  await button(page, '放弃').click()
  await page.getByRole('button', { name: `#${id} 少了一笔工资` }).click()
  // The note isn't typed again. The ticket must end up with the last note, not with the one before
  // it.
  await button(page, '已解决').click()
  await waitForToast(page, '工单已更新')
  expect(await storedTicket()).toMatchObject({ status: 'resolved', resolution: last })
})

it('sends an announcement once when the response is lost', async () => {
  const page = await app.open('/admin', { as: people.operator, width: 1280 })
  await tab(page, '通知公告')
  // The operator also receives the announcement, sometimes before the request has finished.
  const own = page.getByRole('dialog', { name: '平台公告' })
  // Playwright runs this handler when the dialog gets in the way of an action, so the test works
  // whenever the announcement arrives.
  await page.addLocatorHandler(own, () => button(page, '知道了').click())
  await page.getByLabel('标题').fill('今晚维护')
  await page.getByLabel('正文').fill('22点起停用半小时。')
  await loseResponse(page, '**/api/admin/notifications/broadcast')
  await button(page, '发送公告').click()
  await page.getByText('没收到回音，不知道发出没有。').waitFor()
  // The operator sends the same text again by hand, and each of the two recipients checked must
  // still have it only once.
  await button(page, '发送公告').click()
  await page.getByText(/发送成功：下发 \d+ 人/).waitFor()
  for (const person of [people.worker, people.boss]) {
    const { list } = await app.request<{ list: { title: string }[] }>(person, '/notifications')
    expect(list.filter(({ title }) => title === '今晚维护')).toHaveLength(1)
  }
})
