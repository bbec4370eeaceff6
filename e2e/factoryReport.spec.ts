/*
 * End-to-end tests of how workers report output, alone or as a team, and of how wrong records are
 * deleted. The worker's page does the reporting, while the boss's figures, the record count or the
 * notifications show over the API what was really booked. Many tests cut the connection: the
 * report is then kept in the browser, and after reconnecting it must count exactly once. The rest
 * cover links that prefill the form, duplicate team reports, and who may see or delete a record.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { monthOf } from '../src/core/format/dates'
import { backOnline, button, KEPT_OFFLINE_TEXT, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()

interface Product {
  id: number
  name: string
}
/**
 * Tests pick products by position, up to the third, so the worker needs at least three.
 */
const products = async () =>
  (await app.request<{ list: Product[] }>(people.factoryWorker, '/worker/products')).list

/** The boss's figures for today. */
const boss = () =>
  app.request<{ today_quantity: number; today_value: number }>(people.boss, '/factory/dashboard')

const records = async () => (await app.request<{ total: number }>(people.boss, '/factory/records')).total

/**
 * visit is spread last, so a test can add a width or override the user.
 */
const startPage = (visit = {}) => app.open('/factory/worker-home', { as: people.factoryWorker, ...visit })
const form = (page: Page) => page.getByRole('dialog', { name: '快速报工' })

it('queues 20 pieces entered by label offline, and counts them once when the connection is back', async () => {
  const [, product] = await products()
  const before = await boss()
  const page = await startPage()
  await button(page, '扫不出来？点这里手动输入码').click()
  // Typing the label's code stands in for scanning it. It ends in the product's id, and the form
  // must open with that product chosen.
  await page.getByLabel('码', { exact: true }).fill(`TLX:P:${product!.id}`)
  await button(page, '确定').click()
  await form(page)
    .getByRole('button', { name: `产品：${product!.name}` })
    .waitFor()

  // The route affects this page only. boss() still reaches the service and can show that nothing
  // has been booked yet.
  await page.route('**/api/**', (route) => route.abort())
  await page.getByLabel('数量').fill('20')
  await button(page, '提交报工').click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await form(page).waitFor({ state: 'hidden' })
  await page.getByRole('status').filter({ hasText: '待同步' }).click()
  await page.getByText('共 1 条未入账').waitFor()
  expect((await boss()).today_quantity).toBe(before.today_quantity)

  // The route has to go first, or the upload on reconnecting would be aborted again.
  await page.unroute('**/api/**')
  await backOnline(page)
  await page.getByText('暂无未入账单据').waitFor()
  // Exactly 20 more; a report sent twice would give 40.
  expect((await boss()).today_quantity).toBe(before.today_quantity + 20)
})

it("books a queued report after the boss has changed the worker's password", async () => {
  const [product] = await products()
  const { user } = await app.signIn(people.factoryWorker)
  const before = await boss()
  const page = await startPage()
  // The link fills in product and quantity, so the form only needs to be submitted.
  await page.goto(`${app.url}/factory/worker-home?report_product_id=${product!.id}&report_quantity=30`)
  await waitForToast(page, `已填好 ${product!.name} × 30`)
  await page.route('**/api/**', (route) => route.abort())
  await button(page, '提交报工').click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)

  const [initialPassword, newPassword] = ['Given2027', 'OfMyOwn2027']
  // The password changes while the report is still queued. The worker then has to sign in with the
  // given password, replace it, and sign in once more, and the queued report must survive all of
  // this.
  await app.request(people.boss, `/factory/staff/${user.id}`, { password: initialPassword }, 'PUT')
  const signIn = async (password: string) => {
    await page.getByLabel('工号 / 手机号').fill(people.factoryWorker)
    await page.getByLabel('密码', { exact: true }).fill(password)
    await button(page, '登 录').click()
  }
  await page.unroute('**/api/**')
  await backOnline(page)
  await signIn(initialPassword)
  await page.getByLabel('旧密码').waitFor()
  // The service refuses all other requests until the password is changed.
  await Promise.all([page.getByRole('status').filter({ hasText: '待同步' }).waitFor(), backOnline(page)])
  await page.getByLabel('旧密码').fill(initialPassword)
  await page.getByLabel('新密码', { exact: true }).fill(newPassword)
  await page.getByLabel('确认新密码').fill(newPassword)
  await button(page, '确定').click()
  await page.waitForURL('**/login')
  await signIn(newPassword)
  await waitForToast(page, '已入账')
  // The 30 pieces are booked under the new password without being entered again.
  expect((await boss()).today_quantity).toBe(before.today_quantity + 30)
})

