/*
 * Checks how sheets and forms behave when they are opened, left or interrupted: focus, the
 * history, the question about unsaved text, requests still on their way and the on-screen
 * keyboard. Sheets are found by their dialog name, and the question is a sheet of its own on top.
 * Open layers have entries in the history, so several tests wait until the entry of the question
 * is gone before they go on.
 */
import type { Page, Route } from 'playwright-core'
import { expect, it } from 'vitest'
import { button, people, waitForToast, useApp, writeUrlPattern } from './support'

const app = useApp()

const sheet = (page: Page, name: string | RegExp) => page.getByRole('dialog', { name })
/**
 * Names the focused element by its label, or by its text if it has none, so that tests can compare
 * it with what a user would hear or read.
 */
const focused = (page: Page) =>
  page.evaluate(() => {
    const { ariaLabel, textContent } = document.activeElement!
    return ariaLabel ?? textContent?.trim()
  })

it("records a day's work by keyboard alone", async () => {
  // Called before the work is recorded, and asked again at the end for the number of entries added
  // since.
  const booked = await app.countEntries()
  const page = await app.open('/home', { as: people.worker, width: 1280 })
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  // Only sets the focus. From here on, the test uses nothing but keys.
  await page.getByRole('button', { name: '记 工' }).focus()
  await press('Enter')
  await sheet(page, '记录产量').waitFor()
  // Two tabs lead to the row of tabs, where the arrows switch between output and attendance. The
  // way back follows at once, so the rest of the test works on the output form.
  await press('Tab', 'Tab', 'ArrowLeft')
  await page.getByRole('button', { name: '登记考勤' }).waitFor()
  await press('ArrowRight', 'Tab')
  expect(await focused(page)).toMatch(/^记工时间/)

  // Escape closes the top layer and returns the focus.
  await press('Tab', 'Tab', 'Enter')
  await sheet(page, '选择产品').waitFor()
  await press('Escape')
  await sheet(page, '选择产品').waitFor({ state: 'detached' })
  expect(await focused(page)).toMatch(/^产品/)
  await press('Enter')
  await sheet(page, '选择产品').waitFor()
  // Moves down until the wanted product has the focus, so the test doesn't depend on its place in
  // the list.
  while ((await focused(page)) !== '轴套精车') await press('ArrowDown')
  await press('Enter')
  await sheet(page, '选择产品').waitFor({ state: 'detached' })

  // The focus moves on to the quantity.
  await page.keyboard.type('12')
  await press('Enter')
  await sheet(page, '报工成功').waitFor()
  await press('Escape')
  await sheet(page, '报工成功').waitFor({ state: 'detached' })
  // With all layers closed, the focus has to be back on the button where the test began.
  expect(await focused(page)).toBe('记 工')
  expect(await booked()).toBe(1)
})

it('closes the keyboard with the first tap outside the sheet, and the sheet with the second', async () => {
  const page = await app.open('/home?record=1', { as: people.worker })
  const quantity = page.getByLabel('数量')
  await quantity.tap()
  await page.keyboard.type('7')
  // This point lies above the sheet. The first tap there only takes the focus from the field; the
  // sheet and its text stay.
  await page.touchscreen.tap(195, 20)
  await expect.poll(() => quantity.evaluate((field) => field === document.activeElement)).toBe(false)
  expect(await quantity.inputValue()).toBe('7')
  await page.touchscreen.tap(195, 20)
  // The 7 counts as unsaved text, so the second tap leads to the question first.
  await button(page, '放弃').click()
  await sheet(page, '记录产量').waitFor({ state: 'detached' })
})

it('keeps a sheet open when its button is pressed twice', async () => {
  const page = await app.open('/borrowing', { as: people.worker, width: 1280 })
  // The second press comes while the sheet is opening, and must not count as a click outside that
  // closes it.
  await button(page, '新增记录').dblclick()
  const form = sheet(page, '新增记录')
  await form.getByLabel('对方').fill('小李')
  // A single click outside does try to close the sheet, and the typed name makes it ask.
  await page.mouse.click(5, 400)
  await button(page, '放弃').click()
  await form.waitFor({ state: 'hidden' })
})

