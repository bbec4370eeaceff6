import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { demoSmsCode } from '../service/settings'
import { button, people, useApp } from './support'

const app = useApp()

const NEW_PASSWORD = 'jigong2027'
const told = (page: Page, text: string) => page.locator('.toast', { hasText: text }).waitFor()
const field = (page: Page, name: string) => page.getByLabel(name, { exact: true })

async function receiveCode(page: Page) {
  await button(page, '获取验证码').click()
  await told(page, '验证码已发送')
}

it('a friend’s invitation leads a new worker to an account and its first piece', async () => {
  const { user } = await app.signIn(people.worker)
  const page = await app.open(`/register?ref=${user.share_code}`)
  await told(page, '已自动关联好友邀请')
  await field(page, '显示名').fill('小钱')
  await page.getByText('可用', { exact: true }).waitFor()
  await field(page, '手机号').fill('139 1111 2222')
  await receiveCode(page)
  await field(page, '验证码').fill('000000')
  await field(page, '密码').fill(NEW_PASSWORD)
  const register = button(page, '创建账号')
  await register.click({ force: true })
  await told(page, '请先阅读并同意隐私政策和用户协议')
  await page.getByLabel(/我已阅读并同意/).check()
  await register.click()
  await told(page, '验证码错误或已过期')
  await field(page, '验证码').fill(demoSmsCode())
  await page.context().setOffline(true)
  await register.click()
  await told(page, '网络错误，请检查网络后重试')
  await page.context().setOffline(false)
  await register.click()
  await page.waitForURL('**/home')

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

it('whoever has an account already is told to sign in', async () => {
  const page = await app.open('/register?role=boss')
  await field(page, '姓名').fill('周建国')
  await field(page, '手机号').fill(people.boss)
  await receiveCode(page)
  await field(page, '验证码').fill(demoSmsCode())
  await field(page, '密码').fill(NEW_PASSWORD)
  await page.getByLabel(/我已阅读并同意/).check()
  await button(page, '创建账号').click()
  await told(page, '该手机号已注册，请直接登录')
  expect(await field(page, '密码').inputValue()).toBe(NEW_PASSWORD)
})
