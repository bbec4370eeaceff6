/*
 * Checks what becomes of a change when the same data is changed elsewhere, or when the service
 * fails and the change has to be queued. Tests of the queue let the page's request fail with
 * failAt, wait for the busy toast, change the record by another way, then lift the route and let
 * the page send again. The route has to be lifted first, or the repeated request would fail too.
 * Other tests open two windows before either saves, so that the second one works from old values.
 * Depending on the case, the later change wins, both are merged, or the user is told that his own
 * had no effect.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { yuanText } from '../src/core/format/money'
import {
  backOnline,
  SERVICE_BUSY_TEXT,
  button,
  waitForClosedOverlay,
  people,
  waitForToast,
  unreadToasts,
  useApp,
} from './support'

const app = useApp()

interface Person {
  id: number
  name: string
  monthly_salary: number | null
}
/**
 * Matches the address of a single employee but not the list, which has no further path segment.
 * The page can therefore still load the wages while saving one fails.
 */
const FIXED = '**/fixed-salary-employees/*'

/** A proxy responds with an error instead of the service. */
const failAt = (page: Page, address: string) =>
  page.route(address, (route) => route.fulfill({ status: 502, body: '<h1>Bad Gateway</h1>' }))

it('keeps the later of two wage changes when the earlier one arrives after it', async () => {
  const { user } = await app.signIn(people.boss)
  const path = `/factory/${user.factory_id}/fixed-salary-employees`
  const paid = async () => (await app.request<{ list: Person[] }>(people.boss, path)).list
  const { id, name } = (await paid())[0]!
  const page = await app.open('/factory/salary-center?tab=pricing', { as: people.boss, width: 1280 })
  await page.getByText(/固定薪资员工/).click()
  await failAt(page, FIXED)
  await page.getByLabel(`${name}月薪`).fill('8200')
  await page.getByLabel(`${name}月薪`).blur()
  await waitForToast(page, SERVICE_BUSY_TEXT)

  // The second change is made on a page that saves through another address, so it succeeds while
  // 8200 is still queued. That makes 9300 the newer value although 8200 is sent last.
  await page.goto(`${app.url}/factory/staff/employees`)
  await button(page, `编辑 ${name}`).click()
  await page.getByLabel('月薪').fill('9300')
  await button(page, '保存修改').click()
  await waitForToast(page, '修改成功')
  await waitForClosedOverlay(page)
  // From here the queued 8200 can reach the service. An empty list of pending entries shows that
  // it was dealt with, and the wage must still be 9300.
  await page.unroute(FIXED)
  await page.goto(`${app.url}/factory/outbox-pending`)
  await page.getByText('暂无未入账单据').waitFor()
  expect((await paid()).find((person) => person.id === id)).toMatchObject({ monthly_salary: 9300 })
})

