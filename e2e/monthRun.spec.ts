/*
 * Takes a month's wages through generating, approving and paying in the browser, and compares what
 * the pages show with what the service returns. The helpers at the top read the report and the
 * statements from the service, while `open` and `take` work the page as a user would. Each test
 * that approves last month expects to find it still unapproved. Other tests cover a lost
 * connection, the time needed for a long list, two users acting at once, and the rights each step
 * needs.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { monthAfter } from '../src/core/format/dates'
import { formatMoney, yuanText } from '../src/core/format/money'
import { currentSalaryMonth } from '../src/core/format/salaryMonth'
import { backOnline, button, loseResponse, people, waitForToast, useApp, writeUrlPattern } from './support'

const app = useApp()
/**
 * Both months are texts like 2025-03: the tests append a day to them and slice the year and month
 * out of them.
 */
const THIS = currentSalaryMonth()
const LAST = monthAfter(THIS, -1)

interface Statement {
  id: number
  user_id: number
  name: string
  net_amount: number
  status: string
}
interface Report {
  list: {
    user_id: number
    name: string
    phone: string
    actual: number
    piece_amount: number
    deduction: number
  }[]
  summary: { total_workers: number; total_actual: number }
}
const report = (month: string) => app.request<Report>(people.boss, `/salary/report?month=${month}`)
const statements = async (month: string) =>
  (await app.request<{ list: Statement[] }>(people.boss, `/factory/salaries?month=${month}`)).list

/**
 * Converts yuan to whole fen, so that sums and comparisons are exact. In floating point, 1.1 * 100
 * gives 110.00000000000001; rounding makes it 110.
 */
const fen = (yuan: number) => Math.round(yuan * 100)
/**
 * Maps each user id to one figure in fen, so lists with a different order or other field names can
 * be compared. The cast drops type checking: a misspelt `figure` gives NaN, not a compile error.
 * If a user id occurs twice, the last row wins.
 */
const byPerson = (rows: { user_id: number }[], figure: string) =>
  Object.fromEntries(rows.map((row) => [row.user_id, fen((row as never as Record<string, number>)[figure]!)]))

/** Adds this many people to a team, each with output in the previous month. */
async function hire(count: number) {
  const { list: groups } = await app.request<{ list: { id: number; parent_id?: number }[] }>(
    people.boss,
    '/factory/groups',
  )
  // Takes the first group that has a parent, so a group within another one rather than a top-level
  // group.
  const groupId = groups.find(({ parent_id }) => parent_id)!.id
  const { list: tiers } = await app.request<{ list: { id: number }[] }>(people.boss, '/salary-rate/tiers')
  const worker_ids: number[] = []
  for (let number = 1; number <= count; number++) {
    const { id } = await app.request<{ id: number }>(people.boss, '/factory/staff', {
      name: `新员工${number}`,
    })
    await app.request(people.boss, `/factory/staff/${id}`, { groupId }, 'PUT')
    worker_ids.push(id)
  }
  await app.request(people.boss, '/salary-rate/bindings/batch', {
    user_ids: worker_ids,
    tier_id: tiers[0]!.id,
  })
  const { list: products } = await app.request<{ list: { id: number; unit: string }[] }>(
    people.boss,
    '/worker/products',
  )
  const product_id = products.find(({ unit }) => unit === '个')!.id
  // Day 28 exists in every month, so the date is valid whatever `LAST` is.
  const work = { group_id: groupId, worker_ids, product_id, total_quantity: 333, work_date: `${LAST}-28` }
  await app.request(people.boss, '/factory/records/group-report', work)
  return { product_id, worker_ids }
}

/**
 * Returns only when the label of the total is on the page, so callers can go straight to the
 * buttons.
 */
async function open(as = people.boss, width = 1280) {
  const page = await app.open('/factory/salary-center?tab=report', { as, width })
  await page.getByText('实发合计').waitFor()
  return page
}
/**
 * Looks for the choice inside the named dialog, so a button with the same text elsewhere on the
 * page can't be pressed by mistake. Approving and paying differ only in the texts they pass.
 */
