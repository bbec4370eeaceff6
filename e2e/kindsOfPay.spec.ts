/*
 * Plays a factory's month from registration to pay day and compares the wages paid with sums
 * worked out by hand. The test moves a fake date forward step by step, and people clock in, report
 * and correct wages at the moment it shows. Wages and prices are typed in the boss's pages, while
 * the workers' actions go through the API. Wrong wages are entered on the first day and corrected
 * on the second, so the result is right only if the correction also reaches the day before.
 */
import type { Page } from 'playwright-core'
import { afterEach, expect, it, vi } from 'vitest'
import { monthAfter, monthOf } from '../src/core/format/dates'
import { demoSmsCode } from '../service/settings'
import { button, PASSWORD, waitForToast, useApp } from './support'

const app = useApp()
// Gives the real date back even when the test fails halfway.
afterEach(() => vi.useRealTimers())

/** Any month works: a full one pays the full salary. */
const MONTH = monthAfter(monthOf())
/**
 * ISO dates need two digits for the day, so 1 becomes 01. Without a zone, the time is local. The
 * date then stands still until the next call.
 */
const clock = (day: number, time: string) =>
  vi.setSystemTime(new Date(`${MONTH}-${String(day).padStart(2, '0')}T${time}`))

const BOSS = '13911112220'
/** One person of each kind of pay, with the wage mistyped on the first day and the intended one. */
const GUARD = { name: '门卫老田', phone: '13911112221', wage: '月薪', mistyped: '48000', intended: '4800' }
/**
 * For these people the mistyped wage is ten times the intended one, so a day left uncorrected
 * shows clearly in the total. `wage` is also the label of the field in the form.
 */
const PACKER = { name: '包装小何', phone: '13911112222', wage: '日薪', mistyped: '2000', intended: '200' }
const HELPER = { name: '帮工小姜', phone: '13911112223', wage: '时薪', mistyped: '250', intended: '25' }
/**
 * Has no wage of his own: he is paid by the piece, at the price set with typePrice.
 */
const PRESSER = { name: '冲压小鲁', phone: '13911112224' }
const BY_TIME = [GUARD, PACKER, HELPER]

/**
 * Uses fetch directly, as there is no account yet in whose name to send a request. The code has to
 * be requested before it can be used.
 */
