/*
 * Checks two ways in which someone without a session reaches an entry page: a device signed out
 * remotely ends at the sign-in page, and a shared link leads through phone verification to the
 * registration. Both tests follow the URL, since the redirect is the result.
 */
import { expect, it } from 'vitest'
import { button, people, waitForToast, useApp } from './support'

const app = useApp()

it('asks for the password after the device was signed out from another one', async () => {
  // This session has to exist before the devices page opens, so that there is another device to
  // remove.
  const signedOut = await app.open('/home', { as: people.worker })
  const page = await app.open('/devices', { as: people.worker })
  await button(page, '踢出').first().click()
  await button(page, '确定').click()
  await waitForToast(page, '设备已踢出')
  await page.getByText('已踢出设备 (1)').waitFor()
  // A new tab, because the open page may be leaving for the sign-in page by itself at this moment.
  const tab = await signedOut.context().newPage()
  // Waits only until the navigation is committed, because the redirect to the sign-in page may
  // interrupt the loading.
  await tab.goto(`${app.url}/home`, { waitUntil: 'commit' })
  await tab.waitForURL('**/login')
})

it('leads from a shared link to the registration, which remembers who shared it', async () => {
  const { share_code: code } = await app.request<{ share_code: string }>(
    people.worker,
    '/independent/user/share-code',
  )
  const page = await app.open(`/share?scene=record&ref=${code}`)
  await page.getByText('好友刚刚完成一次报工').waitFor()
  await button(page, '手机号验证邀请').click()
  await page.getByLabel('手机号').fill('13911112222')
  await button(page, '获取验证码').click()
  // A wrong code comes first: the phone number has to survive the failure, so that only the code
  // is typed again.
  await page.getByLabel('验证码').fill('246811')
  await button(page, '验证并绑定').click()
  await page
    .getByText(/验证码/)
    .last()
    .waitFor()
  expect(await page.getByLabel('手机号').inputValue()).toBe('13911112222')
  await page.getByLabel('验证码').fill('246810')
  await button(page, '验证并绑定').click()
  await page.waitForURL(`**/register?ref=${code}`)
})
