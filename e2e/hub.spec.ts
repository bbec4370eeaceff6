/*
 * Follows users through joining a factory, changing the text size and deleting an account. The
 * invitation tests cover accepting, refusing, joining by code with a lost response, and a user who
 * belongs to a factory already. The steps are done in the page; results are checked there, by
 * counting entries or by a request to the service.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import {
  backOnline,
  button,
  enterOvertime,
  KEPT_OFFLINE_TEXT,
  loseResponse,
  people,
  PASSWORD,
  waitForToast,
  useApp,
} from './support'

const app = useApp()

it("lets a worker accept a factory's invitation and continue there", async () => {
  const page = await app.open('/mine', { as: people.worker })
  await page.getByRole('link', { name: /^消息中心/ }).click()
  await button(page, /宏达五金厂邀请您加入/).click()
  await button(page, '确认加入').click()
  // The worker's own records can't be opened any more then, so unpaid wages are shown first.
  await page.getByText(/工钱还有 ¥[\d,.]+ 没收/).waitFor()
  // Joining needs this second confirmation, after the warning about unpaid wages.
  await button(page, '知道了，继续').click()
  await page.waitForURL('**/factory/worker-home')
  await page.getByText('宏达五金厂').first().waitFor()
})

it('shows the response to an answered invitation, and no buttons', async () => {
  const page = await app.open('/notifications', { as: people.worker })
  const message = button(page, /宏达五金厂邀请您加入/)
  await message.click()
  await button(page, '拒绝').click()
  await waitForToast(page, '已拒绝邀请')
  // Opening the answered message again must show the answer in place of the buttons.
  await message.click()
  await page.getByText('您已拒绝这份邀请').waitFor()
  expect(await button(page, '确认加入').count()).toBe(0)
})

it('joins a factory by code after a lost response, once all entries are uploaded', async () => {
  await app.request(people.worker, '/factory/leave', {})
  const { code } = await app.request<{ code: string }>(people.boss, '/factory/invite', {})
  const added = await app.countEntries()
  const page = await app.open(`/mine?invite_code=${code}`, { as: people.worker })
  await button(page, '确认加入').click()
  const continueButton = button(page, '知道了，继续')
  await continueButton.waitFor()
  // Any other response would show that he has joined.
  await page.route('**/api/**', (route) => route.abort())
  await loseResponse(page, '**/invite-codes/redeem')
  await continueButton.click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)

  await page.getByRole('link', { name: '记工', exact: true }).click()
  // Entered while the joining is still waiting to be sent, as one of the worker's own records. It
  // has to be uploaded before he becomes a member, after which those records can't be opened.
  await enterOvertime(page)
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await page.unroute('**/api/**')
  await backOnline(page)
  await page.waitForURL('**/factory/worker-home')
  expect(await added()).toBe(1)
})

it('keeps large print after a restart', async () => {
  const page = await app.open('/factory/mine', { as: people.manager })
  const largePrint = (page: Page) => page.getByRole('radio', { name: /^适老化/ })
  // The computed size is a text such as 16px, of which parseFloat takes the number.
  const fontSize = (page: Page) =>
    largePrint(page).evaluate((radio) => Number.parseFloat(getComputedStyle(radio).fontSize))
  const before = await fontSize(page)
  await largePrint(page).click()
  await waitForToast(page, '已切换为适老化模式')

  // Opened in the same context before the first page closes, so both share the stored settings.
  const restarted = await page.context().newPage()
  await page.close()
  await restarted.goto(`${app.url}/factory/mine`)
  await restarted.getByRole('radio', { name: /^适老化/, checked: true }).waitFor()
  expect(await fontSize(restarted)).toBeGreaterThan(before)
})

it('signs out a user who deletes the account, and rejects a new sign-in', async () => {
  const page = await app.open('/factory/mine', { as: people.factoryWorker })
  await button(page, '注销账号').click()
  await page.getByText('您在「宏达五金厂」的工资和工资条以后都看不到了').waitFor()
  await button(page, '确认注销').click()
  await page.getByLabel('工号 / 手机号').waitFor()
  await waitForToast(page, '账号已注销')
  // Asks the service directly with the account's own password, so the refusal comes from the
  // service and not from the page.
  const response = await fetch(`${app.url}/api/independent/login-by-id`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ id: people.factoryWorker, password: PASSWORD }),
  })
  expect(response.ok).toBe(false)
})

it('tells a member of a factory who follows an invitation which factory he belongs to', async () => {
  const page = await app.open('/register?invite_code=ABC234', { as: people.factoryWorker })
  await page.getByRole('dialog', { name: '您已在「宏达五金厂」' }).getByText('这个邀请用不了').waitFor()
  await button(page, '知道了').click()
  // Dismissing the message leads to the worker's home page, not to the registration form.
  await page.waitForURL('**/factory/worker-home')
})