async function register(username: string, phone: string) {
  const post = (path: string, body: object) =>
    fetch(`${app.url}/api/independent/${path}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
    })
  await post('send-sms', { phone, purpose: 'register' })
  await post('register', { username, phone, password: PASSWORD, sms_code: demoSmsCode() })
}

/**
 * The card is found by the old name, even when the same form gives the person a new one. The note
 * on when the wage starts must appear before saving.
 */
async function typeWage(page: Page, { name, wage }: (typeof BY_TIME)[number], yuan: string, newName = name) {
  await page.getByRole('article').filter({ hasText: name }).getByRole('button', { name: '操作' }).click()
  await button(page, '编辑').click()
  await page.getByLabel('姓名', { exact: true }).fill(newName)
  await page.getByLabel(wage).fill(yuan)
  await page.getByText(/^从今天起每/).waitFor()
  await button(page, '保存修改').click()
  await waitForToast(page, '修改成功')
}

/**
 * Looks for the start of the name, so the button is found whatever text follows it. Without a new
 * name, only the price changes.
 */
async function typePrice(page: Page, yuan: string, newName = '垫片') {
  await button(page, /^垫片/).click()
  await button(page, '编辑').click()
  await page.getByLabel('名称', { exact: true }).fill(newName)
  await page.getByLabel('单价(元)').fill(yuan)
  await button(page, '保存').click()
  await waitForToast(page, '已保存')
}

it('pays one person of each kind of pay correctly, though every wage was mistyped on the first day', async () => {
  // Only Date is faked. Real timers must keep running, because the waits and requests of the test
  // depend on them.
  vi.useFakeTimers({ toFake: ['Date'] })
  clock(1, '07:00')
  await register('新老板', BOSS)
  await app.request(BOSS, '/factory/create', { factory_name: '田野五金' })
  await app.request(BOSS, '/attendance/settings/enabled', { enabled: true }, 'PUT')
  await app.request(BOSS, '/factory/products', { name: '垫片', unit: '个' })
  // One code serves all four workers, who have to join before the staff page is opened.
  const { code } = await app.request<{ code: string }>(BOSS, '/factory/invite', {})
  for (const { name, phone } of [...BY_TIME, PRESSER]) {
    await register(name, phone)
    await app.request(phone, '/factory/invite-codes/redeem', { code })
  }
  const staff = await app.open('/factory/staff/employees', { as: BOSS })
  // The people share one page, so each form must be saved before the next is opened.
  for (const person of BY_TIME) await typeWage(staff, person, person.mistyped)
  const products = await app.open('/factory/products', { as: BOSS })
  await typePrice(products, '3.58')

  // All work ten hours, or make 1000 pieces.
  const { list } = await app.request<{ list: { id: number }[] }>(PRESSER.phone, '/worker/products')
  const report = (quantity: number) =>
    app.request(PRESSER.phone, '/factory/records', { product_id: list[0]!.id, quantity })
  const punch = (way: 'in' | 'out', ...people: { phone: string }[]) =>
    Promise.all(people.map(({ phone }) => app.request(phone, `/attendance/punch-${way}`, {})))
  clock(1, '08:00')
  await punch('in', PACKER, HELPER)
  clock(1, '18:00')
  await punch('out', PACKER, HELPER)
  await report(1000)

  // The next morning, the boss notices the mistakes, and corrects each with one tap, also for the day before.
  clock(2, '07:00')
  const office = await app.open('/factory/staff/employees', { as: BOSS })
  for (const person of BY_TIME) {
    const newName = `${person.name}师傅`
    // The name changes along with the wage, and the notice below must already use the new one.
    await typeWage(office, person, person.intended, newName)
    const former = office.getByRole('region', { name: `${newName}的工资从今天起按新的算` })
    await former.getByText(new RegExp(`仍按${person.wage}`)).waitFor()
    await former.getByRole('button', { name: new RegExp(`^改为${person.wage}`) }).click()
    // The notice disappears once the first day is corrected; only then does the next person
    // follow.
    await former.waitFor({ state: 'detached' })
  }
  const catalogue = await app.open('/factory/products', { as: BOSS })
  await typePrice(catalogue, '0.358', '垫片（加厚）')
  await catalogue.getByText('垫片（加厚）的新单价从现在起算').waitFor()
  await catalogue.getByText(/1,?000个仍按 ¥3\.58/).waitFor()
  // The button states what the correction saves: 1000 pieces × (3.58 - 0.358) = 3,222.00.
  await button(catalogue, /^改为 ¥0\.358\/个（少 ¥3,222\.00）/).click()
  await waitForToast(catalogue, '已更正')

  clock(2, '08:00')
  await punch('in', PACKER, HELPER)
  // Without clocking out, work counts until five.
  clock(2, '19:00')
  // These pieces are reported after the correction and count at the new price straight away.
  await report(500)

  // The guard sees his pay for the whole month, the same amount in both places.
  const advance = await app.request<{ id: number }>(GUARD.phone, '/factory/borrowing-requests', {
    amount: 500,
  })
  // The advance reduces the pay only after approval: 4800 - 500 = 4300.
  await app.request(BOSS, `/factory/borrowing-requests/${advance.id}/approve`, { status: 'approved' })
  const wages = await app.open('/factory/worker-salary', { as: GUARD.phone })
  await wages.getByText('扣款后实发 ¥4,300.00元').waitFor()
  await wages.getByRole('region', { name: '本月扣款与实发' }).getByText('4,300.00').waitFor()

  // Pay day.
  vi.setSystemTime(new Date(`${monthAfter(MONTH)}-01T09:00`))
  const payroll = await app.open('/factory/salary-center?tab=report', { as: BOSS, width: 1280 })
  // The date is now in the month after, so the report has to go back one month to reach the wages
  // earned.
  await button(payroll, '上个月').click()
  // Each step opens a question whose button may share its name with others on the page, so the
  // answer is looked for inside that dialog. The steps build on each other: generate, approve,
  // pay.
  const take = async (step: string, question: string, choice: string) => {
    await button(payroll, step).click()
    await payroll.getByRole('dialog', { name: question }).getByRole('button', { name: choice }).click()
  }
  await take('生成工资单', '生成工资单', '生成')
  await take('审核通过 / 批准', '确认批准', '确认批准')
  // The month is given in the address because the wages are no longer those of the current month.
  const guard = await app.open(`/factory/worker-salary?month=${MONTH}`, { as: GUARD.phone })
  const waiting = guard.getByRole('region', { name: '待发工资' })
  await waiting.getByText('4,300.00').waitFor()
  await take('标记已发放', '确认发放', '确认发放')
  await waitForToast(payroll, `${MONTH} 已发放`)

  const byHand = [
    // The full salary minus the advance.
    [GUARD, 4800 - 500],
    // Two days.
    [PACKER, 2 * 200],
    // From eight to six, and from eight to five.
    [HELPER, (10 + 9) * 25],
    [PRESSER, 1500 * 0.358],
  ] as const
  // The name is compared along with the wages so that a failure tells whose pay is wrong.
  for (const [{ name, phone }, yuan] of byHand) {
    const own = await app.request<object>(phone, `/salary/my-salary?month=${MONTH}`)
    expect([name, own]).toEqual([name, expect.objectContaining({ net_amount: yuan, paid: true })])
  }
  // The total of the four: 4300 + 400 + 475 + 537 = 5712.
  await payroll.getByText('5,712.00').first().waitFor()
  // This page was opened before the payment, so it is loaded again to show the wages as paid.
  await guard.reload()
  await guard.getByRole('region', { name: '已发工资' }).getByText('4,300.00').waitFor()
  await guard.getByRole('region', { name: '当前薪资档位' }).getByText('4,800.00元/月').waitFor()
}, 120_000)
