/*
 * End-to-end tests of changes in a worker's employment: secondment, leave, exit, return, and
 * founding a factory of one's own. Steps of the boss and of the worker alternate, some on pages
 * and some directly over the API. Their order matters, because each stage builds on the state left
 * by the one before: an exit needs an employed worker, and an invitation to return needs one who
 * has left. Wages still owed must remain visible to the worker after the exit.
 */
import { expect, it } from 'vitest'
import { monthOf, monthText, todayIsoDate } from '../src/core/format/dates'
import { yuanText } from '../src/core/format/money'
import { button, people, waitForToast, useApp } from './support'

const app = useApp()

it('lets the boss second a worker, approve leave, end the employment and rehire the worker', async () => {
  const { user } = await app.signIn(people.factoryWorker)
  const name = String(user.nickname)
  const day = todayIsoDate()
  const leave = { type: '调休', start_date: day, end_date: day, reason: '上周加班' }
  // The request is made before the boss opens any page, so it is pending when the leave page is
  // reached further down.
  await app.request(people.factoryWorker, '/attendance/leave', leave)
  const page = await app.open('/factory/secondment', { as: people.boss })
  // A locator is evaluated anew at each use, so this one finds the worker's card on the
  // secondment, leave and exit pages alike.
  const card = page.getByRole('article', { name })

  await button(page, '发起借调').click()
  await button(page, /^选择员工/).click()
  await button(page, new RegExp(`^${name}`)).click()
  await button(page, /^目标班组/).click()
  await button(page, /^包装组/).click()
  // The first attempt lacks the dates and is refused. The form keeps the chosen worker and team,
  // so only the dates are added before the second attempt.
  await button(page, '确认借调').click()
  await page.getByText('请输入开始日期').first().waitFor()
  // Both pickers are confirmed as they open, so the period consists of whatever days they
  // preselect.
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
  // A decided request has to leave the list.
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
  // The boss's step only sends an invitation. The worker is employed again after accepting it,
  // which is why a second page is opened as the worker.
  await waitForToast(page, '已发出邀请。请他在「我的 → 消息中心」点「确认加入」，之后恢复在职')
  const phone = await app.open('/notifications', { as: people.factoryWorker })
  await phone.getByText('宏达五金厂邀请您加入').click()
  await button(phone, '确认加入').click()
  await waitForToast(phone, '已确认加入工厂')
  // Reloading fetches the state after the acceptance, which happened in the other page.
  await page.reload()
  await card.getByText('已再入职').waitFor()
  const { list } = await app.request<{ list: object[] }>(
    people.boss,
    '/secondments?status=active&pageSize=100',
  )
  // The exit must have ended the secondment made at the start, and the return must not bring it
  // back.
  expect(list.filter((row) => Reflect.get(row, 'user_id') === user.id)).toEqual([])
})

it('shows a former worker the unpaid wages, pays them, and takes the worker back', async () => {
  const { user } = await app.signIn(people.factoryWorker)
  const month = monthOf()
  // Read before the exit, so that the pages can be checked afterwards for the very same amount.
  const { actual } = await app.request<{ actual: number }>(
    people.factoryWorker,
    `/salary/my-salary?month=${month}`,
  )
  const wage = yuanText(actual)
  await app.request(people.boss, '/exits', { user_id: user.id, type: 'exit', date: todayIsoDate() })
  const page = await app.open('/home', { as: people.factoryWorker })
  // getByText finds just the label; the step to '..' reaches its parent element, which also holds
  // the amount.
  const sums = [
    ['/home', page.getByText('本月累计').locator('..')],
    ['/bill', page.getByRole('region', { name: '本月收支' })],
    ['/reports', page.getByText('工作收入').locator('..')],
  ] as const
  for (const [path, sum] of sums) {
    await page.goto(app.url + path)
    await sum.getByText(wage).first().waitFor()
  }
  await page.getByRole('link', { name: /^宏达五金厂工资/ }).click()
  await page.getByText('还没发').waitFor()
  await page.goto(`${app.url}/home`)
  await page.getByRole('link', { name: /^离职工厂还没发的工资/ }).click()
  const payslip = page.getByRole('article', { name: `${monthText(month)}工资` })
  await payslip.getByText(wage).first().waitFor()
  await payslip.getByText('待发放').waitFor()

  // Payroll has to run in this order: generating creates the entries whose ids the approval needs,
  // and paying comes last. The worker is taken back only afterwards, so the wage is paid to
  // someone who is still a former worker.
  await app.request(people.boss, '/factory/salaries/generate', { month })
  const { list } = await app.request<{ list: { id: number }[] }>(
    people.boss,
    `/factory/salaries?month=${month}&pageSize=1000`,
  )
  await app.request(people.boss, '/salary/report/approve', { ids: list.map(({ id }) => id) })
  await app.request(people.boss, '/salary/report/pay', { month }, 'PUT')
  await app.request(people.boss, `/exits/${String(user.id)}/reemploy`, {}, 'PUT')
  await page.goto(`${app.url}/notifications`)
  await page.getByText('工厂：宏达五金厂，邀请人：周建国').click()
  await button(page, '确认加入').click()
  // The redirect shows that the worker has joined, so the next page is opened as a member of the
  // factory.
  await page.waitForURL('**/factory/worker-home')
  await page.goto(`${app.url}/my-salary`)
  const total = page.getByRole('region', { name: '当月工资总览' })
  await total.getByText(wage).first().waitFor()
  await total.getByText('已结清').waitFor()
})

it("shows a worker's unpaid wages from a former factory after founding a new one", async () => {
  const { user } = await app.signIn(people.factoryWorker)
  await app.request(people.boss, '/exits', { user_id: user.id, type: 'exit', date: todayIsoDate() })
  // From here on the worker owns another factory, but 我的工资 must still lead to the wage that the
  // former one hasn't paid.
  await app.request(people.factoryWorker, '/factory/create', { factory_name: '阿秀小厂' })
  const page = await app.open('/factory/mine', { as: people.factoryWorker })
  await page.getByRole('link', { name: /^我的工资/ }).click()
  await page.getByText('还没发').waitFor()
})
