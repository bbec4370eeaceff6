/*
 * Checks what people see when their membership of a factory changes while they aren't looking:
 * dismissed, founding one, joining another, or joining on a second phone. The change is made
 * through `app.request` or another page, and the page under test must then explain it in a dialog
 * or message and, where the standing has changed, lead to the right home page. The order matters:
 * a page has to be open with the former standing before that standing changes.
 */
import { expect, it } from 'vitest'
import { button, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()

it('informs a dismissed worker, and opens the personal home page', async () => {
  const page = await app.open('/factory/worker-home', { as: people.factoryWorker })
  // Proves that the page was shown as a member's before the dismissal, which the reload then has
  // to discover.
  await page.getByRole('region', { name: '我的工资' }).waitFor()
  const { user } = await app.signIn(people.factoryWorker)
  await app.request(people.boss, `/factory/staff/${String(user.id)}`, {}, 'DELETE')
  await page.reload()
  await page.getByRole('dialog', { name: '您已不在工厂' }).getByText('您已离开「宏达五金厂」').waitFor()
  await button(page, '知道了').click()
  await page.waitForURL('**/home')
  await button(page, '记 工').waitFor()
})

it("opens a new boss's factory when the response is lost", async () => {
  const page = await app.open('/mine', { as: people.worker })
  // Evaluated at each click, so it serves for the first attempt and for the repeated one.
  const found = page.getByRole('dialog').getByRole('button', { name: '确认创建' })
  // Set up before the button is pressed. The page reports a network error although the factory has
  // been founded, so the second press meets an existing one.
  await loseResponse(page, '**/api/factory/create')
  await button(page, /创建工厂/).click()
  await page.getByRole('textbox', { name: '工厂名称' }).fill('小满加工厂')
  await found.click()
  await page.getByRole('dialog', { name: '建厂前请知道' }).getByText('这个账号只管工厂').waitFor()
  await button(page, '知道了，继续').click()
  await page
    .getByText(/网络错误/)
    .first()
    .waitFor()
  // Once the factory exists, only that is shown, and no longer what founding one means.
  await found.click()
  await page.getByRole('dialog', { name: '您已加入工厂' }).getByText('「小满加工厂」').waitFor()
  await button(page, '知道了').click()
  await page.waitForURL('**/factory/dashboard')
})

it("explains to a member why he can't found a factory or return to the former one", async () => {
  const { user } = await app.signIn(people.factoryWorker)
  // Prepares the conflict: the worker is dismissed and invited back by the boss, but joins another
  // factory with a code. The old invitation is still in the notifications when the page opens.
  await app.request(people.boss, `/factory/staff/${String(user.id)}`, {}, 'DELETE')
  await app.request(people.boss, `/exits/${String(user.id)}/reemploy`, {}, 'PUT')
  await app.request(people.worker, '/factory/create', { factory_name: '小满加工厂' })
  const { code } = await app.request<{ code: string }>(people.worker, '/factory/invite', {})
  await app.request(people.factoryWorker, '/factory/invite-codes/redeem', { code })
  const page = await app.open('/notifications', { as: people.factoryWorker })
  await page.getByText('宏达五金厂邀请您加入').click()
  await button(page, '确认加入').click()
  await waitForToast(page, '您已在「小满加工厂」')
  // Founding a factory has to be refused with the same explanation as returning to the former one.
  await page.goto(`${app.url}/factory/mine`)
  await button(page, /创建工厂/).click()
  await page.getByRole('textbox', { name: '工厂名称' }).fill('第二家')
  await page.getByRole('dialog').getByRole('button', { name: '确认创建' }).click()
  await waitForToast(page, '您已在「小满加工厂」')
})

it('leads a worker who joined another factory there, and accepts no entries for the former one', async () => {
  const page = await app.open('/factory/worker-home', { as: people.factoryWorker })
  await page.getByRole('region', { name: '我的工资' }).waitFor()
  const { user } = await app.signIn(people.factoryWorker)
  await app.request(people.boss, `/factory/staff/${String(user.id)}`, {}, 'DELETE')
  await app.request(people.worker, '/factory/create', { factory_name: '小满加工厂' })
  const { code } = await app.request<{ code: string }>(people.worker, '/factory/invite', {})
  await app.request(people.factoryWorker, '/factory/invite-codes/redeem', { code })
  // The open page still belongs to the former factory; reloading has to show the new one and lead
  // to its worker page.
  await page.reload()
  await page.getByRole('dialog', { name: '您已加入工厂' }).getByText('「小满加工厂」').waitFor()
  await button(page, '知道了').click()
  await page.waitForURL('**/factory/worker-home')
  await page.getByText('小满加工厂').first().waitFor()
})

it('stops accepting personal records when the user joins a factory on another phone', async () => {
  // Taken before anything is entered; calling the result at the end must give 0.
  const count = await app.countEntries()
  const { code } = await app.request<{ code: string }>(people.boss, '/factory/invite', {})
  const [firstPhone, secondPhone] = await Promise.all(
    ['/home', '/mine'].map((path) => app.open(path, { as: people.worker })),
  )
  // The record is filled in but not saved before the second phone joins, so the form belongs to
  // the time before.
  await button(firstPhone!, '记 工').click()
  await firstPhone!.getByRole('tab', { name: '切换到日工模式' }).click()
  await firstPhone!.getByLabel('金额(元)').fill('230')

  await button(secondPhone!, /加入工厂/).click()
  await secondPhone!.getByRole('textbox', { name: /邀请码/ }).fill(code)
  await button(secondPhone!, '确认加入').click()
  await button(secondPhone!, '知道了，继续').click()
  await secondPhone!.waitForURL('**/factory/worker-home')

  // This phone hasn't been reloaded and still offers the form. The entry must be refused with a
  // message, and the dialog then leads to the factory's page.
  await button(firstPhone!, '记工').click()
  await waitForToast(firstPhone!, '这笔没有记入个人账本')
  await firstPhone!.getByRole('dialog', { name: '您已加入工厂' }).getByText('「宏达五金厂」').waitFor()
  await button(firstPhone!, '知道了').click()
  await firstPhone!.waitForURL('**/factory/worker-home')
  expect(await count()).toBe(0)
})
