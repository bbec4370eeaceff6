/*
 * Drives the sign-in page in a real browser: passwords, SMS codes, lost connections, ended
 * sessions, several windows and WeCom binding. Pages come from the shared `app`, and `signIn`
 * fills and submits the form through the small locators above it. It returns right after the
 * click, so the caller must wait for the URL or message that shows the outcome. Where a test
 * breaks the network, the order of loading, breaking and restoring is part of what it checks.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { button, PASSWORD, people, waitForToast, useApp } from './support'

/**
 * `??` falls back for an unset variable alone; one that is set but empty stays empty.
 */
const SMS_CODE = process.env.DEMO_SMS_CODE ?? '246810'

const app = useApp()

const account = (page: Page) => page.getByLabel('工号 / 手机号')
/**
 * Without `exact`, Playwright would accept any label containing 密码, and filling fails as soon as
 * two fields match.
 */
const password = (page: Page) => page.getByLabel('密码', { exact: true })
const pathOf = (page: Page) => new URL(page.url()).pathname

async function signIn(page: Page, phone: string, typed = PASSWORD) {
  await account(page).fill(phone)
  await password(page).fill(typed)
  await page.getByRole('button', { name: '登 录' }).click()
}

it('reports a wrong password, and keeps the typed values', async () => {
  const page = await app.open('/login')
  await signIn(page, people.worker, 'wrong')
  await page.locator('form').getByText('账号或密码不正确').waitFor()
  expect(await account(page).inputValue()).toBe(people.worker)

  await password(page).fill(PASSWORD)
  // The account isn't filled again, so this sign-in succeeds only if the form has kept it. Enter
  // covers submitting without the button.
  await password(page).press('Enter')
  await page.waitForURL('**/home')
})

it.each([
  ['worker', '/home'],
  ['boss', '/factory/dashboard'],
  ['factoryWorker', '/factory/worker-home'],
  ['manager', '/factory/dashboard'],
  ['finance', '/factory/dashboard'],
  ['inspector', '/factory/work'],
  ['warehouse', '/factory/work'],
  ['director', '/factory/dashboard'],
  ['operator', '/home'],
] as const)('leads the %s to %s after signing in', async (person, home) => {
  const page = await app.open('/login')
  await signIn(page, people[person])
  await page.waitForURL(({ pathname }) => pathname === home)
  // A later redirect could still lead away from the right page, so the path is compared again once
  // the network is quiet.
  await page.waitForLoadState('networkidle')
  expect(pathOf(page)).toBe(home)
})

it('signs in with an SMS code instead of a password', async () => {
  const page = await app.open('/login')
  // Typed with spaces, as people copy numbers; the sign-in below has to cope with them, and with a
  // code such as `246 810`.
  await account(page).fill('138 0000 0001')
  await page.getByRole('button', { name: '用短信验证码登录' }).click()
  await page.getByRole('button', { name: '获取验证码' }).click()
  await waitForToast(page, '验证码已发送')
  await page.getByLabel('短信验证码').fill(`${SMS_CODE.slice(0, 3)} ${SMS_CODE.slice(3)}`)
  await page.getByRole('button', { name: '登 录' }).click()
  await page.waitForURL('**/home')
})

it('reports a lost connection, and signs in on the next press once it is back', async () => {
  const page = await app.open('/login')
  // The form has to be there before the connection goes, or there would be nothing to fill in.
  await account(page).waitFor()
  await page.context().setOffline(true)
  await signIn(page, people.boss)
  await page.locator('form').getByText('网络错误，请检查网络后重试').waitFor()
  await page.context().setOffline(false)
  await page.getByRole('button', { name: '登 录' }).click()
  await page.waitForURL('**/factory/dashboard*')
})