it.each([390, 1280])(
  'books a usual product with three taps and a number, and adds it to day and month at once, at %i px',
  async (width) => {
    const before = await boss()
    const page = await startPage({ width })
    await button(page, '报 工').click()
    await page.getByRole('group', { name: '常用产品' }).getByRole('button').first().click()
    // Typed without clicking into a field, so the form itself must have put the focus on the
    // quantity after the product was chosen.
    await page.keyboard.type('10')
    await button(page, '提交报工').click()
    await waitForToast(page, '✅ 报工成功！')
    await button(page, '不了').click()

    // The page is compared with the service's total for the day, which may include earlier
    // reports, not just with the value of these 10 pieces.
    const { total_amount: today } = await app.request<{ total_amount: number }>(
      people.factoryWorker,
      '/factory/records/today',
    )
    await page.getByRole('region', { name: '我的工资' }).getByText(today.toFixed(2)).waitFor()
    expect((await boss()).today_quantity).toBe(before.today_quantity + 10)
  },
)

it("opens a product's report form once from a link", async () => {
  const [product] = await products()
  const page = await startPage()
  const link = `${app.url}/factory/worker-home?report_product_id=${product!.id}&report_quantity=30`
  await page.goto(link)
  await waitForToast(page, `已填好 ${product!.name} × 30`)
  expect(await page.getByLabel('数量').inputValue()).toBe('30')
  // The link must be used up by the first visit. The button is awaited before counting, because
  // count() would also give 0 on a page that is still loading.
  await page.reload()
  await button(page, '报 工').waitFor()
  expect(await form(page).count()).toBe(0)
})

it('credits each of six team members once when the response is lost', async () => {
  interface Person {
    id: number
    factory_role: string
    group_id: number
  }
  const { group_id } = await app.request<Person>(people.factoryWorker, '/factory/groups/leader-check')
  const { list: staff } = await app.request<{ list: Person[] }>(people.boss, '/factory/staff?pageSize=100')
  // Candidates are workers of other teams, so nobody who already belongs to this one is assigned
  // again.
  const others = staff.filter((person) => person.factory_role === 'worker' && person.group_id !== group_id)
  /** Includes people seconded to the team. */
  const size = async () =>
    (await app.request<{ roster: object[] }>(people.factoryWorker, `/factory/group-roster/${group_id}`))
      .roster.length
  // The size is asked again before each assignment, so the team is filled to six and no further:
  // from four members, two are moved and the remaining candidates are skipped. A team that starts
  // with more than six would fail the test.
  for (const { id } of others)
    if ((await size()) < 6)
      await app.request(people.boss, `/factory/groups/${group_id}/assign`, { userId: id })
  const productsPath = `/factory/groups/${group_id}/bound-products`
  const [product] = (await app.request<{ list: Product[] }>(people.factoryWorker, productsPath)).list
  // Counted after the team is complete and right before the report, so the difference at the end
  // comes from the report alone.
  const before = await records()

  const page = await startPage()
  await button(page, /^更多功能/).click()
  await button(page, '👥 集体上报').click()
  await page.getByText('共 6 人将同步同一数量').waitFor()
  await button(page, /^产品/).click()
  await button(page, product!.name).click()
  await page.getByLabel('总数量').fill('100')
  await loseResponse(page, '**/api/factory/records/group-report')
  await button(page, '提交集体上报').click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await button(page, '报 工').waitFor()

  await backOnline(page)
  await waitForToast(page, '已入账')
  // One record for each of the six members; booking the report twice would give 12.
  expect((await records()) - before).toBe(6)
})