async function take(page: Page, step: string, question: string, choice: string) {
  await button(page, step).click()
  await page.getByRole('dialog', { name: question }).getByRole('button', { name: choice }).click()
}
const approve = (page: Page) => take(page, '审核通过 / 批准', '确认批准', '确认批准')
const pay = (page: Page) => take(page, '标记已发放', '确认发放', '确认发放')

it('approves and pays a month for 45 workers, and shows everyone the same amounts', async () => {
  const { worker_ids, product_id } = await hire(26)
  // For 2025-02 this gives the year 2025 and the month 2, since `Number` drops the leading zero.
  const income = { amount: 88.8, year: Number(LAST.slice(0, 4)), month: Number(LAST.slice(5)) }
  await app.request(people.boss, '/salary/other-income/batch', {
    ...income,
    user_ids: worker_ids.slice(0, 5),
  })

  const page = await open()
  await button(page, '上个月').click()
  // Read before approval and used as the yardstick from here on: the statements, the workers' own
  // pages and the report after payment must all give these amounts.
  const due = await report(LAST)
  // The 26 people hired above aren't enough, so at least 19 others must already have piecework in
  // this month.
  expect(due.list.filter(({ piece_amount }) => piece_amount > 0).length).toBeGreaterThanOrEqual(45)
  await page.getByText(`待审核批准（${due.list.length} 条）`).waitFor()
  await page.getByText(`合计（${due.summary.total_workers}人）`).waitFor()
  await approve(page)
  await waitForToast(page, `${LAST} 已批准 ${due.list.length} 条`)

  // Output reported after approval doesn't change this month.
  const lateOutput = { product_id, quantity: 10, work_date: `${LAST}-27` }
  // The booked amount is kept because it must turn up at the end as the salary for this work date,
  // in the next month's run.
  const booked = await app.request<{ amount: number }>(people.factoryWorker, '/factory/records', lateOutput)
  expect(booked.amount).toBeGreaterThan(0)

  // The service pays, but the response is lost. Pressing again pays no one twice.
  await loseResponse(page, '**/api/salary/report/pay')
  // Clicks step by step instead of calling `pay`, because the number of workers and the total in
  // the question are checked before confirming.
  await button(page, '标记已发放').click()
  const { total_workers, total_actual } = due.summary
  await page.getByText(`共 ${total_workers} 人，实发合计 ${formatMoney(total_actual)}。`).waitFor()
  await button(page, '确认发放').click()
  await page.getByText(/\d 发放/).waitFor()
  await page.getByRole('status').getByText('已发放').waitFor()

  const paid = await statements(LAST)
  expect(paid.every(({ status }) => status === 'paid')).toBe(true)
  const now = await report(LAST)
  // Equal to the list from before approval, so neither the late output nor the payment has changed
  // an amount.
  expect(now.list).toEqual(due.list)
  expect(byPerson(paid, 'net_amount')).toEqual(byPerson(due.list, 'actual'))
  // The total must equal the single payments added up. Adding whole fen keeps out floating-point
  // remainders, which would make the exact comparison fail.
  expect(fen(due.summary.total_actual)).toBe(paid.reduce((sum, row) => sum + fen(row.net_amount), 0))
  const { unpaid_salary_count } = await app.request<{ unpaid_salary_count: number }>(
    people.boss,
    '/factory/dashboard',
  )
  expect(unpaid_salary_count).toBe(0)

  const lent = due.list.find(({ name }) => name === '刘春梅')!
  // Chosen by the size of the deduction, not by name: the first person with more than 0 but less
  // than 100 deducted is expected to have an attendance fine.
  const fined = due.list.find(({ deduction }) => deduction > 0 && deduction < 100)!
  await button(page, lent.name).click()
  await page.getByText(`实发 ${yuanText(lent.actual)}`).waitFor()
  for (const [person, reason] of [
    [lent, '借支扣款'],
    [fined, '考勤罚款'],
  ] as const) {
    const own = await app.open('/factory/worker-salary', { as: person.phone })
    await button(own, '上个月').click()
    const net = own.getByRole('region', { name: '本月扣款与实发' })
    await net.getByText(reason).first().waitFor()
    // The whole text must be the amount; a partial match would also accept a longer sentence that
    // contains it.
    await net.getByText(yuanText(person.actual), { exact: true }).waitFor()
  }

  // Late output is paid once, with the next month.
  await button(page, '下个月').click()
  const next = await report(THIS)
  const worker = next.list.find(({ phone }) => phone === people.factoryWorker)!
  await page.getByText('包装组', { exact: true }).first().click()
  // Once the total for all workers has gone, the single group is in effect. Only then does the
  // next question show how generating behaves under a filter.
  await page.getByText(`合计（${next.summary.total_workers}人）`).waitFor({ state: 'detached' })
  await button(page, '生成工资单').click()
  const question = page.getByRole('dialog', { name: '生成工资单' })
  // Although one group is selected, the question must say that the step covers all groups. It is
  // cancelled here and answered after switching back to all of them.
  await question.getByText('这一步对所有班组生效').waitFor()
  await question.getByRole('button', { name: '取消' }).click()
  await page.getByText('全部班组', { exact: true }).click()
  await take(page, '生成工资单', '生成工资单', '生成')
  await waitForToast(page, `${THIS} 已生成`)
  await approve(page)
  await waitForToast(page, `${THIS} 已批准`)
  await pay(page)
  // The message is expected without digit grouping, while the payment question further up uses the
  // default format.
  const total = formatMoney(next.summary.total_actual, { grouped: false })
  await waitForToast(page, `${THIS} 已发放 ${total} 元`)
  const days = await app.request<{ daily: { work_date: string; salary: number }[] }>(
    people.boss,
    `/salary/report/daily?month=${THIS}&user_id=${worker.user_id}`,
  )
  // The late work keeps its date in the previous month although it is paid in this one, so it is
  // looked up by that date. The list must hold one entry with the booked amount; a second entry
  // would mean paying twice.
  const lateDays = days.daily.filter(({ work_date }) => work_date === lateOutput.work_date)
  expect(lateDays).toMatchObject([{ salary: booked.amount }])
}, 90_000)

