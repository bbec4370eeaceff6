import type { Page } from 'playwright-core'
import { describe, expect, it } from 'vitest'
import { button, loseAnswer, PASSWORD, people, useApp } from './support'

const RECORDS = '**/api/independent/records'
const KEPT = '已离线保存，网络恢复后自动上传'

const app = useApp()

const sheet = (page: Page) => page.getByRole('dialog', { name: /^记录/ })
const told = (page: Page, text: string) => page.locator('.toast', { hasText: text }).waitFor()
/** Shown for two seconds: waited for from before the step that brings it. */
const accepted = (page: Page) => page.getByText('已入账', { exact: true }).waitFor()

interface Today {
  today_count: number
  today_amount: string
}
const today = () => app.ask<Today>(people.worker, '/independent/stats')

async function choose(page: Page, field: RegExp, option: string) {
  await button(page, field).click()
  await button(page, option).click()
}

/** Each way to be paid that this file tries: what is typed, and the button that books it. */
const ways = {
  async piece(page: Page) {
    await choose(page, /^产品/, '轴套精车')
    await page.getByLabel('数量').fill('20')
    return button(page, '记工')
  },
  async daily(page: Page) {
    await page.getByRole('tab', { name: '切换到日工模式' }).click()
    await page.getByLabel('金额(元)').fill('300')
    return button(page, '记工')
  },
  async overtime(page: Page) {
    await page.getByRole('tab', { name: '切换到月薪模式' }).click()
    await choose(page, /^类型/, '加班')
    await page.getByLabel('金额（元）').fill('88.8')
    return button(page, '登记考勤')
  },
}

async function enter(page: Page, way: keyof typeof ways) {
  await button(page, '记 工').click()
  return ways[way](page)
}

/** The service forgets the session while the person is typing. */
async function expireSignIn(page: Page) {
  const token = await page.evaluate(() => localStorage.getItem('token'))
  const headers = { authorization: `Bearer ${token}` }
  await fetch(`${app.url}/api/independent/logout`, { method: 'POST', headers })
}

async function signInAgain(page: Page) {
  await page.getByLabel('工号 / 手机号').fill(people.worker)
  await page.getByLabel('密码', { exact: true }).fill(PASSWORD)
  await button(page, '登 录').click()
}

it.each([390, 1280])(
  "20 pieces are in today's figures at once, and a double tap books them once, at %i px",
  async (width) => {
    const before = await today()
    const page = await app.open('/home', { as: people.worker, width })
    const book = await enter(page, 'piece')
    await sheet(page).getByText('¥52.00元').waitFor()
    await book.dblclick()
    await sheet(page).waitFor({ state: 'hidden' })

    await page.getByText(`今日已记 ${before.today_count + 1} 笔`).waitFor()
    const wage = (Number(before.today_amount) + 52).toFixed(2)
    expect(await page.locator('main').textContent()).toContain(`¥${wage}元`)
    expect(await today()).toMatchObject({ today_count: before.today_count + 1, today_amount: wage })
  },
)