it('shows a decision on its request when the response is lost, and never decides twice', async () => {
  const note = '给孩子交学费'
  // The Swedish locale writes dates as 2025-03-01, so the first seven characters are year and
  // month. The time zone matters at the turn of a month: 17:00 UTC on 28 February is already 1
  // March in Shanghai.
  const month = new Date().toLocaleDateString('sv', { timeZone: 'Asia/Shanghai' }).slice(0, 7)
  const requestAdvance = (text: string) =>
    app.request<{ id: number }>(people.factoryWorker, '/factory/borrowing-requests', {
      amount: 300,
      note: text,
      deduct_month: month,
    })
  await requestAdvance(note)
  const { id } = await requestAdvance('修车')
  // Read after both requests were made, so the figures include them. The page must later show 2
  // fewer pending requests and 2 × 300 = 600 less money, although neither approval has reached the
  // service.
  const { pendingCount, pendingAmount } = await app.request<{ pendingCount: number; pendingAmount: number }>(
    people.boss,
    '/factory/borrowing-requests/stats',
  )
  const page = await app.open('/factory/borrowing', { as: people.boss })
  const approve = async (text: string) => {
    await page.getByRole('article').filter({ hasText: text }).getByRole('button', { name: '通过' }).click()
    await button(page, '确定').click()
    await waitForToast(page, SERVICE_BUSY_TEXT)
  }
  const APPROVE = '**/approve*'
  await failAt(page, APPROVE)
  await approve(note)
  await approve('修车')
  // The reload drops what the page held in memory, so the decision shown afterwards must come from
  // the stored queue. Without the decision buttons the boss can't decide a second time.
  await page.reload()
  const decidedRequest = page.getByRole('article').filter({ hasText: note })
  await decidedRequest.getByText('待上传').waitFor()
  expect(await decidedRequest.getByRole('button', { name: /通过|驳回/ }).count()).toBe(0)
  await page.getByRole('tab', { name: `待审批 ${pendingCount - 2}`, exact: true }).waitFor()
  const open = page.getByRole('region', { name: '待批金额' })
  await open.getByText(yuanText(pendingAmount - 600)).waitFor()

  // The request was rejected on another device meanwhile.
  await app.request(people.boss, `/factory/borrowing-requests/${id}/approve`, { status: 'rejected' })
  await page.unroute(APPROVE)
  await backOnline(page)
  // The boss may have paid out the money already, so he must learn that it won't be deducted from a wage.
  await page.getByRole('status').getByText('查看未入账').click()
  await page.getByText('已在别处驳回，您的「通过」没有生效').waitFor()
  await button(page, '知道了').click()
  await page.getByText('暂无未入账单据').waitFor()
  const { list } = await app.request<{ list: { note: string; status: string }[] }>(
    people.boss,
    '/factory/borrowing-requests',
  )
  // Picks out the two requests made here, since the list may hold others. The states are sorted
  // because the order of the list doesn't matter: the first request was approved from the queue,
  // while the rejection of the second one stands.
  const states = list.filter((request) => [note, '修车'].includes(request.note)).map(({ status }) => status)
  expect(states.sort()).toEqual(['approved', 'rejected'])
})

it("doesn't apply a queued deletion to a record corrected meanwhile, and reports it", async () => {
  const { list: products } = await app.request<{ list: { id: number }[] }>(
    people.factoryWorker,
    '/worker/products',
  )
  const record = await app.request<{ id: number }>(people.factoryWorker, '/factory/records', {
    product_id: products[0]!.id,
    quantity: 4321,
  })
  // The star at the end lets the pattern match even if a query string follows the id.
  const RECORD = `**/factory/records/${record.id}*`
  const page = await app.open('/factory/worker-records', { as: people.factoryWorker })
  await failAt(page, RECORD)
  await button(page, /^删除：.*4,?321/).click()
  await page.getByLabel('删除原因').fill('多报了')
  await button(page, '确认删除').click()
  await waitForToast(page, SERVICE_BUSY_TEXT)
  // Corrects the quantity while the deletion waits. The deletion was meant for 4321, so it must
  // not remove the record that now says 4300; both numbers are shown to the worker instead.
  await app.request(people.boss, `/factory/records/${record.id}`, { quantity: 4300 }, 'PUT')
  await page.unroute(RECORD)
  await backOnline(page)
  await page.getByRole('status').getByText('查看未入账').click()
  await page.getByText('服务器数量=4300 / 本地=4321').waitFor()
  const { list } = await app.request<{ list: { id: number }[] }>(people.factoryWorker, '/factory/records')
  expect(list.map(({ id }) => id)).toContain(record.id)
})

it('deletes an item once when two people delete it', async () => {
  const { id } = await app.request<{ id: number }>(people.boss, '/factory/sales', {
    product_name: '旧货架',
    quantity: 100,
    unit_price: 8,
  })
  const page = await app.open('/factory/sales', { as: people.boss, width: 1280 })
  const row = page.getByRole('row', { name: '旧货架' })
  await row.waitFor()
  const SALE = `**/factory/sales/${id}*`
  await failAt(page, SALE)
  await row.getByRole('button', { name: '操作' }).click()
  await button(page, '删除').click()
  await button(page, '确定').click()
  await waitForToast(page, SERVICE_BUSY_TEXT)
  await row.getByText('待删除').waitFor()
  await app.request(people.boss, `/factory/sales/${id}`, {}, 'DELETE')
  await page.unroute(SALE)
  await backOnline(page)
  // Both people wanted the same result, so the queued deletion counts as done: the row disappears
  // and nothing is left to report.
  await row.waitFor({ state: 'detached' })
  await page.getByText('查看未入账').waitFor({ state: 'detached' })
})