it("loads the month's estimate as soon as the connection is back", async () => {
  const page = await app.open('/factory/dashboard', { as: people.boss })
  await page.getByText('今日').first().waitFor()
  // Only requests to the service fail. The application's own files still load, so the page can
  // open and show its message.
  await page.route('**/api/**', (route) => route.abort())
  await page.goto(`${app.url}/factory/salary-center`)
  await page.getByText('没有网络，暂时看不到').waitFor()
  // Lifted before `backOnline`, since a request made at that moment would otherwise fail again.
  await page.unroute('**/api/**')
  await backOnline(page)
  await page.getByText('人已报工').waitFor()
})

it('prevents payment from a phone with unsent entries', async () => {
  const page = await open(people.boss, 390)
  await button(page, '上个月').click()
  await button(page, '审核通过 / 批准').waitFor()
  await page.context().setOffline(true)
  await approve(page)
  // Without a connection, approval ends in an error, so the same step is taken again once the
  // phone is online.
  await page.getByRole('alert').getByText('网络错误').waitFor()
  await page.context().setOffline(false)
  await approve(page)
  await button(page, '标记已发放').waitFor()
  // A price was changed without a connection.
  await page.route(writeUrlPattern('/factory/*/salary-tiers/*/prices'), (route) =>
    route.request().method() === 'PUT' ? route.abort() : route.fallback(),
  )
  // Only PUT requests for prices fail; others fall through to the service, so this tab can still
  // load its prices.
  await page.getByRole('tab', { name: '工价台' }).click()
  await button(page, /^¥[\d.]+元，修改/)
    .first()
    .click()
  await page.getByRole('textbox', { name: /单价$/ }).fill('0.5')
  await page.keyboard.press('Enter')
  await waitForToast(page, '已离线保存')
  await page.getByRole('tab', { name: '报表' }).click()
  await page.getByText('有 1 条未入账，不可发放').waitFor()
  // The button can still be pressed. The refusal comes as a message, and the statements must stay
  // approved rather than become paid.
  await button(page, '标记已发放').click()
  await waitForToast(page, '还有单据未入账，请先到「未入账」处理后再结算')
  expect((await statements(LAST)).every(({ status }) => status === 'approved')).toBe(true)
  await page.getByRole('link', { name: /去处理/ }).click()
  await page.waitForURL('**/factory/outbox-pending')
})

