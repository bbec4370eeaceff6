/*
 * Drives the factory pages in a real browser as the boss and checks that what is saved survives
 * conflicts, failures and rollbacks. Actions go through a page from `app.open`, while
 * `app.request` reads or changes the stored data directly, to play a second user or to confirm the
 * result. The tests write settings, products and allowances through one shared `app`, so amounts
 * and counts are compared with a value read at the start of the test instead of a fixed number.
 */
import { expect, it } from 'vitest'
import { monthAfter, monthOf } from '../src/core/format/dates'
import { SERVICE_BUSY_TEXT, button, people, waitForToast, useApp, writeUrlPattern } from './support'

const app = useApp()

it('rejects a switch if the settings have changed elsewhere, and shows their current state', async () => {
  const page = await app.open('/factory/settings', { as: people.boss, width: 1280 })
  const monthly = page.getByRole('switch', { name: '月薪' })
  const before = await monthly.isChecked()

  // The other change is made just before this one arrives. The page also reloads the settings in the
  // background, so it might already know an earlier change, and nothing would be rejected.
  await page.route(writeUrlPattern('/factory/config'), async (route) => {
    // The new value is the opposite of what the page showed, so the last check can tell reloaded
    // settings from old ones.
    const change = { updates: { salary_monthly: before ? '0' : '1' } }
    if (route.request().method() === 'PUT') await app.request(people.boss, '/factory/config', change, 'PUT')
    await route.continue()
  })
  // This is a different switch from the one changed elsewhere: the rejection must not depend on
  // both users touching the same setting.
  await page.getByRole('switch', { name: '借支管理' }).click()
  await waitForToast(page, '设置已被他人修改')
  // Nobody clicked this switch in the page, so it can only flip by taking over the stored value.
  // That may happen after the message appears, hence the polling.
  await expect.poll(() => monthly.isChecked()).toBe(!before)
})

it('keeps the changes of both windows to a factory', async () => {
  const office = await app.open('/factory/settings', { as: people.boss, width: 1280 })
  const phone = await app.open('/factory/settings', { as: people.boss })
  // The office window must have loaded the old address before the phone saves a new one. Otherwise
  // it could already know the new address, and the test would prove nothing.
  await office.getByLabel('联系电话').waitFor()
  await phone.getByLabel('地址').fill('宁波市北仑区 8 号')
  await button(phone, '保存工厂信息').click()
  await waitForToast(phone, '已保存')
  await office.getByLabel('联系电话').fill('13600000000')
  await button(office, '保存工厂信息').click()
  await waitForToast(office, '已保存')
  // Saving the phone number must not write back the old address that this window was showing.
  await expect.poll(() => office.getByLabel('地址').inputValue()).toBe('宁波市北仑区 8 号')
  const stored = await app.request<object>(people.boss, '/factory/settings')
  expect(stored).toMatchObject({ address: '宁波市北仑区 8 号', phone: '13600000000' })
})

it('saves an allowance once, by itself, after the service has failed', async () => {
  const page = await app.open('/factory/settings', { as: people.boss, width: 1280 })
  // Only POST is answered with 503, and such a request never reaches the service. Reading the list
  // still works.
  await page.route(writeUrlPattern('/factory/allowances'), (route) =>
    route.request().method() === 'POST'
      ? route.fulfill({ status: 503, json: { code: 503, message: '服务繁忙' } })
      : route.continue(),
  )
  await button(page, '+ 添加津贴规则').click()
  await page.getByLabel('名称', { exact: true }).fill('节日补贴')
  await page.getByLabel('金额/人/班').fill('15')
  await button(page, '保存').click()
  await waitForToast(page, SERVICE_BUSY_TEXT)

  // Nothing is pressed after this, so the rule can only appear if the app kept the entry and sent
  // it again. A repeated submission that was stored twice would fail the length check below.
  await page.unroute(writeUrlPattern('/factory/allowances'))
  await page.reload()
  await button(page, /^节日补贴/).waitFor()
  const { list } = await app.request<{ list: { name: string }[] }>(people.boss, '/factory/allowances')
  expect(list.filter(({ name }) => name === '节日补贴')).toHaveLength(1)
})

it('imports 500 products without the three invalid ones, and rolls the import back completely', async () => {
  const count = async () => (await app.request<{ total: number }>(people.boss, '/factory/products')).total
  const before = await count()
  const page = await app.open('/factory/master-data-import', { as: people.boss, width: 1280 })
  // Places 7, 99 and 300 get an empty name, which gives the three errors expected from the
  // preview.
  const line = (place: number) =>
    JSON.stringify({ 名称: [7, 99, 300].includes(place) ? '' : `试件 ${place}`, 单位: '件', 单价: 0.5 })
  const lines = Array.from({ length: 500 }, (_, place) => line(place))
  const text = page.getByLabel('导入数据')

  await text.fill(lines.join('\n'))
  await button(page, '预览校验').click()
  await page.getByText('存在 3 处错误，请修正后重试。').waitFor()
  expect(await button(page, '确认导入').isDisabled()).toBe(true)

  // Only the lines with an empty name contain two adjacent quotes, as the other texts are filled
  // and the price is a number. So 500 - 3 = 497 lines remain.
  await text.fill(lines.filter((each) => !each.includes('""')).join('\n'))
  await button(page, '预览校验').click()
  await page.getByText('新增 497 行').waitFor()
  await button(page, '确认导入').click()
  await page.getByText('导入成功，整批数据已提交。').waitFor()
  expect(await count()).toBe(before + 497)

  await button(page, '回滚本批').click()
  // The first press asks for confirmation. `last()` takes the final match on the page, since the
  // name may fit more than one button.
  await button(page, '回滚').last().click()
  await page.getByText('已回滚').first().waitFor()
  expect(await count()).toBe(before)
})

it('applies a bonus from the day it is entered, and to the previous month only on request', async () => {
  const month = monthAfter(monthOf(), -1)
  const wages = async () => {
    const { summary } = await app.request<{ summary: { total_bonus: number } }>(
      people.boss,
      `/salary/report?month=${month}`,
    )
    return summary.total_bonus
  }
  const before = await wages()
  const page = await app.open('/factory/settings', { as: people.boss })
  const bonus = page.getByRole('switch', { name: '满勤天数' })
  // A click toggles a switch, so each is clicked only when it is off. The first test flips the
  // monthly wage setting too, so its state isn't assumed here.
  if (!(await page.getByRole('switch', { name: '月薪' }).isChecked()))
    await page.getByRole('switch', { name: '月薪' }).click()
  if (!(await bonus.isChecked())) await bonus.click()
  await page.getByLabel('满勤奖(元)').fill('200')
  // The switch has this label as well, so the last match is taken. Clicking there moves the focus
  // away from the amount just typed.
  await page.getByLabel('满勤天数').last().click()
  const correction = button(page, /^改为 \d+ 天、满勤奖 ¥200\.00（补/)
  await correction.waitFor()
  // The offer to correct the previous month is already visible, so the new bonus has been
  // processed, and that month must still be unchanged.
  expect(await wages()).toBe(before)
  await correction.click()
  await waitForToast(page, '已更正')
  await correction.waitFor({ state: 'detached' })
  expect(await wages()).toBeGreaterThan(before)
})