it('loads the first page once the connection is back', async () => {
  // Any page of the application will do here; it lets the route be registered before `/login` is
  // requested.
  const page = await app.open('/privacy-policy.html')
  const screen = '**/assets/sign-in*'
  await page.route(screen, async (route) => {
    // The page's file is requested early; by then the application itself is loaded.
    await page.locator('#app > *').first().waitFor({ state: 'attached' })
    await page.context().setOffline(true)
    await route.abort('internetdisconnected')
  })
  // `commit` returns once the navigation has begun, so the test doesn't depend on the load event
  // while a request is held back.
  await page.goto(`${app.url}/login`, { waitUntil: 'commit' })
  await page.getByText('当前没有网络').waitFor()
  await page.getByRole('button', { name: '重新加载' }).waitFor()
  // The route has to go first: a retry that still ran into it would switch the page offline again.
  // Nobody presses 重新加载; the form must appear by itself.
  await page.unroute(screen)
  await page.context().setOffline(false)
  await account(page).waitFor()
})

it('loads missing style sheets again', async () => {
  const page = await app.open('/privacy-policy.html')
  // `times: 1` fails the first matching request and lets a repeated one through.
  await page.route('**/assets/index-*.css', (route) => route.abort(), { times: 1 })
  await page.goto(`${app.url}/login`)
  await account(page).waitFor()
  // Browsers give the body a margin of 8px by default, so `0px` shows that the application's
  // styles have arrived.
  await page.waitForFunction(() => getComputedStyle(document.body).margin === '0px')
})

it('explains on the sign-in page that the session has ended', async () => {
  const page = await app.open('/home', { as: people.worker })
  await page.evaluate(() => localStorage.setItem('token', 'ended'))
  // Returning at `commit` lets the waits for the redirect and the message begin before the page
  // has finished loading.
  await page.reload({ waitUntil: 'commit' })
  await page.waitForURL('**/login', { waitUntil: 'commit' })
  await waitForToast(page, '登录已过期，请重新登录')
})

it('switches all windows to the newly signed-in user', async () => {
  const otherWindow = await app.open('/home', { as: people.worker })
  // A page of the same context shares `localStorage` with the first window, which is what lets one
  // window learn of the other's change.
  const page = await otherWindow.context().newPage()
  await page.goto(app.url)
  // Browsers report a storage change to the other windows of the origin, not to the one that made
  // it. The other window must therefore react without being touched.
  await page.evaluate(() => localStorage.removeItem('token'))
  await otherWindow.waitForURL('**/login')
  await page.goto(`${app.url}/login`)
  await signIn(page, people.boss)
  await otherWindow.waitForURL('**/factory/dashboard*')
})

it('links a WeCom account only for a sign-in that started in WeCom, and ignores links with a ticket', async () => {
  process.env.WECOM_LOGIN = 'on'
  // A colleague's own ticket, sent as a link.
  const reply = await app.request<{ bindingTicket: string }>(
    people.worker,
    '/wecom/oauth-login?code=stranger',
  )
  const page = await app.open(`/wecom-bind?bindingTicket=${reply.bindingTicket}`)
  await page.getByText('别人发来的链接不能绑定').waitFor()
  // `count()` doesn't wait, so the message above has to appear first; otherwise a page that is
  // still empty would pass too.
  expect(await button(page, '绑定并登录').count()).toBe(0)

  await page.goto(`${app.url}/wecom/callback?code=吴师傅`)
  await page.getByText('发现企业微信「吴师傅」未绑定').waitFor()
  await page.getByLabel('手机号').fill(people.worker)
  await page.getByLabel('密码', { exact: true }).fill(PASSWORD)
  await button(page, '绑定并登录').click()
  await page.getByRole('dialog').getByText(`登录的就是手机号 ${people.worker} 的账号`).waitFor()
  await button(page, '是我的，绑定').click()
  await page.waitForURL('**/home')

  const boss = await app.open('/factory/dashboard', { as: people.boss })
  const signedIn = () => boss.evaluate(() => localStorage.getItem('token'))
  // The token stands for the signed-in user. Declining comes first in the loop because accepting
  // replaces the token: with 不换 it equals `before` (true, as expected), with 换过去 it differs
  // (false, as expected).
  const before = await signedIn()
  for (const [answer, url] of [
    ['不换', '**/factory/dashboard'],
    ['换过去', '**/home'],
  ] as const) {
    await boss.goto(`${app.url}/wecom/callback?code=吴师傅`)
    await button(boss, answer).click()
    await boss.waitForURL(url)
    expect((await signedIn()) === before).toBe(answer === '不换')
  }
})
