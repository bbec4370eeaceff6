/*
 * Browser tests for things that a page shows by itself (broadcast announcements, memo reminders
 * and a tip about products) and for the theme and sound settings that it stores. A test prepares
 * data through `post` or `app.request`, which don't go through the page, opens the application as
 * one person, and compares what is shown with what the service has stored. The small locator
 * helpers take the page as an argument, because tests open pages of their own. Where something
 * must not appear, the test first waits for the response or for an idle network, since a count of
 * zero proves nothing before the data has arrived.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { button, waitForClosedOverlay, people, waitForToast, useApp } from './support'

const app = useApp()

/**
 * Signs in again for each call and sends the request from the test process, so it works whatever
 * the browser's offline mode or clock is. The result is the `data` part of the response; only the
 * memo test uses its `id`.
 */
async function post(phone: string, path: string, body: object) {
  const { token } = await app.signIn(phone)
  const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }
  const response = await fetch(`${app.url}/api${path}`, {
    method: 'POST',
    headers,
    body: JSON.stringify(body),
  })
  return ((await response.json()) as { data: { id: number } }).data
}

const notice = (page: Page) => page.getByRole('dialog', { name: '平台公告' })
const reminder = (page: Page) => page.getByRole('dialog', { name: /^备忘提醒/ })
const understood = (page: Page) => page.getByRole('button', { name: '知道了' }).click()
/**
 * Acts as the HarmonyOS shell. The bridge has to exist before the event is sent, so that a
 * listener can acknowledge the event. Listeners run synchronously, so they have been called when
 * this resolves.
 */
const pressBack = (page: Page) =>
  page.evaluate(() => {
    Object.assign(window, { KvrHarmonyBridge: { ackBack: () => ({ ok: true }) } })
    dispatchEvent(new Event('kvr-harmony-back'))
  })

it('shows an announcement once, and keeps it as read', async () => {
  // Sent one after the other, so the order is certain: the dialog starts with the older
  // announcement, while the list checked at the end has the newer one first.
  for (const title of ['今晚维护', '放假安排'])
    await post(people.operator, '/admin/notifications/broadcast', { title, content: '详见<b>正文</b>。' })

  const page = await app.open('/help', { as: people.worker })
  await page.evaluate(() => {
    // Needs the entry that the visit to the help page has stored. Its day is kept and only the
    // count is changed, so that it still applies to today.
    const { day } = JSON.parse(localStorage.brand_splash_v1) as { day: string }
    localStorage.brand_splash_v1 = JSON.stringify({ day, count: 2 })
  })
  // Keeps the last splash screen of the day open until it is closed by hand.
  await page.addInitScript(() => {
    const start = setTimeout
    // Only timers of exactly 5000 ms are stretched, to an hour; others keep their delay. The
    // original function is held in `start`, as calling `setTimeout` here would call this
    // replacement again.
    const slowTimeout = (act: () => void, ms?: number) => start(act, ms === 5000 ? 3_600_000 : ms)
    Object.assign(window, { setTimeout: slowTimeout })
  })
  await page.goto(`${app.url}/home`)
  const splash = page.getByRole('dialog', { name: 'Kelvra品牌开屏' })
  await splash.waitFor()
  await notice(page).waitFor()
  // Splash screen and announcement are both open now. Going back may close only the splash screen:
  // the announcement must still be at 1 of 2 afterwards.
  await pressBack(page)
  await splash.waitFor({ state: 'detached' })
  await notice(page).getByText('1 / 2').waitFor()
  // The tags are expected as visible text, so the content must not be rendered as HTML.
  await notice(page).getByText('详见<b>正文</b>。').waitFor()
  // Neither Escape nor a click outside may dismiss the announcement. If one did, the next click
  // would confirm the second announcement, and the wait for its heading would fail.
  await page.keyboard.press('Escape')
  await page.mouse.click(10, 10)
  await understood(page)
  await notice(page).getByRole('heading', { name: '放假安排' }).waitFor()

  // Marked as read offline, so it appears again elsewhere.
  await page.context().setOffline(true)
  await understood(page)
  await notice(page).waitFor({ state: 'detached' })
  await page.context().setOffline(false)
  await waitForClosedOverlay(page)
  await page.reload()
  await notice(page).getByRole('heading', { name: '放假安排' }).waitFor()
  await understood(page)
  // Lets the request that marks it as read finish, as the reload could cut it off.
  await page.waitForLoadState('networkidle')

  await waitForClosedOverlay(page)
  await page.reload()
  // The button shows that the home page is there, and the idle network that its requests are
  // answered. Only then does a count of zero mean that nothing is left to announce.
  await page.getByRole('button', { name: '记 工' }).waitFor()
  await page.waitForLoadState('networkidle')
  expect(await notice(page).count()).toBe(0)
  const { list } = await app.request<{ list: { title: string; is_read: number }[] }>(
    people.worker,
    '/notifications',
  )
  expect(list.slice(0, 2)).toMatchObject([
    { title: '放假安排', is_read: 1 },
    { title: '今晚维护', is_read: 1 },
  ])
  // Being read is stored per person: the boss has confirmed nothing and still has both.
  expect(await app.request(people.boss, '/platform-notices/unread')).toMatchObject({ list: { length: 2 } })
})

