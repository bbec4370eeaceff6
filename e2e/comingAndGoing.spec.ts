import { expect, it } from 'vitest'
import { todayIsoDate } from '../src/core/format/dates'
import { button, people, told, useApp } from './support'

const app = useApp()

it('the boss lends a worker to another team, approves his leave, lets him go and takes him back', async () => {
  const { user } = await app.signIn(people.factoryWorker)
  const name = String(user.nickname)
  const day = todayIsoDate()
  const leave = { type: '调休', start_date: day, end_date: day, reason: '上周加班' }
  await app.ask(people.factoryWorker, '/attendance/leave', leave)
  const page = await app.open('/factory/secondment', { as: people.boss })
  const card = page.getByRole('article', { name })

  await button(page, '发起借调').click()
  await button(page, /^选择员工/).click()
  await button(page, new RegExp(`^${name}`)).click()
  await button(page, /^目标班组/).click()
  await button(page, /^包装组/).click()
  await button(page, '确认借调').click()
  await page.getByText('请输入开始日期').first().waitFor()
  for (const field of [/^开始日期/, /^结束日期/]) {
    await button(page, field).click()
    await button(page, '确认').click()
  }
  await button(page, '确认借调').click()
  await card.getByText('借调至 包装组').waitFor()

  await page.goto(`${app.url}/factory/leave`)
  await card.getByRole('button', { name: '通过' }).click()
  await page.getByText('「调休」通过后不扣本月工资，仅作登记。').waitFor()
  await button(page, '确定').click()
  await card.waitFor({ state: 'detached' })

  await page.goto(`${app.url}/factory/exit`)
  await button(page, '办理离职').click()
  await button(page, /^选择员工/).click()
  await button(page, new RegExp(`^${name}`)).click()
  await button(page, '下一步：确认执行').click()
  await page.getByText(`将操作员工：${name}`).waitFor()
  await button(page, '确认执行').click()
  await card.getByRole('button', { name: '再入职' }).click()
  await button(page, '确定').click()
  await told(page, '已发出邀请，等他同意后恢复在职')
  const phone = await app.open('/notifications', { as: people.factoryWorker })
  await phone.getByText('宏达五金厂邀请您加入').click()
  await button(phone, '确认加入').click()
  await told(phone, '已确认加入工厂')
  await page.reload()
  await card.getByText('已再入职').waitFor()
  const { list } = await app.ask<{ list: object[] }>(people.boss, '/secondments?status=active&pageSize=100')
  expect(list.filter((row) => Reflect.get(row, 'user_id') === user.id)).toEqual([])
})