it('lets a team report the output of a whole line, and notifies the boss about past days', async () => {
  const { group_id } = await app.request<{ group_id: number }>(
    people.factoryWorker,
    '/factory/groups/leader-check',
  )
  const productsPath = `/factory/groups/${group_id}/bound-products`
  const [product] = (await app.request<{ list: Product[] }>(people.factoryWorker, productsPath)).list
  // Turns the product into shared output of a line. The personal form then refuses it and sends
  // the worker to the team report.
  await app.request(people.boss, `/factory/products/${product!.id}`, { wage_mode: 'pipeline' }, 'PUT')
  const { user } = await app.signIn(people.factoryWorker)
  const retro = `/factory/staff/${String(user.id)}/retro-permission`
  // The report below is dated in the past, so the worker is first given permission for that.
  await app.request(people.boss, retro, { enabled: true }, 'PUT')

  const page = await startPage()
  await page.goto(`${app.url}/factory/worker-home?report_product_id=${product!.id}&report_quantity=30`)
  await form(page).getByText('该产品为流水线共享产量').waitFor()
  expect(await button(page, '提交报工').isDisabled()).toBe(true)
  await button(page, '去班组集体上报').click()
  await page.getByLabel('总数量').fill('100')
  await button(page, /^日期/).click()
  const year = page.getByRole('listbox', { name: '年' }).getByRole('option', { selected: true })
  // One step up from the selected year gives an earlier date whatever today is, so the extra
  // confirmation for past days has to appear.
  await year.press('ArrowUp')
  await year.press('Enter')
  await button(page, '提交集体上报').click()
  await page.getByRole('dialog', { name: '补记确认' }).getByRole('button', { name: '确认提交' }).click()
  await page.getByRole('dialog', { name: '集体上报成功' }).waitFor()

  // Takes the first notice in the list, so it relies on the newest one coming first.
  const [notice] = (await app.request<{ list: { summary: string }[] }>(people.boss, '/notifications')).list
  expect(notice!.summary).toMatch(new RegExp(`${product!.name} 每人100.*算入.*月的工资`))
})

it('asks whether it is another batch when a colleague has already reported the same', async () => {
  const { group_id } = await app.request<{ group_id: number }>(
    people.factoryWorker,
    '/factory/groups/leader-check',
  )
  const productsPath = `/factory/groups/${group_id}/bound-products`
  const [product] = (await app.request<{ list: Product[] }>(people.factoryWorker, productsPath)).list
  const { roster } = await app.request<{ roster: { id: number; role: string }[] }>(
    people.factoryWorker,
    `/factory/group-roster/${group_id}`,
  )
  const { list: staff } = await app.request<{ list: { id: number; phone: string }[] }>(
    people.boss,
    '/factory/staff?pageSize=100',
  )
  // Any member of the team except the leader will do. The roster has no phone number, which
  // app.request needs to act as that person, so it is looked up in the staff list.
  const colleague = staff.find(({ id }) => id === roster.find(({ role }) => role !== 'leader')!.id)!
  // The form is opened before the colleague reports, so the page can't know of that report when it
  // loads.
  const page = await app.open(`/factory/group-report?product_id=${product!.id}`, { as: people.factoryWorker })
  await page.getByLabel('总数量').fill('100')
  // The colleague reports while this form is open.
  await app.request(colleague.phone, '/factory/records/group-report', {
    group_id,
    product_id: product!.id,
    total_quantity: 100,
  })
  // Counted after the colleague's report, so only what this form adds makes a difference.
  const before = await records()

  const question = page.getByRole('dialog', { name: '这是另外一批吗？' })
  await button(page, '提交集体上报').click()
  await question.getByText('每人100').waitFor()
  // Saying that it is the same batch books nothing and returns to the form, which can be submitted
  // again.
  await question.getByRole('button', { name: '是同一批' }).click()
  await question.waitFor({ state: 'hidden' })
  expect(await records()).toBe(before)

  await button(page, '提交集体上报').click()
  await question.getByRole('button', { name: '是另外一批' }).click()
  await page.getByRole('dialog', { name: '集体上报成功' }).waitFor()
  // Confirmed as another batch, the report adds one record for each person on the roster.
  expect(await records()).toBe(before + roster.length)
})

it('offers a worker no deletion of output that was graded defective', async () => {
  const [, , product] = await products()
  const reportOutput = (quantity: number) =>
    app.request<{ id: number }>(people.factoryWorker, '/factory/records', {
      product_id: product!.id,
      quantity,
    })
  // The record of 61 stays ungraded and serves as the comparison for the one of 62.
  await reportOutput(61)
  const { id } = await reportOutput(62)
  await app.request(people.boss, `/factory/records/${id}/quality`, { quality: 'defective' }, 'PUT')
  const offered = async (who: string) => {
    const page = await app.open('/factory/worker-records', { as: who })
    const deletion = (quantity: number) => page.getByRole('button', { name: `· ${quantity}个 ·` })
    // Once the deletion of 61 is there, the list has loaded. A count of 0 for 62 then means that
    // its deletion is withheld, not that it is late.
    await deletion(61).waitFor()
    return deletion(62).count()
  }
  // The worker is offered no deletion of the defective record, but the boss still is.
  expect([await offered(people.factoryWorker), await offered(people.boss)]).toEqual([0, 1])
})