it('shows an announcement only after an open form is closed', async () => {
  await post(people.operator, '/admin/notifications/broadcast', { title: '今晚维护', content: '十点起。' })
  let hasResponse: Promise<unknown> | undefined
  const page = await app.open('/home?record=1', {
    as: people.worker,
    // Listening starts before the page loads, so the response can't be missed. `void` keeps the
    // promise out of the callback's result; otherwise opening the page could wait for a response
    // that only opening it causes.
    before: (page) =>
      void (hasResponse = page.waitForResponse('**/api/platform-notices/unread*').then(() => true)),
  })
  const form = page.getByRole('dialog', { name: '记录产量' })
  await form.waitFor()
  await hasResponse
  await page.waitForLoadState('networkidle')
  // The client has received the unread announcement by now, so only the open form can be holding
  // it back.
  expect(await notice(page).count()).toBe(0)
  // With an amount filled in, closing the form leads to the question about unsaved text.
  await form.getByRole('textbox', { name: '数量' }).fill('12')
  await form.getByRole('button', { name: '关闭' }).click()
  // The question about unsaved text doesn't trigger it either.
  await page.getByRole('button', { name: '放弃' }).click()
  await notice(page).getByText('十点起。').waitFor()
})

it('shows the tip about products only to pieceworkers without products', async () => {
  const tip = (page: Page) => page.getByText('请先在"产品管理"添加产品，记工更方便')
  await tip(await app.open('/home', { as: people.operator })).waitFor()

  const page = await app.open('/home', { as: people.worker })
  await page.getByRole('button', { name: '记 工' }).waitFor()
  await page.waitForLoadState('networkidle')
  expect(await tip(page).count()).toBe(0)

  const pay = { salary_type: 'monthly', monthly_salary: 6000 }
  // The operator has just seen the tip, so the monthly salary is the only thing that changes
  // before the next check.
  await app.request(people.operator, '/independent/salary-settings', pay, 'PUT')
  let haveProducts: unknown
  const paidMonthly = await app.open('/home?record=1', {
    as: people.operator,
    before: (page) => void (haveProducts = page.waitForResponse('**/independent/products*')),
  })
  // Without this wait, the tip could be absent just because the products aren't loaded yet.
  await haveProducts
  await paidMonthly.waitForLoadState('networkidle')
  expect(await tip(paidMonthly).count()).toBe(0)
})