describe.each(['piece', 'daily'] as const)('a %s entry is booked exactly once', (way) => {
  it('when the connection is cut before it leaves', async () => {
    const booked = await app.countEntries()
    const page = await app.open('/home', { as: people.worker })
    const book = await enter(page, way)
    await page.context().setOffline(true)
    await book.click()
    await told(page, '网络错误，请检查网络后重试')
    expect(await booked()).toBe(0)

    await page.context().setOffline(false)
    await book.click()
    await sheet(page).waitFor({ state: 'hidden' })
    expect(await booked()).toBe(1)
  })

  it('when the answer gets lost, also for who closes the form and comes back', async () => {
    const booked = await app.countEntries()
    const page = await app.open('/home', { as: people.worker })
    const book = await enter(page, way)
    await loseAnswer(page, RECORDS)
    await book.click()
    await told(page, '网络错误，请检查网络后重试')
    await page.getByText('没收到回音，不知道记上没有').waitFor()
    expect(await booked()).toBe(1)

    await button(page, '关闭').last().click()
    await sheet(page).waitFor({ state: 'hidden' })
    await button(page, '记 工').click()
    await book.click()
    await sheet(page).waitFor({ state: 'hidden' })
    expect(await booked()).toBe(1)
  })

  it('when the sign-in expires half-way', async () => {
    const booked = await app.countEntries()
    const page = await app.open('/home', { as: people.worker })
    const book = await enter(page, way)
    await expireSignIn(page)
    await book.click()
    await page.waitForURL('**/login', { waitUntil: 'commit' })
    await told(page, '登录已过期，请重新登录')
    expect(await booked()).toBe(0)

    await signInAgain(page)
    await (await enter(page, way)).click()
    await sheet(page).waitFor({ state: 'hidden' })
    expect(await booked()).toBe(1)
  })
})

describe('overtime is kept on the phone and booked exactly once', () => {
  it('when the connection is cut before it leaves', async () => {
    const before = await today()
    const page = await app.open('/home', { as: people.worker })
    const book = await enter(page, 'overtime')
    await page.context().setOffline(true)
    await book.click()
    await told(page, KEPT)
    await sheet(page).waitFor({ state: 'hidden' })
    expect((await today()).today_count).toBe(before.today_count)

    await page.context().setOffline(false)
    await page.getByText(`今日已记 ${before.today_count + 1} 笔`).waitFor()
    expect((await today()).today_count).toBe(before.today_count + 1)
  })

  it('when the answer gets lost', async () => {
    const booked = await app.countEntries()
    const page = await app.open('/home', { as: people.worker })
    const book = await enter(page, 'overtime')
    await loseAnswer(page, RECORDS)
    await book.click()
    await told(page, KEPT)
    expect(await booked()).toBe(1)

    await Promise.all([accepted(page), page.reload()])
    expect(await booked()).toBe(1)
  })

  it('when the sign-in expires half-way', async () => {
    const booked = await app.countEntries()
    const page = await app.open('/home', { as: people.worker })
    const book = await enter(page, 'overtime')
    await expireSignIn(page)
    await book.click()
    await page.waitForURL('**/login', { waitUntil: 'commit' })
    await told(page, '登录已过期，请重新登录')
    expect(await booked()).toBe(0)

    await Promise.all([accepted(page), signInAgain(page)])
    expect(await booked()).toBe(1)
  })
})

it('on a weak signal, figures without the last entry are shown as old', async () => {
  const page = await app.open('/home', { as: people.worker })
  const book = await enter(page, 'piece')
  let answer = () => {}
  const held = new Promise<void>((resolve) => (answer = resolve))
  await page.route('**/independent/stats', async (route) => {
    await held
    await route.continue()
  })
  await book.click()
  await sheet(page).waitFor({ state: 'hidden' })
  const updating = page.locator('.home[aria-busy="true"]')
  await updating.waitFor()
  answer()
  await updating.waitFor({ state: 'detached' })
  await page.getByText(`今日已记 ${(await today()).today_count} 笔`).waitFor()
})

it('back closes the picker first, then the form', async () => {
  const page = await app.open('/home?record=1', { as: people.worker })
  const back = () => page.evaluate(() => history.back())
  await button(page, /^产品/).click()
  const picker = page.getByRole('dialog', { name: '选择产品' })
  await picker.waitFor()
  await back()
  await picker.waitFor({ state: 'hidden' })
  await sheet(page).waitFor()
  await back()
  await sheet(page).waitFor({ state: 'hidden' })
})

it('a page kept overnight shows the new day', async () => {
  const page = await app.open('/home', { as: people.worker })
  await page.getByText('今日工资').waitFor()
  const asked = page.waitForRequest('**/api/independent/stats')
  await page.clock.setFixedTime(Date.now() + 86_400_000)
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await asked
})
