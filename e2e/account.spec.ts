/*
 * Runs registration, sign-in, password changes, phone numbers and WeChat linking through a real
 * browser against a running app. The object from `useApp` opens pages, signs in directly at the
 * service and supplies the base URL, while the small helpers fill the forms. Where a code is
 * needed, the phone number goes in first, `receiveCode` has one sent, and `demoSmsCode()` supplies
 * its value. Steps within a test depend on their order, because later ones reuse the code, form
 * contents or session left by earlier ones. Some tests drop a response and repeat the action,
 * which must then still end in success.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { DEMO_ACCOUNTS, DEMO_WITHOUT_PHONE, demoSmsCode } from '../service/settings'
import { button, loseResponse, PASSWORD, people, signOut, waitForToast, useApp } from './support'

// Imports are evaluated before this assignment, so a module that read the setting while loading
// would miss it. It does come before `useApp()` is called.
process.env.WECHAT_LOGIN = 'on'
const app = useApp()

const NEW_PASSWORD = 'jigong2027'
/**
 * Without `exact`, Playwright matches part of a label, so 密码 would also find 新密码 or 确认密码, and
 * filling a field that isn't unique fails.
 */
const field = (page: Page, name: string) => page.getByLabel(name, { exact: true })

/**
 * Submits the form without waiting for a result, so that callers can expect either a new page or a
 * rejection.
 */
async function signIn(page: Page, account: string, password: string) {
  await page.getByLabel('工号 / 手机号').fill(account)
  await field(page, '密码').fill(password)
  await button(page, '登 录').click()
}

/**
 * The form must already hold a phone number. Waiting for the toast ensures that the code has been
 * issued before a caller enters it.
 */
async function receiveCode(page: Page) {
  await button(page, '获取验证码').click()
  await waitForToast(page, '验证码已发送')
}

it('creates an account and the first piecework record for a worker invited by a friend', async () => {
  const { user } = await app.signIn(people.worker)
  const page = await app.open(`/register?ref=${user.share_code}`)
  await waitForToast(page, '已自动关联好友邀请')
  await field(page, '显示名').fill('小钱')
  await page.getByText('可用', { exact: true }).waitFor()
  // Typed with spaces on purpose: after the reload, the draft must still be there, and the number
  // must read 13911112222.
  await field(page, '手机号').fill('139 1111 2222')
  await page.reload()
  expect(await field(page, '手机号').inputValue()).toBe('13911112222')
  await receiveCode(page)
  // A wrong code goes in first. The missing consent must be reported before it, and the code is
  // judged only once the box is checked.
  await field(page, '验证码').fill('000000')
  await field(page, '密码').fill(NEW_PASSWORD)
  const register = button(page, '创建账号')
  // A page scrolls to its top shortly after opening, which a click as early as this would miss.
  await register.dispatchEvent('click')
  await waitForToast(page, '请先阅读并同意隐私政策和用户协议')
  await page.getByLabel(/我已阅读并同意/).check()
  await register.click()
  await waitForToast(page, '验证码错误或已过期')
  // No second code is requested, so neither the failed attempt above nor the network errors below
  // may use up the one already sent.
  await field(page, '验证码').fill(demoSmsCode())
  await page.context().setOffline(true)
  await register.click()
  await waitForToast(page, '网络错误，请检查网络后重试')
  await page.context().setOffline(false)
  // The next click loses its response, so the page can't tell whether the account exists. Pressing
  // the button again with the same data must lead to the home page, not to a message that the name
  // or number is taken.
  await loseResponse(page, '**/independent/register')
  await register.click()
  await expect.poll(() => register.isEnabled()).toBe(true)
  await register.click()
  await page.waitForURL('**/home')

  // A new account has no product to choose, so one is added within the form. 8 pieces at 2.5 yuan
  // give the ¥20.00 expected below.
  await button(page, '记 工').click()
  await button(page, /^产品/).click()
  await button(page, '+ 新增产品').click()
  await page.getByLabel('产品名').fill('钻孔')
  await page.getByLabel('单价(元)').fill('2.5')
  await button(page, '确认添加').click()
  await page.getByLabel('数量').fill('8')
  await button(page, '记工').click()
  await page.getByText('今日已记 1 笔').waitFor()
  await page.getByText('¥20.00').first().waitFor()
})