it('shows a due memo until one of its buttons is pressed', async () => {
  const person = people.operator
  // Unread notifications could open dialogs of their own, and a later step waits until there is no
  // dialog at all.
  await post(person, '/notifications/read-all', {})
  const page = await app.open('/help', { as: person })
  // Installed before the home page is loaded, so that the timers of that page run on the
  // controlled clock and `runFor` can fire them.
  await page.clock.install()
  await page.goto(`${app.url}/home`)
  await page.waitForLoadState('networkidle')

  const content = '找许师傅对账\n带上流水'
  // This memo has no title, so its reminder is headed by the first line of the content. The second
  // memo has the same content, but its own title comes first.
  const first = await post(person, '/memos', { content, remind_at: '2024-05-06 08:30' })
  const second = await post(person, '/memos', { title: '还工具', content, remind_at: '2024-05-06 09:00' })
  const isDone = async ({ id }: { id: number }) =>
    (await app.request<{ is_done: number }>(person, `/memos/${id}`)).is_done
  // Waits for the reminder of this memo and makes sure that it is the only one: `nth(1)` is the
  // second match, so two due memos must not be stacked.
  const offered = async (title: string) => {
    await reminder(page)
      .getByRole('heading', { name: `备忘提醒：${title}` })
      .waitFor()
    await reminder(page).nth(1).waitFor({ state: 'detached' })
  }
  const halfAMinute = () => page.clock.runFor(30_000)

  await halfAMinute()
  await offered('找许师傅对账')
  await reminder(page).getByText('提醒时间：2024年5月6日 08:30').waitFor()
  // Another round passes while the first reminder is open. The second memo may only follow once
  // the first has been dismissed.
  await halfAMinute()
  await pressBack(page)
  await offered('还工具')
  // The browser's own way back has to close a reminder just as the one of the HarmonyOS shell
  // does. Both only postpone it: neither memo is done, and the next half minute offers them again.
  await page.evaluate(() => history.back())
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect([await isDone(first), await isDone(second)]).toEqual([0, 0])

  await halfAMinute()
  await offered('找许师傅对账')
  await reminder(page).getByRole('button', { name: '确定' }).click()
  await waitForToast(page, '已归档到「已完成」')
  // The clock isn't moved here: confirming one memo leads straight to the next that is due.
  await offered('还工具')
  expect([await isDone(first), await isDone(second)]).toEqual([1, 0])

  // If archiving fails, the memo must not get lost. It stays open and is offered again after the
  // next half minute, when the same button works.
  await page.context().setOffline(true)
  await reminder(page).getByRole('button', { name: '查看' }).click()
  await waitForToast(page, '归档失败')
  await page.context().setOffline(false)
  await halfAMinute()
  await offered('还工具')
  await reminder(page).getByRole('button', { name: '查看' }).click()
  await page.waitForURL('**/memo?tab=done')
  expect(await isDone(second)).toBe(1)

  // A completed memo that gets a new reminder is open again.
  await button(page, /^还工具/).click()
  await button(page, /^提醒/).click()
  await button(page, '下一步').click()
  await button(page, '确认').click()
  await button(page, '保存').click()
  await waitForToast(page, '已更新')
  expect(await isDone(second)).toBe(0)
  // Another device sets a reminder that is already due.
  await app.request(person, `/memos/${second.id}`, { remind_at: '2024-05-06 10:00' }, 'PUT')
  await halfAMinute()
  await offered('还工具')
})

it('keeps theme and sound settings after a reload', async () => {
  // A fixed light scheme makes the start independent of the computer, so the first button is the
  // one that switches to dark.
  const page = await app.open('/home', { as: people.worker, context: { colorScheme: 'light' } })
  await post(people.worker, '/notifications/read-all', {})
  // This mode stands for larger text, at least 18 pixels. The test checks that switching to dark
  // and reloading keep both the size and the colour.
  await page.evaluate(() => localStorage.setItem('ui_theme_mode', 'elder'))
  await page.reload()
  const background = () => page.evaluate(() => getComputedStyle(document.body).backgroundColor)
  const size = () => page.evaluate(() => parseFloat(getComputedStyle(document.body).fontSize))
  const light = await background()
  expect(await size()).toBeGreaterThanOrEqual(18)

  await page.getByRole('button', { name: '切换为暗色模式' }).click()
  const dark = await background()
  expect(dark).not.toBe(light)
  await page.reload()
  await page.getByRole('button', { name: '切换为亮色模式' }).waitFor()
  expect(await background()).toBe(dark)
  expect(await size()).toBeGreaterThanOrEqual(18)

  /** The number of notes that a tap plays. */
  const tap = async () => {
    // The counter is cleared before each tap, so the result is for this tap alone. If nothing is
    // played, the field stays absent and counts as 0.
    await page.evaluate(() => delete document.body.dataset.notes)
    await page.getByRole('link', { name: '记工' }).click()
    return page.evaluate(() => Number(document.body.dataset.notes ?? 0))
  }
  const reloadWith = async (stored: string) => {
    await page.evaluate((value) => localStorage.setItem('tlx_feedback_enabled', value), stored)
    await page.reload()
    // A reload discards changed prototypes, so the counter is installed after it. Each started
    // oscillator counts as one note, and the original `start` is still called.
    await page.evaluate(() => {
      const start = OscillatorNode.prototype.start
      OscillatorNode.prototype.start = function (when) {
        document.body.dataset.notes = String(Number(document.body.dataset.notes ?? 0) + 1)
        start.call(this, when)
      }
    })
  }
  // The sound is loaded after the page.
  await reloadWith('true')
  // A tap before the sound has loaded plays nothing, so this taps again until one tap gives
  // exactly two notes.
  await expect.poll(tap).toBe(2)
  await reloadWith('false')
  // Only once the sound module has been fetched does silence show that the setting is obeyed.
  await page.waitForFunction(() =>
    performance.getEntriesByType('resource').some(({ name }) => name.includes('/tapSound')),
  )
  expect(await tap()).toBe(0)
})
