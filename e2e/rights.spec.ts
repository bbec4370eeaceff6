/*
 * Works the permission pages in a browser as the boss, then compares the outcome with what the
 * service has stored. `openRights` selects one worker, `tick` and `save` change that worker's
 * rights on the page, and `recordsOf` reads them back with a request of its own. The two tests
 * with two windows load both before either saves, so that the later save meets data that has
 * changed meanwhile. The remaining tests cover a failed read, leaving with unsaved changes, and a
 * right that can't be given to a single person.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { button, people, waitForToast, useApp } from './support'

const app = useApp()

const WORKER = /^陈阿秀/
const idOf = async (phone: string) => Number((await app.signIn(phone)).user.id)
/**
 * Reads as the boss, so the result doesn't depend on what the worker may see. The keys keep the
 * order of the reply, so a test sorts them when that order doesn't matter.
 */
const recordsOf = async (id: number) =>
  (
    await app.request<{ capability_snapshot: { records: { key: string }[] } }>(
      people.boss,
      `/factory/permissions/${id}`,
    )
  ).capability_snapshot.records.map(({ key }) => key)

/**
 * `prepare` goes to `app.open` along with the other options, so that a test can register a route
 * before the click below asks for the person's rights.
 */
async function openRights(width: number, prepare?: (page: Page) => unknown) {
  const page = await app.open('/factory/staff/permissions', { as: people.boss, width, before: prepare })
  await button(page, WORKER).click()
  return page
}
/**
 * Without `exact`, the name would also match longer labels that contain it.
 */
const tick = (page: Page, name: string) => page.getByRole('checkbox', { name, exact: true })
const save = (page: Page) => button(page, '保存 陈阿秀 的权限')

it('opens a page when its right is granted, and closes it when the right is removed', async () => {
  const office = await openRights(1280)
  const phone = await app.open('/factory/products', { as: people.factoryWorker })
  await phone.waitForURL('**/factory/worker-home')

  await tick(office, '查看产品').click()
  await save(office).click()
  await waitForToast(office, '权限已保存')
  // The worker was sent to the home page above, so a reload would stay there. The address has to
  // be opened again to show that it is now allowed.
  await phone.goto(`${app.url}/factory/products`)
  await phone.getByRole('searchbox', { name: /^搜索产品/ }).waitFor()

  await tick(office, '查看产品').click()
  await save(office).click()
  // The message of the first save may still be on screen, so it can't prove that the second one is
  // done. Asking the service until the list is empty does, and the reload must not come before
  // that.
  await expect.poll(async () => recordsOf(await idOf(people.factoryWorker))).toEqual([])
  await phone.reload()
  await phone.waitForURL('**/factory/worker-home')
})

it("never saves rights that weren't loaded, and loads them again on request", async () => {
  const id = await idOf(people.factoryWorker)
  // Gives the person two rights that a wrong save could wipe out. They are also the two that the
  // page counts after the second attempt.
  await app.request(people.boss, `/factory/permissions/${id}`, { permissions: ['bom.read', 'sales.read'] })
  const address = `**/api/factory/permissions/${id}`
  const page = await openRights(1280, (page) =>
    page.route(address, (route) => route.fulfill({ status: 503, json: { code: 503, message: '服务繁忙' } })),
  )
  await page.getByText('员工权限读取失败').waitFor()
  // With neither a save button nor checkboxes, an empty selection can't replace the two stored
  // rights.
  expect([await save(page).count(), await page.getByRole('checkbox').count()]).toEqual([0, 0])

  await page.unroute(address)
  // Pressing the same person again starts a new read, which now reaches the service.
  await button(page, WORKER).click()
  await page.getByText('已选择 2 项').waitFor()
  await tick(page, '查看产品').click()
  await save(page).click()
  await waitForToast(page, '权限已保存')
  // The new right comes after the two loaded ones. `toEqual` checks this order too.
  expect(await recordsOf(id)).toEqual(['bom.read', 'sales.read', 'product.read'])
})

it('keeps the changes of both windows to a person', async () => {
  const id = await idOf(people.factoryWorker)
  // The list is evaluated from left to right, and both windows have selected the person before the
  // first save. The clicks add rights only if the person has neither of them at the start, since a
  // click on a ticked box would remove it.
  const [office, phone] = [await openRights(1280), await openRights(390)]
  await tick(office, '查看销售').click()
  await tick(phone, '查看采购').click()
  await save(phone).click()
  await waitForToast(phone, '权限已保存')
  // This window still has the state from before the other save, so its first attempt is answered
  // with a notice instead of being stored. Its own tick must survive that, and the second attempt
  // then stores the rights of both windows.
  await save(office).click()
  await office.getByText('刚被别人改过').waitFor()
  expect(await tick(office, '查看销售').isChecked()).toBe(true)
  await save(office).click()
  await waitForToast(office, '权限已保存')
  expect((await recordsOf(id)).sort()).toEqual(['purchase.read', 'sales.read'])
})