it('suggests a similar name for a taken one, and refuses the taken one before sending the form', async () => {
  const page = await app.open('/register')
  const json = { code: 0, data: { available: 0 } }
  // The route must be in place before the name is typed, because typing triggers the check. With
  // `times: 1`, just the first check is answered as taken, and a later one, such as for a
  // suggested name, reaches the service.
  await page.route('**/check-username?*', (route) => route.fulfill({ json }), { times: 1 })
  await field(page, '显示名').fill('小钱')
  await page.getByText('已被使用', { exact: true }).waitFor()
  await button(page, '用「小钱2」').waitFor()
  await field(page, '手机号').fill('13911112222')
  // No code was requested here. That doesn't matter, because the form must be refused before
  // anything is sent.
  await field(page, '验证码').fill(demoSmsCode())
  await field(page, '密码').fill(NEW_PASSWORD)
  await page.getByLabel(/我已阅读并同意/).check()
  // The button appears disabled, so a real click would wait.
  await button(page, '创建账号').dispatchEvent('click')
  await waitForToast(page, '该显示名已被使用，请换一个')
})

it('asks a person who already has an account to sign in', async () => {
  // With `role=boss`, the form labels the name 姓名 instead of 显示名.
  const page = await app.open('/register?role=boss')
  await field(page, '姓名').fill('周建国')
  await field(page, '手机号').fill(people.boss)
  await receiveCode(page)
  await field(page, '验证码').fill(demoSmsCode())
  await field(page, '密码').fill(NEW_PASSWORD)
  await page.getByLabel(/我已阅读并同意/).check()
  await button(page, '创建账号').click()
  await waitForToast(page, '该手机号已注册，请直接登录')
  // The refusal must leave the form as it was, so the typed password is still there.
  expect(await field(page, '密码').inputValue()).toBe(NEW_PASSWORD)
})

it('resets a forgotten password and signs out the other device', async () => {
  // Keeps the browser context, which holds the session of the second device. It outlives its page
  // and is used again after the reset.
  const other = (await app.open('/home', { as: people.worker })).context()
  // Closed, because an open page would notice the sign-out by itself at some point.
  await other.pages()[0]!.close()
  const page = await app.open('/login')
  await page.getByLabel('工号 / 手机号').fill(people.worker)
  await button(page, '忘记密码？').click()
  const sheet = page.getByRole('dialog', { name: '找回密码' })
  // The number typed on the sign-in page is carried over into the dialog.
  expect(await field(page, '手机号').inputValue()).toBe(people.worker)
  await receiveCode(page)
  await field(page, '验证码').fill(demoSmsCode())
  // Long enough and with letters and digits, yet refused as too simple. The code must survive this
  // refusal, since the second attempt sends it again.
  await field(page, '新密码').fill('ABCD1234')
  await field(page, '确认密码').fill('ABCD1234')
  await button(page, '确认重置').click()
  await waitForToast(page, '密码过于简单，请更换为更复杂的密码')
  for (const name of ['新密码', '确认密码']) await field(page, name).fill(NEW_PASSWORD)
  await button(page, '确认重置').click()
  await waitForToast(page, '密码重置成功，请重新登录')
  await sheet.waitFor({ state: 'hidden' })

  const opened = await other.newPage()
  // Waits just for the navigation to be committed, because the redirect to the sign-in page can
  // begin before this page has finished loading.
  await opened.goto(`${app.url}/home`, { waitUntil: 'commit' })
  await opened.waitForURL('**/login', { waitUntil: 'commit' })
  // Only the password is filled in, so the sign-in form behind the dialog must have kept the
  // number entered at the start.
  await field(page, '密码').fill(NEW_PASSWORD)
  await button(page, '登 录').click()
  await page.waitForURL('**/home')
})

