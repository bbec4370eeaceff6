/*
 * Covers the boss's and a manager's work with staff: adding, editing, moving and removing people,
 * their wage tiers, rights and passwords. Pages make the changes, while `app.request` prepares
 * data, plays the part of another window and reads back what the service has really stored. `find`
 * does that reading for a single name, and `act` opens a person's menu in the phone layout.
 * Several tests hold a form open while the data behind it changes, so the point at which it is
 * opened matters.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { button, waitForClosedOverlay, KEPT_OFFLINE_TEXT, people, waitForToast, useApp } from './support'

const app = useApp()

interface Person {
  id: number
  name: string
  daily_salary: number | null
  tier_name: string | null
  group_name: string | null
  status: string
}
/**
 * The keyword search may also return longer names, so the result is narrowed to the exact one.
 * `status=all` keeps people who have left. As a list comes back, matching it against one element
 * also proves that there is exactly one such person.
 */
const find = async (name: string) => {
  const { list } = await app.request<{ list: Person[] }>(
    people.boss,
    `/factory/staff?status=all&keyword=${encodeURIComponent(name)}`,
  )
  return list.filter((person) => person.name === name)
}

/** Chooses an action for a person in the phone's list. */
async function act(page: Page, name: string, label: string) {
  await page.getByRole('article').filter({ hasText: name }).getByRole('button', { name: '操作' }).click()
  await button(page, label).click()
}

it('pays a new employee by a newly created wage tier', async () => {
  const page = await app.open('/factory/staff/employees', { as: people.boss })
  await button(page, '添加员工').click()
  await page.getByRole('textbox', { name: '姓名' }).fill('韦小宝')
  await button(page, /^工资等级/).click()
  await button(page, '＋ 新建工资等级').click()
  await page.getByLabel('等级名称').fill('特级工')
  await button(page, '创建').click()
  await waitForToast(page, '档位已创建')
  await button(page, '确认添加').click()
  const welcome = page.getByRole('dialog', { name: '添加成功' })
  await welcome.getByText('已定工资等级为「特级工」').waitFor()
  // The number and the first password are read from the dialog, because the sign-in below needs
  // them. A changed wording makes the match null and ends the test here.
  const number = /工号：(\d+)/.exec((await welcome.textContent())!)![1]!
  const password = /默认密码：(\d{8})/.exec((await welcome.textContent())!)![1]!
  await button(page, '稍后').click()

  const { list: tiers } = await app.request<{ list: { id: number; tier_name: string }[] }>(
    people.boss,
    '/salary-rate/tiers',
  )
  const tier = tiers.find(({ tier_name }) => tier_name === '特级工')!
  const { list: products } = await app.request<{ list: { id: number; name: string }[] }>(
    people.boss,
    '/factory/products',
  )
  const product = products.find(({ name }) => name === '法兰底座 25管')!
  // The new tier needs a price before the worker reports: 40 pieces at 0.75 make the 30.00 awaited
  // at the end.
  await app.request(people.boss, '/salary-rate/tier-prices', {
    product_id: product.id,
    prices: [{ tier_id: tier.id, unit_price: 0.75 }],
  })

  const worker = await app.open('/login')
  // Used twice: with the first password, which leads to the form for choosing an own one, and then
  // with the chosen one.
  const signIn = async (typed: string) => {
    await worker.getByLabel('工号 / 手机号').fill(number)
    await worker.getByLabel('密码', { exact: true }).fill(typed)
    await button(worker, '登 录').click()
  }
  await signIn(password)
  await worker.getByLabel('旧密码').fill(password)
  await worker.getByLabel('新密码', { exact: true }).fill('OfMyOwn2027')
  await worker.getByLabel('确认新密码').fill('OfMyOwn2027')
  await button(worker, '确定').click()
  await worker.waitForURL('**/login')
  await signIn('OfMyOwn2027')
  await worker.waitForURL('**/factory/worker-home*')
  // The query fills in the report, so the worker merely has to submit it.
  await worker.goto(`${app.url}/factory/worker-home?report_product_id=${product.id}&report_quantity=40`)
  await waitForToast(worker, `已填好 ${product.name} × 40`)
  await button(worker, '提交报工').click()
  await waitForToast(worker, '报工成功')
  await worker.getByText('30.00').first().waitFor()
})