it("merges changes of a factory's rules from two windows", async () => {
  const open = () => app.open('/factory/attendance?tab=rules', { as: people.boss })
  const [phone, office] = [await open(), await open()]
  const change = async (page: Page, label: string, value: string) => {
    await page.getByLabel(label).fill(value)
    await button(page, '保存考勤规则').click()
    await waitForToast(page, '考勤规则已保存')
  }
  // The second window must have loaded the old rules before the first one saves, otherwise there
  // would be nothing to merge.
  await office.getByLabel('缺勤罚款(元)').waitFor()
  await change(phone, '迟到罚款(元)', '15')
  await change(office, '缺勤罚款(元)', '40')
  expect(await app.request(people.boss, '/attendance/rules')).toMatchObject({
    late_fine: 15,
    absent_fine: 40,
  })
  // Nobody typed 15 in this window; it has to take over the other window's value after its own
  // save.
  await expect.poll(() => office.getByLabel('迟到罚款(元)').inputValue()).toBe('15')
})

it("merges a team's products selected in two windows", async () => {
  const open = () => app.open('/factory/staff/groups', { as: people.boss, width: 1280 })
  const windows = [await open(), await open()]
  const ticked: string[] = []
  // Both dialogs are opened before either is saved, so the second window doesn't know of the first
  // one's choice.
  for (const page of windows) {
    await button(page, '管理产品').click()
    await page.getByRole('dialog').getByRole('checkbox').first().waitFor()
  }
  for (const [place, page] of windows.entries()) {
    // The index of the window selects the box: window 0 ticks the first product, window 1 the
    // second. Each button counts 1 product, yet the team must end up with both.
    const box = page.getByRole('dialog').getByRole('checkbox').nth(place)
    ticked.push((await box.getAttribute('aria-label'))!)
    await box.click()
    await button(page, '保存（1 个产品）').click()
    await waitForToast(page, '已保存 1 个产品')
  }
  const [team] = await app.request<{ id: number }[]>(people.boss, '/factory/groups/tree')
  const { list } = await app.request<{ list: { name: string }[] }>(
    people.boss,
    `/factory/groups/${team!.id}/products`,
  )
  expect(list.map(({ name }) => name).sort()).toEqual(ticked.sort())
})

it('reports at once that a request was already decided, and queues nothing', async () => {
  const page = await app.open('/factory/borrowing', { as: people.boss })
  const pendingRequests = page.getByRole('article').filter({ hasText: '待审批' })
  await pendingRequests.first().waitFor()
  const before = await pendingRequests.count()
  const { list } = await app.request<{ list: { id: number; status: string }[] }>(
    people.boss,
    '/factory/borrowing-requests',
  )
  // Decides the pending requests behind the page's back. The page still offers 驳回 on them, and
  // that click must meet a decision already made.
  for (const { id, status } of list)
    if (status === 'pending')
      await app.request(people.boss, `/factory/borrowing-requests/${id}/approve`, { status: 'approved' })
  await pendingRequests.first().getByRole('button', { name: '驳回' }).click()
  await button(page, '确认驳回').click()
  await waitForToast(page, '已在别处通过，您的「驳回」没有生效')
  await expect.poll(() => pendingRequests.count()).toBeLessThan(before)
  await page.getByRole('tab', { name: /待扣款/ }).click()
  await page.getByRole('article').filter({ hasText: '待扣款' }).first().waitFor()
  // count doesn't wait, so this check comes after the list has been refreshed. A queued rejection
  // would show the link to the pending entries.
  expect(await page.getByText('查看未入账').count()).toBe(0)
})