it('links WeChat to the account of a phone number once its owner has agreed', async () => {
  // `MicroMessenger` is how WeChat's built-in browser identifies itself. The test needs it to sign
  // in as if from inside WeChat.
  const userAgent = 'Mozilla/5.0 (Linux; Android 9) Chrome/120.0 Mobile Safari/537.36 MicroMessenger/8.0'
  const page = await app.open('/login', { context: { userAgent } })
  await button(page, '微信登录').click()
  const sheet = page.getByRole('dialog', { name: '绑定手机号完成微信登录' })
  await sheet.waitFor()
  // Once the dialog is open, no query may be left in the address from the way through WeChat.
  expect(new URL(page.url()).search).toBe('')
  await field(page, '手机号').fill(people.boss)
  await receiveCode(page)
  await field(page, '验证码').fill(demoSmsCode())
  await button(page, '验证手机号并登录').click()
  const question = page.getByRole('dialog', { name: '绑定已有账号' })
  await question.getByText('手机号 138****0002 已有账号').waitFor()
  // Declining must link nothing and keep the form. The same number and code are then submitted
  // again, so asking the question may not use up the code.
  await question.getByRole('button', { name: '取消' }).click()
  await question.waitFor({ state: 'hidden' })
  expect(await field(page, '手机号').inputValue()).toBe(people.boss)

  await button(page, '验证手机号并登录').click()
  await button(page, '确认绑定').click()
  await page.waitForURL('**/factory/dashboard*')
  // Asks the service itself through a separate sign-in, so the result doesn't depend on what the
  // page shows.
  expect((await app.signIn(people.boss)).user.wechat_bound).toBe(true)
})

it('requires a new password after the first sign-in, and then rejects the first one', async () => {
  // Looks for the presence of the key, whatever its value. The `!` relies on the demo data having
  // such an account; otherwise destructuring would throw.
  const { phone } = DEMO_ACCOUNTS.find((person) => 'hasFirstPassword' in person)!
  const page = await app.open('/login')
  await signIn(page, phone, PASSWORD)
  await waitForToast(page, '请先修改默认密码')
  await page.waitForURL('**/account-security*')
  await field(page, '旧密码').waitFor()
  // If the user doesn't change it, every page asks again.
  await page.goto(`${app.url}/home`)
  // The field is found although /home was requested, which shows that the demand for a new
  // password follows the user there.
  await field(page, '旧密码').fill('nicht2027')
  for (const name of ['新密码', '确认新密码']) await field(page, name).fill(NEW_PASSWORD)
  await button(page, '确定').click()
  await waitForToast(page, '旧密码不正确')
  await field(page, '旧密码').fill(PASSWORD)
  await button(page, '确定').click()
  await page.waitForURL('**/login')
  await signIn(page, phone, PASSWORD)
  // Searching within the form requires the message to stand there, so a toast elsewhere on the
  // page wouldn't do.
  await page.locator('form').getByText('账号或密码不正确').waitFor()
  await signIn(page, phone, NEW_PASSWORD)
  await page.waitForURL('**/home')
})

it('opens all pages after a new password if the service keeps the session', async () => {
  const { phone } = DEMO_ACCOUNTS.find((person) => 'hasFirstPassword' in person)!
  const page = await app.open('/account-security', { as: phone })
  // The request does reach the service and changes the password. Status and headers of the real
  // response are kept, but its body is replaced by one with `data: null`, after which the page
  // reports success without sending the user to sign in.
  await page.route('**/independent/change-password', async (route) =>
    route.fulfill({ response: await route.fetch(), json: { code: 0, data: null } }),
  )
  await field(page, '旧密码').fill(PASSWORD)
  for (const name of ['新密码', '确认新密码']) await field(page, name).fill(NEW_PASSWORD)
  await button(page, '确定').click()
  await waitForToast(page, '密码修改成功')
  await button(page, '返回').click()
  // Getting here shows that the page no longer believes a first password is waiting to be changed.
  await page.waitForURL('**/home')
})

it('opens an account without a phone number only after one is linked', async () => {
  const page = await app.open('/login')
  await signIn(page, DEMO_WITHOUT_PHONE.id, PASSWORD)
  const sheet = page.getByRole('dialog', { name: '请绑定手机号' })
  await sheet.waitFor()
  await page.keyboard.press('Escape')
  // Signing out is possible without it, because others may share the phone.
  await signOut(page)
  await page.waitForURL('**/login')
  await signIn(page, DEMO_WITHOUT_PHONE.id, PASSWORD)
  await sheet.waitFor()
  // Opening another address must not get around the dialog: its phone field is filled here without
  // a click to open it.
  await page.goto(`${app.url}/records`)
  // This number belongs to the boss. Even with a valid code, it must not be taken from that
  // account, and the dialog has to stay open.
  await field(page, '手机号').fill(people.boss)
  await receiveCode(page)
  await field(page, '验证码').fill(demoSmsCode())
  await button(page, '确定').click()
  await waitForToast(page, '该手机号已绑定其他账号')
  expect(await sheet.isVisible()).toBe(true)

  // Another SMS code could only be requested after a minute.
  await page.reload()
  await field(page, '手机号').fill('13911113333')
  await receiveCode(page)
  await field(page, '验证码').fill(demoSmsCode())
  await button(page, '确定').click()
  await page.waitForURL('**/home')
})