it('discards typed text only after confirmation', async () => {
  const page = await app.open('/home?record=1', { as: people.worker, width: 1280 })
  const form = sheet(page, '记录产量')
  const question = sheet(page, '放弃已填写的内容？')
  const quantity = page.getByLabel('数量')
  // The three ways to leave that have to lead to the same question. `back` is also used to close
  // the question itself.
  const ways = {
    back: () => page.evaluate(() => history.back()),
    escape: () => page.keyboard.press('Escape'),
    outside: () => page.mouse.click(20, 400),
  }
  await quantity.fill('7')
  for (const leave of Object.values(ways)) {
    await leave()
    await question.waitFor()
    // The user can change their mind and continue.
    await ways.back()
    await question.waitFor({ state: 'detached' })
    // Typed without clicking the field, so it also proves that the focus has returned there. After
    // three rounds the 7 has become 7555.
    await page.keyboard.type('5')
  }
  expect(await quantity.inputValue()).toBe('7555')
  await form.getByRole('button', { name: '关闭' }).click()
  await button(page, '继续填写').click()
  // A reload before the question has left the history would be cancelled.
  await page.waitForFunction(() => history.state.overlay === 1)

  // Listens before the reload starts. The reload isn't awaited yet, because it can't finish until
  // the browser's own question is answered.
  const dialogOpened = page.waitForEvent('dialog')
  const reloaded = page.reload()
  const dialog = await dialogOpened
  expect(dialog.type()).toBe('beforeunload')
  await dialog.accept()
  await reloaded

  // Nothing is lost if the text is removed again.
  await button(page, '记 工').click()
  await quantity.fill('7')
  // An emptied field counts as unchanged, so going back closes the form at once.
  await quantity.fill('')
  await ways.back()
  await form.waitFor({ state: 'detached' })
  expect(await question.count()).toBe(0)
})

it('also asks before leaving a form on a page of its own, in every way', async () => {
  const page = await app.open('/factory/other-income', { as: people.boss })
  const amount = page.getByLabel('每人金额')
  await amount.fill('12')
  const question = sheet(page, '放弃已填写的内容？')
  const ways = [
    () => page.evaluate(() => history.back()),
    () => page.getByRole('button', { name: '返回' }).click(),
    () => page.getByRole('navigation').getByText('我的', { exact: true }).click(),
  ]
  for (const leave of ways) {
    await leave()
    await question.waitFor()
    await button(page, '继续填写').click()
    await question.waitFor({ state: 'detached' })
    // The history changes a little later than the screen. Leaving again too early would meet the
    // entry of the question instead of the form's.
    await page.waitForFunction(() => history.state.overlay === 1)
  }
  // None of the three attempts may have changed the amount or the address.
  expect([await amount.inputValue(), page.url()]).toEqual(['12', `${app.url}/factory/other-income`])
  // The form has to keep its text when the layout changes to that of a wide screen, where another
  // button leads back.
  await page.setViewportSize({ width: 1280, height: 860 })
  await page.getByRole('button', { name: '返回来源' }).click()
  await button(page, '放弃').click()
  await page.waitForURL('**/factory/dashboard')
})

it.each([
  { at: '/factory/inventory', as: people.boss, tab: '入库/出库', field: '备注', other: '流水' },
  { at: '/admin', as: people.operator, tab: '通知公告', field: '标题', other: '运营概览' },
])('asks before the form at $at loses its content', async ({ at, as, tab, field, other }) => {
  const page = await app.open(at, { as })
  await page.getByRole('tab', { name: tab }).click()
  // `exact` keeps longer labels that contain the same word out of the match.
  const typed = page.getByLabel(field, { exact: true })
  await typed.fill('12')
  const question = sheet(page, '放弃已填写的内容？')
  await page.getByRole('button', { name: '返回' }).click()
  await question.waitFor()
  await button(page, '继续填写').click()
  await question.waitFor({ state: 'detached' })
  expect(await typed.inputValue()).toBe('12')
  // The text is kept in its tab, and would be lost there as well.
  await page.getByRole('tab', { name: other }).click()
  await page.evaluate(() => history.back())
  await question.waitFor()
  await button(page, '放弃').click()
  // The page that follows depends on the history, so the test only requires that the form's page
  // has been left.
  await page.waitForURL((url) => url.pathname !== at)
})