it.each([390, 1280])('shows 300 people after one second of processor time, at %i px', async (width) => {
  const response = await app.request<Report>(people.boss, `/salary/report?month=${THIS}`)
  // Repeats the real rows until there are 300, with new ids and names. With 45 rows, place 45
  // takes row 0 again. An empty response would leave rows with nothing but an id and a name.
  const list = Array.from({ length: 300 }, (_, place) => ({
    ...response.list[place % response.list.length]!,
    user_id: place + 1,
    name: `员工${place + 1}`,
  }))
  const page = await open(people.boss, width)
  // Set up after the page has opened, so the long list first arrives with the change of month,
  // within the measured time.
  await page.route('**/api/salary/report?*', (route) =>
    route.fulfill({ json: { code: 0, data: { ...response, list } } }),
  )
  // Processor time, which doesn't grow on a busy machine.
  const measure = await page.context().newCDPSession(page)
  await measure.send('Performance.enable', { timeDomain: 'threadTicks' })
  const processorTime = async () => {
    const { metrics } = await measure.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')!.value
  }
  // `TaskDuration` keeps adding up while the page runs, so the cost is the difference between two
  // readings.
  const before = await processorTime()
  await button(page, '上个月').click()
  // The anchors keep 员工1 from also matching 员工10 or 员工100.
  await button(page, /^员工1(的日明细)?$/).waitFor()
  const seconds = (await processorTime()) - before
  // A counter that stands still would pass the limit below without having measured anything.
  expect(seconds).toBeGreaterThan(0)
  expect(seconds).toBeLessThan(1)
  await page.getByRole('searchbox', { name: '搜索员工姓名' }).fill('员工300')
  await button(page, /^员工300(的日明细)?$/).waitFor()
})

it('tells the second of two users who approve and pay a month that it is already done', async () => {
  const [boss, finance] = await Promise.all([open(), open(people.finance)])
  for (const page of [boss, finance]) await button(page, '上个月').click()
  const question = finance.getByRole('dialog', { name: '确认批准' })
  // Finance opens the question while the month is unapproved and leaves it open. The boss approves
  // meanwhile, so the later confirmation comes from an outdated page.
  await button(finance, '审核通过 / 批准').click()
  await question.getByText('批准后将锁定').waitFor()
  expect(await question.getByText(/异常|污染/).count()).toBe(0)
  await approve(boss)
  await waitForToast(boss, `${LAST} 已批准`)
  await question.getByRole('button', { name: '确认批准' }).click()
  await waitForToast(finance, `${LAST} 工资单已经批准`)
  await button(finance, '标记已发放').waitFor()
})

it('offers each step of the monthly run only to users who may perform it', async () => {
  const { user } = await app.signIn(people.factoryWorker)
  // Grants a single right before the page opens. The same account plays both roles, first the
  // clerk and then the cashier.
  const as = async (right: string) => {
    await app.request(people.boss, `/factory/permissions/${String(user.id)}`, { permissions: [right] })
    const page = await app.open(`/factory/salary-center?tab=report&month=${THIS}`, {
      as: people.factoryWorker,
      width: 1280,
    })
    await page.getByText('实发合计').waitFor()
    return page
  }
  const clerk = await as('salary.generate')
  await take(clerk, '生成工资单', '生成工资单', '生成')
  await clerk.getByText('等老板或有「审批工资」权限的人批准').waitFor()

  const cashier = await as('salary.settle')
  await cashier.getByText('等老板或有「审批工资」权限的人批准').waitFor()
  expect(await button(cashier, '审核通过 / 批准').count()).toBe(0)
  // The cashier has no button for approving, so the boss approves through the service, and the
  // cashier's page shows the next step after a reload.
  const ids = (await statements(THIS)).map(({ id }) => id)
  await app.request(people.boss, '/salary/report/approve', { ids })
  await cashier.reload()
  await button(cashier, '标记已发放').waitFor()
})