it('keeps the changes of both windows to a person', async () => {
  const office = await app.open('/factory/staff/employees', { as: people.boss, width: 1280 })
  const phone = await app.open('/factory/staff/employees', { as: people.boss })
  // Opened before the phone saves, so this form still holds the old wage and tier. Saving the name
  // from it must not write those back.
  await button(office, '编辑 陈阿秀').click()
  await act(phone, '陈阿秀', '编辑')

  await button(phone, /^工资等级/).click()
  await button(phone, '学徒').click()
  await phone.getByLabel('日薪').fill('180')
  await button(phone, '保存修改').click()
  await waitForToast(phone, '修改成功')

  await office.getByRole('textbox', { name: '姓名' }).fill('陈秀')
  await button(office, '保存修改').click()
  await waitForToast(office, '修改成功')
  // Found under the office's new name, with the phone's wage and tier: both changes have survived.
  expect(await find('陈秀')).toMatchObject([{ daily_salary: 180, tier_name: '学徒' }])
})

it('asks about a wage changed in two windows, and keeps the selected tier', async () => {
  const page = await app.open('/factory/staff/employees', { as: people.boss })
  // Read before anything changes, to prove later that the refused save left the tier alone.
  const [person] = await find('陈阿秀')
  await act(page, '陈阿秀', '编辑')
  // Stands for the second window. It has to come after the form was opened, or the form would
  // already show 200 and there would be no conflict.
  await app.request(people.boss, `/factory/staff/${person!.id}`, { daily_salary: 200 }, 'PUT')
  await page.getByLabel('日薪').fill('210')
  await button(page, /^工资等级/).click()
  await button(page, '学徒').click()
  await button(page, '保存修改').click()
  await page.getByText('刚被别人改过').waitFor()
  await page.locator('[data-now="别人刚改成：200元/天"]').waitFor()
  await page.getByText(/不再按日薪 ¥200\.00/).waitFor()
  // The first save has written nothing: the wage is the other window's 200 and the tier the old
  // one. Saving again confirms the choice and stores 210 together with the selected tier.
  expect(await find('陈阿秀')).toMatchObject([{ daily_salary: 200, tier_name: person!.tier_name }])
  await button(page, '保存修改').click()
  await waitForToast(page, '修改成功')
  expect(await find('陈阿秀')).toMatchObject([{ daily_salary: 210, tier_name: '学徒' }])
  expect(await page.getByText('查看未入账').count()).toBe(0)
})

it('finds one of 50 new people by search, with the teams next to the table', async () => {
  const names = Array.from({ length: 50 }, (_, place) => `临时工${place + 1}`)
  for (const name of names) await app.request(people.boss, '/factory/staff', { name })
  const page = await app.open('/factory/staff/employees', { as: people.boss, width: 1280 })
  // 临时工4 would also be part of 临时工40 to 临时工49, whereas 临时工47 is contained in one name only, hence
  // the single record.
  await page.getByRole('searchbox', { name: /^搜索姓名/ }).fill('临时工47')
  await page.getByText('共 1 条记录').waitFor()
  await button(page, '转移 临时工47').click()
  await page.getByRole('dialog', { name: '转移员工' }).getByRole('button', { name: '包装组' }).click()
  await waitForToast(page, '转移成功')
  await page
    .getByRole('navigation', { name: '全部员工' })
    .getByRole('button', { name: '包装组 5 人' })
    .click()
  // After choosing the team, the table must list the person who has just been moved there.
  await page.getByRole('row', { name: '临时工47' }).waitFor()
})

it('never replaces a newer wage tier with a queued one', async () => {
  const page = await app.open('/factory/staff/employees', { as: people.boss })
  const choose = async (tier: string) => {
    await act(page, '陈阿秀', '编辑')
    await button(page, /^工资等级/).click()
    await button(page, tier).click()
    await button(page, '保存修改').click()
  }
  // Fails the first request alone. The choice of 学徒 is thus kept for later, while 普工 reaches the
  // service directly and is the newer one.
  await page.route('**/salary-rate/bindings', (route) => route.abort(), { times: 1 })
  await choose('学徒')
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await choose('普工')
  await waitForToast(page, '修改成功')
  await waitForClosedOverlay(page)
  // The wait is set up before the reload, because a response that arrives earlier would be missed.
  // Checking the tier without it could come before the reloaded page has contacted the service.
  const flushed = page.waitForResponse('**/factory/staff*')
  await page.reload()
  await flushed
  expect(await find('陈阿秀')).toMatchObject([{ tier_name: '普工' }])
})