it('shows names in reports, and offers a worker to delete only own records', async () => {
  const [product] = await products()
  const { list: staff } = await app.request<{ list: { id: number; phone: string; factory_role: string }[] }>(
    people.boss,
    '/factory/staff?pageSize=100',
  )
  // Needs a second worker, who gets permission to see reports and so can read a colleague's
  // records.
  const reader = staff.find((one) => one.factory_role === 'worker' && one.phone !== people.factoryWorker)!
  await app.request(people.boss, `/factory/permissions/${reader.id}`, {
    permissions: ['factory.reports.view'],
  })
  const reportOutput = (who: string, quantity: number) =>
    app.request(who, '/factory/records', { product_id: product!.id, quantity })
  await reportOutput(people.factoryWorker, 63)
  await reportOutput(reader.phone, 64)
  const page = await app.open('/factory/worker-records', { as: reader.phone, width: 1280 })
  // The leading space keeps 63个 from also matching a quantity such as 163个.
  const row = (quantity: number) => page.getByRole('row').filter({ hasText: ` ${quantity}个 ` })
  await row(63).getByText('陈阿秀').waitFor()
  // The colleague's name is shown, but neither an amount of money nor any action on the record.
  expect(await row(63).getByText('¥').count()).toBe(0)
  expect(await row(63).getByRole('button', { name: '操作' }).count()).toBe(0)
  // The reader's own record does have the menu, so its absence above is due to whose record it is.
  expect(await row(64).getByRole('button', { name: '操作' }).count()).toBe(1)
})

it('deletes a wrong record with a reason, also offline, and notifies the boss', async () => {
  const [, , product] = await products()
  await app.request(people.factoryWorker, '/factory/records', { product_id: product!.id, quantity: 77 })
  const page = await app.open('/factory/worker-records', { as: people.factoryWorker })
  const wrong = page.getByRole('button', { name: /^删除：.* · 77/ })
  await wrong.focus()
  await wrong.click()
  // A deletion without a reason is refused, and the dialog stays open for it.
  await button(page, '确认删除').click()
  await waitForToast(page, '请填写删除原因')
  await page.getByLabel('删除原因').fill('记错了')
  // Set only now, after the list has loaded. The pattern requires a segment after records/, which
  // the address of a single record has.
  await page.route('**/api/factory/records/*', (route) => route.abort())
  await button(page, '确认删除').click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  // The record leaves the list at once, while its deletion is still waiting to be uploaded.
  await wrong.waitFor({ state: 'detached' })

  await page.unroute('**/api/factory/records/*')
  await backOnline(page)
  await waitForToast(page, '已入账')
  const { list } = await app.request<{ list: { title: string }[] }>(people.boss, '/notifications')
  // Checked only after the upload is confirmed; the newest notice is expected first.
  expect(list[0]!.title).toBe('产量记录已删除')
})

it('offers no deletion of output in an approved month, but of later output', async () => {
  const [, , product] = await products()
  const reportOutput = (quantity: number) =>
    app.request(people.factoryWorker, '/factory/records', { product_id: product!.id, quantity })
  // Reported before the month is approved, so this is the record that becomes locked.
  await reportOutput(63)
  const month = monthOf()
  await app.request(people.boss, '/factory/salaries/generate', { month })
  const path = `/factory/salaries?month=${month}&pageSize=1000`
  const { list } = await app.request<{ list: { id: number }[] }>(people.boss, path)
  // The approval covers all entries returned for the month, which includes this worker's.
  await app.request(people.boss, '/salary/report/approve', { ids: list.map(({ id }) => id) })
  // Belongs to the same month but comes after the approval, so it must stay deletable. The lock
  // thus depends on the record and not just on its month.
  await reportOutput(64)
  // The lock holds for the boss as well as for the worker.
  for (const who of [people.factoryWorker, people.boss]) {
    const page = await app.open('/factory/worker-records', { as: who })
    const deletion = (quantity: number) => page.getByRole('button', { name: `· ${quantity}个 ·` })
    await page.getByText('工资已批准的月份，产量不能再删除').waitFor()
    // Waiting for 64 first makes sure that the list is complete enough for the missing deletion of
    // 63 to mean something.
    await deletion(64).waitFor()
    expect(await deletion(63).count()).toBe(0)
  }
})