it('shows how to sign in without a phone number before it is removed, and accepts that number', async () => {
  const { user } = await app.signIn(people.worker)
  const number = `工号 ${String(user.id)}`
  const page = await app.open('/account-security', { as: people.worker })
  await button(page, /^手机号/).click()
  await button(page, '解绑手机号').click()
  await page.getByRole('dialog', { name: '解绑手机号' }).getByText(number).waitFor()
  // The response is lost, and the user presses again.
  await loseResponse(page, '**/independent/unbind-phone')
  await button(page, '记下了，解绑').click()
  await waitForToast(page, '网络错误')
  await button(page, /^手机号/).click()
  await button(page, '解绑手机号').click()
  await button(page, '记下了，解绑').click()
  await waitForToast(page, `手机号已解绑，请用${number}`)
  await page.waitForURL('**/login')
  // The sign-in page is filled in with the new way to sign in, so the password is enough. Input
  // values are strings, hence the conversion of the id.
  expect(await page.getByLabel('工号 / 手机号').inputValue()).toBe(String(user.id))
  await field(page, '密码').fill(PASSWORD)
  await button(page, '登 录').click()
  await page.waitForURL('**/home')
})

it('reports a new password as saved when it is sent again after a lost response', async () => {
  const page = await app.open('/account-security', { as: people.worker })
  await button(page, /^修改密码/).click()
  await field(page, '旧密码').fill(PASSWORD)
  for (const name of ['新密码', '确认新密码']) await field(page, name).fill(NEW_PASSWORD)
  // After the lost response, the new password may already apply, so the repeated request carries
  // an old password that no longer matches. It must still be reported as saved, not as a wrong old
  // password.
  await loseResponse(page, '**/independent/change-password')
  await button(page, '确定').click()
  await page.getByText('没收到回音，不知道成功没有').waitFor()
  await button(page, '确定').click()
  await waitForToast(page, '密码修改成功，请重新登录')
  await page.waitForURL('**/login')
  await signIn(page, people.worker, NEW_PASSWORD)
  await page.waitForURL('**/home')
})

it('merges an account created through WeChat, with its records, into the one with the phone number', async () => {
  // Called before the record is made. The function it returns is asked again after the merge.
  const count = await app.countEntries()
  // While this is set, the WeChat dialog offers a temporary account without a phone number. It is
  // deleted before the second half, where `receiveCode` needs a code to be sent.
  process.env.SMS_MODE = 'temporarily_unavailable'
  const userAgent = 'Mozilla/5.0 (Linux; Android 9) Chrome/120.0 Mobile Safari/537.36 MicroMessenger/8.0'
  const page = await app.open('/login', { context: { userAgent } })
  await button(page, '微信登录').click()
  await button(page, '登录并创建临时账号').click()
  await page.waitForURL('**/home')
  await button(page, '记 工').click()
  await page.getByRole('tab', { name: '切换到日工模式' }).click()
  await page.getByLabel('金额(元)').fill('230')
  await button(page, '记工').click()
  await page.getByText('今日已记 1 笔').waitFor()
  delete process.env.SMS_MODE

  await page.goto(`${app.url}/mine`)
  await signOut(page)
  // The second WeChat sign-in finds the temporary account again. As codes can be sent now, it
  // leads to the page for adding a number instead of the home page.
  await button(page, '微信登录').click()
  await page.waitForURL('**/account-security*')
  await field(page, '手机号').fill(people.worker)
  await receiveCode(page)
  await field(page, '验证码').fill(demoSmsCode())
  await field(page, '设置密码').fill(NEW_PASSWORD)
  await field(page, '确认密码').fill(NEW_PASSWORD)
  await button(page, '确定').click()
  await page.getByRole('dialog', { name: '绑定已有账号' }).getByText('您在这里记的工会一起并过去').waitFor()
  await button(page, '确认绑定').click()
  await page.waitForURL('**/home')
  // One entry means that the record was neither lost in the merge nor copied.
  expect(await count()).toBe(1)
})