it('removes people together that were selected on a phone', async () => {
  for (const name of ['甲临时', '乙临时']) await app.request(people.boss, '/factory/staff', { name })
  const page = await app.open('/factory/staff/employees', { as: people.boss })
  await page.getByRole('searchbox', { name: /^搜索姓名/ }).fill('临时')
  for (const name of ['甲临时', '乙临时']) await page.getByRole('checkbox', { name: `选择 ${name}` }).check()
  await button(page, '批量移出').click()
  await page.getByRole('dialog', { name: '确认删除' }).getByRole('button', { name: '确定' }).click()
  await waitForToast(page, '已批量移出')
  // `nth(1)` is the second match, so both people must be marked as having left.
  await page.getByText('已离职').nth(1).waitFor()
  expect(await find('甲临时')).toMatchObject([{ status: 'resigned' }])
})

it("never saves rights that weren't loaded, nor cancelled changes", async () => {
  const matrix = () => app.request<{ matrix: Record<string, string[]> }>(people.boss, '/permissions')
  const before = await matrix()
  const page = await app.open('/factory/staff/managers', { as: people.boss })
  // With the first reading of the rights failing, there must be no button to save: an empty form
  // would otherwise overwrite the real rights.
  await page.route('**/api/permissions', (route) => route.abort(), { times: 1 })
  await button(page, '权限 吴志强').click()
  await waitForToast(page, '权限没有读到')
  expect(await button(page, '保存').count()).toBe(0)

  const rights = page.getByRole('dialog', { name: '权限配置 — 吴志强' })
  const tick = (name: string) => rights.getByRole('checkbox', { name }).click()
  await button(page, '权限 吴志强').click()
  // This change is cancelled and must not reappear when the dialog is opened again and another
  // change is saved.
  await tick('生产工人：删除记录')
  await button(page, '取消').click()
  await button(page, '权限 吴志强').click()
  await tick('财务：修改记录')
  await button(page, '保存').click()
  await waitForToast(page, '保存成功')
  // Finance may differ by the one key taken away. Its old rights are put back into the rest, so
  // that the whole matrix, including the cancelled change, can be compared with the earlier one.
  const { finance, ...others } = (await matrix()).matrix
  expect(finance).toEqual(before.matrix.finance!.filter((key) => key !== 'can_edit_records'))
  expect({ ...others, finance: before.matrix.finance }).toEqual(before.matrix)
})

it('lets a manager move a person to another of his teams', async () => {
  const page = await app.open('/factory/staff', { as: people.manager })
  await button(page, '调班 陈阿秀').click()
  const sheet = page.getByRole('dialog', { name: '调班' })
  const choose = async (team: string) => {
    await sheet.getByRole('button', { name: /^目标班组/ }).click()
    await button(page, team).click()
  }
  // Confirming without a team comes first: the sheet has to ask for one and stay open for the
  // choice.
  await button(page, '确认调班').click()
  await waitForToast(page, '请选择目标班组')
  await choose('包装组')
  await button(page, '确认调班').click()
  await waitForToast(page, '调班成功')
  await page.getByText('包装组').first().waitFor()
  expect(await find('陈阿秀')).toMatchObject([{ group_name: '包装组' }])
})

it('lets an employee without a phone sign in after the boss has reset the password', async () => {
  const { id } = await app.request<Person>(people.boss, '/factory/staff', { name: '韦小宝' })
  const page = await app.open('/factory/staff/employees?q=韦小宝', { as: people.boss })
  await act(page, '韦小宝', '编辑')
  await button(page, '重设').click()
  const question = page.getByRole('dialog', { name: '重设韦小宝的密码' })
  // The first element, the whole match, is skipped. The text is read before confirming, while the
  // question is still open.
  const [, number, password] = /工号 (\d+) 和初始密码 (\d{8})/.exec((await question.textContent())!)!
  expect(number).toBe(String(id))
  await question.getByRole('button', { name: '重设' }).click()
  await waitForToast(page, '密码已重设')

  const worker = await app.open('/login')
  await worker.getByLabel('工号 / 手机号').fill(number!)
  await worker.getByLabel('密码', { exact: true }).fill(password!)
  await button(worker, '登 录').click()
  // The field for the old password shows that the initial one was accepted and that the worker is
  // now asked to choose another.
  await worker.getByLabel('旧密码').waitFor()

  // People with a phone number reset it themselves.
  await page.goto(`${app.url}/factory/staff/employees`)
  await act(page, '陈阿秀', '编辑')
  await page.getByText('改过密码后失效').waitFor()
  // `count()` doesn't wait; the text above makes sure that the form is there before the button is
  // found missing.
  expect(await button(page, '重设').count()).toBe(0)
})