it('shows changes from another window before a wage or sale is overwritten', async () => {
  const { user } = await app.signIn(people.boss)
  const path = `/factory/${user.factory_id}/fixed-salary-employees`
  const { id, name } = (await app.request<{ list: Person[] }>(people.boss, path)).list[0]!
  const wages = await app.open('/factory/salary-center?tab=pricing', { as: people.boss, width: 1280 })
  await wages.getByText(/固定薪资员工/).click()
  const wage = wages.getByLabel(`${name}月薪`)
  // The old wage has to be on screen before it is changed elsewhere, so that typing 8800 is based
  // on an outdated value.
  await wage.waitFor()
  await app.request(people.boss, `${path}/${id}`, { monthly_salary: 9200 }, 'PUT')
  await wage.fill('8800')
  await wage.blur()
  await waitForToast(wages, `没有保存：${name}的工资刚被别人改成月薪 ¥9,200.00，请核对后再填`)
  await expect.poll(() => wage.inputValue()).toBe('9200')
  // Two quick changes by the same user are no conflict.
  for (const typed of ['8800', '8900']) {
    // The loop doesn't wait for an answer between the two values, so 8900 may be sent while 8800
    // is still under way. The last one typed must remain.
    await wage.fill(typed)
    await wage.blur()
  }
  const paid = async () =>
    (await app.request<{ list: Person[] }>(people.boss, path)).list.find((person) => person.id === id)
  await expect.poll(paid).toMatchObject({ monthly_salary: 8900 })

  const sale = { product_name: '旧货架', quantity: 10, unit_price: 8 }
  const sold = await app.request<{ id: number }>(people.boss, '/factory/sales', sale)
  const page = await app.open('/factory/sales', { as: people.boss })
  await page.locator('.row', { hasText: '旧货架' }).click()
  await button(page, '退货').click()
  // Returns 4 of the 10 while the form is open, which leaves 6. The user's own 4 would still fit,
  // but it must not be booked before he has seen the new number.
  await app.request(people.boss, `/factory/sales/${sold.id}/return`, { return_qty: 4 })
  await page.getByLabel('退货数量').fill('4')
  await button(page, '确认退货').click()
  await page.getByText('刚被别人改过').waitFor()
  await page.getByText('当前可退 6个').waitFor()
  // The conflict is explained in the form itself, so no toast may appear as well.
  expect(unreadToasts(page)).toEqual([])
})

it('discards a queued edit when a newer one was saved elsewhere, and shows that one', async () => {
  const { user } = await app.signIn(people.boss)
  const path = `/factory/${user.factory_id}/fixed-salary-employees`
  const { id, name } = (await app.request<{ list: Person[] }>(people.boss, path)).list[0]!
  const page = await app.open('/factory/staff/employees', { as: people.boss, width: 1280 })
  await button(page, `编辑 ${name}`).click()
  await failAt(page, '**/factory/staff/*')
  await page.getByLabel('月薪').fill('8800')
  await button(page, '保存修改').click()
  await waitForToast(page, SERVICE_BUSY_TEXT)
  await waitForClosedOverlay(page)
  // This wage is saved after the 8800 was typed, so it is the newer one even though the queued
  // edit arrives later.
  await app.request(people.boss, `${path}/${id}`, { monthly_salary: 9200 }, 'PUT')
  await page.unroute('**/factory/staff/*')
  await backOnline(page)
  await waitForToast(page, `${name}：别人改得更晚，现在是 9200，以它为准`)
})

it("shows another window's change at the customer's field before it is overwritten", async () => {
  const windows = await Promise.all(
    [1280, 1280].map((width) => app.open('/factory/customers', { as: people.boss, width })),
  )
  for (const page of windows) {
    await button(page, '操作').first().click()
    await button(page, '编辑').click()
  }
  const [office, other] = windows as [Page, Page]
  await other.getByLabel('电话', { exact: true }).fill('13700000001')
  await other.getByRole('tab', { name: '现款' }).click()
  await button(other, '保存').click()
  await waitForToast(other, '更新成功')
  await office.getByLabel('电话', { exact: true }).fill('13700000002')
  await office.getByRole('tab', { name: '赊账' }).click()
  await office.getByRole('tab', { name: '赊账', selected: true }).waitFor()
  await button(office, '保存').click()
  await office.getByText('别人刚改成：现款').waitFor()
  // The phone number was changed in both windows too, and its field carries the other value in an
  // attribute rather than as text.
  await office.locator('[data-now="别人刚改成：13700000001"]').waitFor()
  // Having seen both differences, the user may overwrite them, so the same button now saves.
  await button(office, '保存').click()
  await waitForToast(office, '更新成功')
})