it('asks once before closing a sheet with unsaved rights', async () => {
  const phone = await openRights(390)
  await tick(phone, '查看产品').click()
  await button(phone, '关闭').click()
  await button(phone, '继续设置').click()
  expect(await tick(phone, '查看产品').isChecked()).toBe(true)
  await button(phone, '关闭').click()
  await button(phone, '不保存，离开').click()
  // The save button belongs to the sheet, so its removal shows that the sheet has closed.
  await save(phone).waitFor({ state: 'detached' })

  await phone.goto(`${app.url}/factory/role-packs?tab=individual`)
  await button(phone, /^马国华/).click()
  await phone.getByLabel('加项').fill('product.read')
  await button(phone, '关闭').click()
  await button(phone, '不保存，离开').click()
  await phone.getByLabel('加项').waitFor({ state: 'detached' })
})

it('asks before another page is opened from the menu with unsaved rights', async () => {
  const office = await openRights(1280)
  await tick(office, '查看产品').click()
  const dashboard = office.getByRole('link', { name: '工作台', exact: true })
  const openTab = (name: string) => office.getByRole('tab', { name }).click()
  // The tick has to survive a change of tab, and the menu has to ask even while the tab with the
  // unsaved tick isn't the open one.
  await openTab('组织覆盖')
  await dashboard.click()
  await button(office, '继续设置').click()
  await openTab('员工调整')
  expect(await tick(office, '查看产品').isChecked()).toBe(true)
  await dashboard.click()
  await button(office, '不保存，离开').click()
  await office.waitForURL('**/factory/dashboard')
})

it("keeps the changes of both windows to a role, and rights that aren't shown", async () => {
  const roleOf = async () =>
    (await app.request<{ name: string; permissions: string[] }[]>(people.boss, '/factory/roles')).find(
      ({ name }) => name === '质检员',
    )!.permissions
  const before = await roleOf()
  // Both pages load the role before either changes it, as two people working at the same time
  // would.
  const windows = [1280, 390].map((width) => app.open('/factory/roles', { as: people.boss, width }))
  const [office, phone] = (await Promise.all(windows)) as [Page, Page]
  for (const page of [office, phone]) await button(page, '编辑质检员').click()
  await tick(office, '合同管理').click()
  await tick(phone, '产量上报').click()
  // One click has to leave both production boxes empty. This matches the single key `production`
  // that is missing from the expected list below.
  expect(await tick(phone, '产量查询').isChecked()).toBe(false)
  await button(phone, '确认').click()
  await waitForToast(phone, '修改成功')

  await button(office, '确认').click()
  await office.getByText('刚被别人改过').waitFor()
  await button(office, '确认').click()
  await waitForToast(office, '修改成功')
  // Built from the list before the test: one key less from the narrow window, one more from the
  // wide one. Everything else has to come back unchanged, including keys for which the form has no
  // checkbox.
  const expected = [...before.filter((key) => key !== 'production'), 'contract']
  expect((await roleOf()).sort()).toEqual(expected.sort())
})

it("allows to change a person's rights in both directions, but never grants the payment of wages", async () => {
  const id = await idOf(people.warehouse)
  const page = await app.open('/factory/role-packs?tab=individual', { as: people.boss, width: 1280 })
  await button(page, /^马国华/).click()
  await tick(page, '仓库间调拨（warehouse.transfer）').click()
  const added = page.getByLabel('加项')
  const before = await added.inputValue()
  // The brackets limit the right to one warehouse, whose number may vary. The comma shows that at
  // least one more addition follows, and all of them have to survive the edits below.
  expect(before).toMatch(/^warehouse\.read\[warehouse:\d+\], /)
  await added.fill(`${before}, payroll.pay`)
  await button(page, '保存个人微调').click()
  await waitForToast(page, '工资发放类能力不得单独授予')

  // Starts again from `before`, so the refused key is no longer in the field.
  await added.fill(`${before}, bom.read`)
  await button(page, '保存个人微调').click()
  await page.getByRole('status').getByText('已保存').waitFor()
  await page.getByText('个人加 5 · 个人减 1').waitFor()
  // Asks as the person concerned, for the rights that result from position, additions and removals
  // together.
  const { permissions } = await app.request<{ permissions: string[] }>(
    people.warehouse,
    '/factory/permissions/effective',
  )
  const areGranted = ['bom.read', 'warehouse.read', 'warehouse.transfer'].map((key) =>
    permissions.includes(key),
  )
  expect(areGranted).toEqual([true, true, false])
  // The five additions are counted here as on the page. The removed transfer right isn't among
  // them.
  expect(await recordsOf(id)).toHaveLength(5)
})
