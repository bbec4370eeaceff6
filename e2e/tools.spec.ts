/*
 * Checks that lending and returning tools moves the stock exactly once, even if a response is lost
 * or the phone is offline. The quantities on the page are compared with the inventory of the
 * service, which the boss reads outside the browser. The last test covers a user who may look at
 * the tools but not enter anything.
 */
import { expect, it } from 'vitest'
import {
  backOnline,
  button,
  KEPT_OFFLINE_TEXT,
  loseResponse,
  people,
  waitForClosedOverlay,
  waitForToast,
  useApp,
} from './support'

const app = useApp()

it('lends tools once when the response is lost, and books partial returns', async () => {
  // Reads the first row with this name and fails if there is none. It is a function because the
  // stock is needed again after the loan and the returns.
  const stock = async () =>
    (
      await app.request<{ list: { item_name: string; quantity: number }[] }>(
        people.boss,
        '/factory/inventory',
      )
    ).list.find(({ item_name }) => item_name === '加厚角码 30×30')!.quantity
  const before = await stock()
  const page = await app.open('/factory/tool-lending', { as: people.warehouse })
  await page.getByText('暂无在借工具').waitFor()
  await button(page, '借出登记').click()
  await button(page, '确认借出').click()
  await page.getByText('借用人和数量必填').first().waitFor()
  await button(page, /^工具编号/).click()
  await button(page, /^加厚角码 30×30/).click()
  await button(page, /^工具仓编号/).click()
  await button(page, /^成品仓/).click()
  await page.getByLabel('借用人').fill('王芳')
  await page.getByLabel('数量').fill('5')
  await loseResponse(page, '**/factory/tool-loans')
  await button(page, '确认借出').click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await backOnline(page)
  await page.getByText('借出：5（已还 0）').waitFor()
  // The loan reached the service twice. Booked twice, it would have taken 10.
  expect(await stock()).toBe(before - 5)

  await button(page, '归还').click()
  await page.context().setOffline(true)
  await page.getByLabel('数量').fill('2')
  await button(page, '确认归还').click()
  await page.getByRole('region', { name: '待上传' }).getByText('王芳 归还').waitFor()
  // Tools with a queued return can't be returned again.
  await button(page, '归还').click()
  // Of the 5 tools lent, 2 are in the queued return, so at most 3 can still be returned and 4 must
  // be refused.
  await page.getByLabel('数量').fill('4')
  await button(page, '确认归还').click()
  await page.locator('[data-faulty="归还数量超过在借数量"]').waitFor()
  await page.getByLabel('数量').fill('2')
  await page.context().setOffline(false)
  // The queued return is booked while the second one is still open in the form. Only then is that
  // one confirmed, which makes 4 returned.
  await page.getByText('借出：5（已还 2）').waitFor()
  await button(page, '确认归还').click()
  await page.getByText('借出：5（已还 4）').waitFor()
  // 5 lent and 4 returned leave 1 missing.
  expect(await stock()).toBe(before - 1)
})

it('subtracts tools lent offline from the shown stock, marked until booked', async () => {
  const name = '加厚角码 30×30'
  const { list } = await app.request<{ list: { item_name: string; quantity: number }[] }>(
    people.boss,
    '/factory/inventory',
  )
  const { quantity } = list.find(({ item_name }) => item_name === name)!
  const page = await app.open('/factory/tool-lending', { as: people.warehouse })
  await button(page, '借出登记').click()
  await button(page, /^工具编号/).click()
  await button(page, /^加厚角码 30×30/).click()
  await button(page, /^工具仓编号/).click()
  await button(page, /^成品仓/).click()
  await page.getByLabel('借用人').fill('王芳')
  await page.getByLabel('数量').fill('5')
  // Nothing reaches the service here, unlike with `loseResponse`. The `*` at the end also covers
  // addresses with parameters, so repeated attempts fail too.
  await page.route('**/factory/tool-loans*', (route) => route.abort())
  await button(page, '确认借出').click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)

  await waitForClosedOverlay(page)
  await page.goto(`${app.url}/factory/inventory`)
  const row = page.locator('.row').filter({ hasText: name })
  await row.getByText((quantity - 5).toLocaleString('en')).waitFor()
  await row.getByText('待上传').waitFor()
  await page.unroute('**/factory/tool-loans*')
  await backOnline(page)
  await row.getByText('待上传').waitFor({ state: 'detached' })
  // The figure stays the same, but now comes from the booked loan. If the queued one were still
  // subtracted, 10 would be missing.
  await row.getByText((quantity - 5).toLocaleString('en')).waitFor()
})

it('offers no entries to users who may only view tools', async () => {
  const page = await app.open('/factory/tool-lending', { as: people.director })
  await page.getByText('暂无在借工具').waitFor()
  await page.getByRole('tab', { name: '机器档案' }).click()
  await page.getByText('冲床 1 号').waitFor()
  // `count` doesn't wait, so the machine must be visible first, or an unfinished page would pass.
  expect(await button(page, /登记|建档/).count()).toBe(0)
})
