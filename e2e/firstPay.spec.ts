/*
 * Walks three kinds of user through the tutorial in the browser: a boss with a worker he invites,
 * a worker who joins an existing factory, and an independent worker. Each test registers a new
 * account, starts the lesson and completes its steps in the order in which the page offers them,
 * with the step headings as the sign that the lesson has moved on. The prices and quantities
 * entered early determine the amounts that later steps look for.
 */
import type { Page } from 'playwright-core'
import { it } from 'vitest'
import { currentSalaryMonth } from '../src/core/format/salaryMonth'
import { button, PASSWORD, people, waitForToast, useApp } from './support'

/** From the first page to the first wages: each kind of user must manage this without help. */
const app = useApp()
type Rows = { list: Record<string, unknown>[] }

/**
 * Exact, because a label is otherwise matched by any part of its text, and filling fails if more
 * than one field matches.
 */
const field = (page: Page, label: string) => page.getByLabel(label, { exact: true })
const heading = (page: Page, name: string) => page.getByRole('heading', { name }).last().waitFor()

/**
 * Returns the page signed in as the new user, for the caller to go on with. The role in the path
 * decides which label the name field has, and an invitation code in the path makes the account a
 * worker of that factory.
 */
async function register(path: string, phone: string, name: string) {
  const page = await app.open(path)
  await field(page, path.includes('role=boss') ? '姓名' : '显示名').fill(name)
  await field(page, '手机号').fill(phone)
  await button(page, '获取验证码').click()
  await field(page, '验证码').fill('246810')
  await field(page, '密码').fill(PASSWORD)
  await page.getByRole('checkbox').check()
  await button(page, '创建账号').click()
  return page
}

/**
 * Chooses the lesson whose button contains the given words and gets past the introduction, so that
 * the caller starts at the first step.
 */
async function beginLesson(page: Page, way: string) {
  await button(page, new RegExp(way)).click()
  await page.getByRole('radio').first().click()
  await page.getByRole('checkbox').click()
  await button(page, '开始教学').click()
  await button(page, '知道了，下一步').click()
}

async function report(page: Page, product: string, quantity: string) {
  await button(page, '报 工').click()
  await button(page, product).first().click()
  await field(page, '数量').fill(quantity)
  await button(page, '提交报工').click()
}

it("leads a new boss from registration to the first wages, skipping steps that the workshop doesn't need", async () => {
  const boss = await register('/register?role=boss', '13911112222', '陈老板')
  await beginLesson(boss, '看老板教程')
  const done = () => button(boss, '确认我已完成').click()
  const pass = () => button(boss, '用不上，跳过这一步').click()
  // Opens the page that a step links to, does the work there, and confirms the step only after
  // returning, since the button for that is on the lesson page.
  const goAndReturn = async (entry: string, work: () => Promise<unknown>) => {
    await button(boss, entry).click()
    await work()
    await button(boss, '返回').click()
    await done()
  }

  await button(boss, '生成邀请码').click()
  // The code is the first run of six capitals or digits in the text. If there is none, the test
  // fails here.
  const code = /([A-Z0-9]{6})/.exec(await boss.getByText('邀请码：').innerText())![1]!
  const worker = await register(`/register?invite_code=${code}`, '13911113333', '张小伟')
  await worker.getByText('今日工资').waitFor()

  await field(boss, '产品名称').fill('塑料盒')
  // A price of 0 is accepted for the product, but not for the next step, which asks for a price
  // above 0.
  await field(boss, '默认单价').fill('0')
  await button(boss, '确认并添加').click()
  await heading(boss, '设置有效工价')
  await done()
  // The page names what is missing, and stays on the step.
  await boss.getByText('还没有产品定了大于 0 的工价').first().waitFor()
  await goAndReturn('打开产品和工价', async () => {
    // At 0.60 yuan a piece, the 50 pieces reported below earn ¥30.00, the amount that the worker's
    // page, the business results and the wage details must show.
    await field(boss, '塑料盒').fill('0.6')
    await button(boss, '保存工价').click()
    await waitForToast(boss, '1 个产品已定价')
  })
  await heading(boss, '确认员工加入并分配')
  await done()

  await heading(boss, '完成第一次报工')
  await report(worker, '塑料盒', '50')
  await worker.getByText('¥30.00').first().waitFor()
  await goAndReturn('打开报工记录', () => boss.getByText('张小伟').waitFor())
  await heading(boss, '查看生产进度和工资')
  await done()
  await boss.getByText(/^最新报工 50个/).waitFor()
  await heading(boss, '生成第一笔工资')
  await goAndReturn('打开工资中心', async () => {
    // The wages must be generated, approved and marked as paid in this order, with a confirmation
    // after each button.
    await boss.getByRole('tab', { name: '报表' }).click()
    await button(boss, '生成工资单').click()
    await button(boss, '生成').click()
    await button(boss, '审核通过 / 批准').click()
    await button(boss, '确认批准').click()
    await button(boss, '标记已发放').click()
    await button(boss, '确认发放').click()
    await boss.getByText('已发放', { exact: true }).first().waitFor()
  })

  await heading(boss, '建立产品和配方模板')
  await button(boss, '确认建立模板').click()
  await heading(boss, '建立车间和班组')
  await pass()
  await heading(boss, '把产品分配给班组')
  await pass()
  await heading(boss, '建立一个仓库')
  await pass()
  // The template has created a recipe, which the recipe page shows.
  await heading(boss, '添加材料和产品结构')
  await goAndReturn('打开配方', () => boss.getByText('产品A').first().waitFor())
  await heading(boss, '查看经营结果')
  await goAndReturn('打开经营结果', () => boss.getByText('¥30.00').first().waitFor())
  await heading(boss, '教学已完成')

  await button(worker, /更多功能/).click()
  await button(worker, '💰 工资明细').click()
  await worker.getByText('¥30.00').first().waitFor()
})

