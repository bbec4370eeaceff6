/*
 * Drives a browser as people whose role has just changed, and checks that they reach the pages of
 * the new role by pressing links and buttons. In the first two tests the boss changes the role on
 * one page, and the employee's page is opened only after the success toast. The third test changes
 * the role by a direct request while the manager's page stays open, so that page has to notice by
 * itself. The last one follows the entries offered to office staff and returns after each visit.
 * The tests share one app from useApp.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { button, people, waitForToast, useApp } from './support'

const app = useApp()
const KEEPER = '13900000110'

/** Opens a link under "更多功能" on the start page. */
async function openFromHome(page: Page, name: string) {
  await button(page, /^更多功能/).click()
  // Only the end of the label is anchored, so a caller can pass 品质管理 without its icon or the whole
  // label 📢 公告 as read from the dialog.
  await button(page, new RegExp(`${name}$`)).click()
}

it('lets a worker who becomes warehouse keeper book goods through the offered links', async () => {
  const boss = await app.open('/factory/dashboard', { as: people.boss })
  await boss.getByRole('link', { name: '人员管理' }).first().click()
  await boss.getByRole('link', { name: /^员工花名册/ }).click()
  await boss.getByRole('searchbox', { name: '搜索姓名/手机号' }).fill('李桂兰')
  await boss.getByText('陈阿秀').waitFor({ state: 'detached' })
  const card = boss.getByRole('article').filter({ hasText: '李桂兰' })
  await card.getByRole('button', { name: /^操作/ }).click()
  await button(boss, '编辑').click()
  await button(boss, /^职位/).click()
  await button(boss, /^仓管员/).click()
  await button(boss, '保存修改').click()
  await waitForToast(boss, '修改成功')

  const page = await app.open('/', { as: KEEPER })
  await page.getByRole('link', { name: '仓储管理' }).click()
  await page.getByRole('tab', { name: '成品管理' }).click()
  const row = page.getByRole('button', { name: /^加厚角码 30×30/ })
  // Goods go in before they go out, so the 50 taken out are covered by the 50 just booked.
  for (const way of ['入库', '出库']) {
    await row.click()
    await button(page, way).click()
    await page.getByLabel('数量').fill('50')
    await button(page, `确认${way}`).click()
    await waitForToast(page, `${way}成功`)
  }
})

it("lets a worker who becomes inspector find the day's batches", async () => {
  const boss = await app.open('/factory/staff', { as: people.boss })
  await boss.getByRole('link', { name: /^组织架构/ }).click()
  await button(boss, '冲压一组').click()
  await button(boss, '陈阿秀').click()
  await button(boss, /^修改角色/).click()
  await button(boss, '质检员').click()
  await button(boss, '保存角色').click()
  await waitForToast(boss, '角色已更新')

  const page = await app.open('/factory/worker-home', { as: people.factoryWorker })
  await openFromHome(page, '品质管理')
  await button(page, '新建质检批次').click()
  await button(page, /^产品/).click()
  await button(page, /^加厚角码 30×30/).click()
  await button(page, /^检验类型/).click()
  await button(page, '过程检验').last().click()
  await page.getByLabel('检验数量').fill('10')
  await button(page, '创建').click()
  await waitForToast(page, '创建成功')
  const first = page.getByRole('article').first()
  // The filter applies to the first article alone, so the click waits until the new batch heads
  // the list.
  await first
    .filter({ hasText: '加厚角码 30×30' })
    .getByRole('button', { name: /^查看质检批次/ })
    .click()
  await page.getByLabel('合格数').fill('9')
  // 9 good and 1 defective make up the 10 inspected, hence 9 / 10 = 90.0% below.
  await page.getByLabel('不良数').fill('1')
  await button(page, '提交结果').click()
  await page.getByRole('dialog', { name: '质检详情' }).getByText('90.0%').waitFor()
})

it('leads a manager who becomes a worker from the dashboard to the new home page', async () => {
  const page = await app.open('/factory/dashboard', { as: people.manager, width: 1280 })
  await page.getByText('今日总产量').first().waitFor()
  const { user } = await app.signIn(people.manager)
  await app.request(people.boss, `/factory/staff/${String(user.id)}`, { factory_role: 'worker' }, 'PUT')
  // The phone is locked for a minute.
  await page.evaluate(() => {
    const setHidden = (hidden: boolean) => {
      // An own property hides the browser's getter. It must be configurable, or the second call
      // could not redefine it.
      Object.defineProperty(document, 'hidden', { value: hidden, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }
    // The original function is kept because the replacement calls it; calling Date.now there would
    // recurse endlessly.
    const { now } = Date
    setHidden(true)
    Date.now = () => now() + 60_000
    setHidden(false)
  })
  await waitForToast(page, '您现在的职位是生产工人')
  await page.waitForURL('**/factory/worker-home')
})

it('opens all pages that the start page offers to office staff', async () => {
  await app.request(people.boss, '/factory/announce', {
    title: '明早停电',
    content: '六点到八点',
    target_all: 1,
  })
  const page = await app.open('/factory/worker-home', { as: people.admin })
  const more = () => page.getByRole('dialog', { name: '更多功能' }).getByRole('button')
  await page.getByRole('link', { name: /^公告：\d+ 条还没看/ }).click()
  await page.getByText('明早停电').waitFor()
  await page.goBack()

  await button(page, /^更多功能/).click()
  // allTextContents doesn't wait, so without this line the list could be read while still empty.
  await more().first().waitFor()
  const offered = (await more().allTextContents()).filter((name) => /^\S+ \S/.test(name))
  expect(offered).toContain('📢 公告')
  await page.goBack()
  for (const name of offered) {
    await openFromHome(page, name)
    await page.waitForURL((address) => address.pathname !== '/factory/worker-home')
    // The name is part of the compared pair so that a failure tells which entry went wrong. Only
    // entries ending in 工作台 may lead to the dashboard.
    expect([name, new URL(page.url()).pathname === '/factory/dashboard']).toEqual([
      name,
      name.endsWith('工作台'),
    ])
    await page.goBack()
  }
})