it("doesn't ask about saved text", async () => {
  const page = await app.open('/factory/products', { as: people.boss, width: 1280 })
  await button(page, '管理分类').click()
  const manager = sheet(page, '管理产品分类')
  await manager.getByRole('button', { name: '操作' }).first().click()
  await button(page, '改名').click()
  await manager.getByLabel('分类名称', { exact: true }).fill('新名')
  await manager.getByRole('button', { name: '保存' }).click()
  // The new name in the list shows that saving is done. Pressed earlier, Escape could still meet
  // unsaved text.
  await manager.getByText('新名').waitFor()
  // If the question came up here, the sheet would stay and the wait below would fail.
  await page.keyboard.press('Escape')
  await manager.waitFor({ state: 'detached' })
})

it('shows that an entry is queued when its form is closed while sending, and reopens the form if it is rejected', async () => {
  const page = await app.open('/borrowing', { as: people.worker })
  let sent: Route | undefined
  // Holds back the request that saves the entry, without an answer, so that the form can be closed
  // in between. Other requests pass.
  await page.route(writeUrlPattern('/borrowing'), (route) =>
    route.request().method() === 'POST' ? void (sent = route) : route.continue(),
  )
  await button(page, '新增记录').click()
  const form = sheet(page, '新增记录')
  await form.getByLabel('对方').fill('小李')
  await form.getByLabel('金额').fill('25')
  const saveAndClose = async () => {
    // Forgets the request of the previous round. Otherwise the wait below would end at once and
    // return one that has already been answered.
    sent = undefined
    await form.getByRole('button', { name: '保存' }).click()
    await expect.poll(() => sent).toBeDefined()
    await page.keyboard.press('Escape')
    await waitForToast(page, '正在保存，填的内容会保留')
    await form.waitFor({ state: 'detached' })
    return sent!
  }
  const refused = await saveAndClose()
  await refused.fulfill({ status: 400, json: { code: 400, message: '金额超过上限' } })
  await waitForToast(page, '金额超过上限')
  // The refused form has to come back with its content, so the user can correct it instead of
  // typing it again.
  expect(await form.getByLabel('对方').inputValue()).toBe('小李')

  // This time the held request goes on to the service, so the new entry really appears in the
  // list.
  await (await saveAndClose()).continue()
  await waitForToast(page, '新增成功')
  await page.getByRole('button', { name: '编辑借支记录' }).filter({ hasText: '小李' }).waitFor()
})

it.each(['no-preference', 'reduce'] as const)(
  'keeps the field visible above the on-screen keyboard, motion: %s',
  async (reducedMotion) => {
    // Opens some other page first, because the script below only takes effect on pages loaded
    // after it was added.
    const page = await app.open('/help', {
      as: people.worker,
      context: { viewport: { width: 360, height: 600 }, reducedMotion },
    })
    // On some phones, the keyboard covers the page.
    await page.addInitScript(() => {
      // Stands in for the browser's visible area. It starts at full height, and a test can shrink
      // it, which a real keyboard would do on a phone.
      const view = Object.assign(new EventTarget(), { offsetTop: 0, height: innerHeight, scale: 1 })
      Object.defineProperty(window, 'visualViewport', { value: view })
    })
    await page.goto(`${app.url}/home?record=1`)
    const quantity = page.getByLabel('数量')
    await quantity.tap()
    const bottom = async () => {
      const box = await quantity.boundingBox()
      return box!.y + box!.height
    }
    // Makes sure that the field starts below the future edge of the keyboard. Otherwise the last
    // check would pass without any scrolling.
    expect(await bottom()).toBeGreaterThan(300)
    await page.evaluate(() => {
      // Leaves the upper 300 pixels visible and announces it, as the page can't notice the changed
      // number by itself.
      Object.assign(visualViewport!, { height: 300 }).dispatchEvent(new Event('resize'))
    })
    // Scrolling works in whole pixels.
    await expect.poll(bottom).toBeLessThan(301)
  },
)