it('leads a new worker through invitation and tutorial to the first paid wage', async () => {
  const { code } = await app.request<{ code: string }>(people.boss, '/factory/invite', {})
  const { list: products } = await app.request<Rows>(people.boss, '/factory/products')
  // The form below is filled in with the unit 个 and a number of pieces, so a product paid by
  // weight wouldn't fit.
  const product = products.find(({ unit, price_mode }) => unit === '个' && price_mode !== 'per_weight')!
  const page = await register(`/register?invite_code=${code}`, '13911114444', '李小红')
  await beginLesson(page, '看员工教程')
  await heading(page, '查看我的岗位和可报产品')
  await button(page, '打开报工页面').click()
  await page.getByText('今日工资').first().waitFor()
  // The page is also a tab, so it has no back button of its own.
  await page.goBack()
  await button(page, '确认我已完成').click()
  await heading(page, '提交第一次报工')
  await field(page, '产品或工作名称').fill(String(product.name))
  await field(page, '完成数量').fill('10')
  await field(page, '单位').fill('个')
  await button(page, '确认并提交').click()
  await heading(page, '教学已完成')

  const month = currentSalaryMonth()
  // Generated only after the worker's report, so that the wages can include it. Approval takes the
  // ids of the listed entries, payment only the month.
  await app.request(people.boss, '/factory/salaries/generate', { month })
  const { list } = await app.request<Rows>(people.boss, `/factory/salaries?month=${month}&pageSize=1000`)
  await app.request(people.boss, '/salary/report/approve', { ids: list.map(({ id }) => id) })
  await app.request(people.boss, '/salary/report/pay', { month }, 'PUT')
  await page.getByRole('link', { name: '首页' }).click()
  await button(page, /更多功能/).click()
  await button(page, '💰 工资明细').click()
  await page.getByText('已确认').first().waitFor()
})

it('leads a new independent worker from registration to the first payment received', async () => {
  const page = await register('/register', '13911115555', '刘师傅')
  await beginLesson(page, '看个人教程')
  await page.getByRole('radio', { name: /按件记工/ }).check()
  await button(page, '确认并保存').click()
  await field(page, '产品名称').fill('安装门窗')
  await field(page, '默认单价').fill('25')
  await button(page, '确认并添加').click()
  await heading(page, '开始个人记工')
  await button(page, '打开个人记工').click()
  await button(page, '去记工').click()
  await field(page, '数量').fill('4')
  await button(page, '记工').click()
  // 4 pieces at 25 yuan. The same 100 is received below, which leaves nothing owed.
  await page.getByText('¥100.00').first().waitFor()
  await button(page, '不用了').click()

  await button(page, '查看记工流水').click()
  await page.getByRole('link', { name: '收款' }).click()
  await button(page, /^登记收款/).click()
  // The only place that owes wages is selected.
  await field(page, '收款金额(元)').fill('100')
  await button(page, '确认收款').click()
  // The button in the dialog has the same name as the one that opened it, so it is looked for
  // inside the dialog.
  await page.getByRole('dialog', { name: '确认收款' }).getByRole('button', { name: '确认收款' }).click()
  await page.getByText('已全部结清').waitFor()
})
