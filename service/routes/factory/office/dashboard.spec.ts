/*
 * Checks that what the roles see on the dashboard, in lists, announcements and search fits
 * together, by sending requests as different people to one test service. The tests share its data,
 * so most read a figure first, act, and compare the change instead of relying on fixed totals.
 * Requests that change something are sent by the role that would do so in the factory, and the
 * effect is often read back as another.
 */
import { beforeAll, expect, it, vi } from 'vitest'
import { addDays, today } from '../../../clock'
import type { Fields } from '../../../database'
import { serveTests } from '../../../testService'

/**
 * The service is set up through beforeAll, once for the whole file, so what one test adds is still
 * there for the next.
 */
const { as: signedIn, hire } = serveTests(beforeAll)
const as = {
  boss: signedIn('13800000002'),
  worker: signedIn('13800000003'),
  manager: signedIn('13800000004'),
  finance: signedIn('13800000005'),
  warehouse: signedIn('13800000007'),
  other: signedIn('13900000110'),
}

/**
 * Returns only the data and doesn't look at the status, so a refused request shows up in the
 * expectations that use the result.
 */
const get = async (who: keyof typeof as, path: string) => (await as[who]('GET', path)).data

it('shows the same output on the dashboard, in the list of records and to the worker', async () => {
  // Both starting values have to be read before the new record is posted.
  const before = await get('boss', '/factory/dashboard')
  const own = await get('worker', '/factory/records/today')
  // The product is one counted in 个, and the dashboard's quantity has to rise by exactly the 30
  // that are posted.
  const [product] = (await get('worker', '/worker/products')).list.filter(({ unit }: Fields) => unit === '个')
  const record = (await as.worker('POST', '/factory/records', { product_id: product.id, quantity: 30 })).data

  const now = await get('boss', '/factory/dashboard')
  expect(now.today_quantity).toBe(before.today_quantity + 30)
  // Sums of amounts can differ in the last binary digits; with 2 as precision, a difference below
  // 0.005 is accepted.
  expect(now.today_value).toBeCloseTo(before.today_value + record.amount, 2)
  expect((await get('worker', '/factory/records/today')).total_amount).toBeCloseTo(
    own.total_amount + record.amount,
    2,
  )
  // The large page is there to get the whole day at once, as a record left on a second page would
  // be missing from the sum.
  const { list } = await get('finance', `/factory/records?work_date=${today()}&pageSize=1000`)
  // Packers are paid by the day, however much they pack.
  const staff: Fields[] = (await get('boss', '/factory/staff?pageSize=100')).list
  const wages = list.map(({ amount }: Fields) => amount)
  // The list of records doesn't contain daily wages, but the dashboard's value does. Each person
  // paid by the day is therefore signed in to read their own total for today.
  for (const { phone } of staff.filter(({ salary_type }) => salary_type === 'daily'))
    wages.push((await signedIn(String(phone))('GET', '/factory/records/today')).data.total_amount)
  expect(wages.reduce((sum: number, amount: number) => sum + amount, 0)).toBeCloseTo(now.today_value, 2)
  // The 14 days end today: index 13 is today, and index 0 is 13 days earlier.
  expect(now.trend14).toHaveLength(14)
  expect(now.trend14[13]).toMatchObject({ date: today(), quantity: now.today_quantity })
  expect(now.trend14[0].date).toBe(addDays(today(), -13))
})

it('counts output without a price until the price is set', async () => {
  const count = async () => (await get('boss', '/factory/dashboard')).unpriced_work_count
  const before = await count()
  // The product has no unit_price, so the record posted for it can't be valued yet.
  const product = { name: '试制支架', unit: '个', product_type: 'finished' }
  const { id } = (await as.boss('POST', '/factory/products', product)).data
  await as.worker('POST', '/factory/records', { product_id: id, quantity: 12 })
  expect(await count()).toBe(before + 1)
  // Setting the price on the product must also settle the record that was made before, without
  // anyone touching that record.
  await as.boss('PUT', `/factory/products/${id}`, { unit_price: 1.5 })
  expect(await count()).toBe(before)
})

it('expects no report from a worker who is paid by time and has punched in', async () => {
  const missing = async () => (await get('boss', '/factory/dashboard')).unrecorded_count
  // Only Date is replaced, so the timers that requests may need keep running. Noon fixes the hour
  // of the punches while the date stays today's.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${today()}T12:00`) })
  const packer = await hire(as.boss, { daily_salary: 200 })
  const turner = await hire(as.boss)
  // Both people are hired before this count, so that hiring them doesn't affect the comparison.
  const before = await missing()
  await packer.request('POST', '/attendance/punch-in')
  expect(await missing()).toBe(before - 1)
  // The turner has no daily salary, so being present doesn't replace a report. The status is
  // checked because a failed punch would also leave the count unchanged, and the next line would
  // prove nothing.
  expect((await turner.request('POST', '/attendance/punch-in')).status).toBe(200)
  expect(await missing()).toBe(before - 1)
  // Without this, the tests below would go on at a fixed noon.
  vi.useRealTimers()
})

it('counts requests until they are decided, and notifies the worker of the decision', async () => {
  // The order is advances, leaves, reports, and the expectations below depend on it.
  const waiting = async () => {
    const { pending_advance_count, pending_leave_count, pending_report_count } = await get(
      'boss',
      '/factory/dashboard',
    )
    return [pending_advance_count, pending_leave_count, pending_report_count]
  }
  const [advances, leaves, reports] = await waiting()
  const day = today()
  const submit = async (path: string, body: Fields) => (await as.worker('POST', path, body)).data.id
  const advance = await submit('/factory/borrowing-requests', { amount: 300 })
  const leave = await submit('/attendance/leave', { type: '事假', start_date: day, end_date: day })
  const reportFields = { period_type: 'day', period_start: day, period_end: day, category: 'issue' }
  const report = await submit('/factory/work-reports', {
    ...reportFields,
    impact_level: 'low',
    content: '昨天少算 20 个',
  })
  expect(await waiting()).toEqual([advances + 1, leaves + 1, reports + 1])

  // One request is rejected, one approved and one closed, as each of these outcomes must take it
  // off the count.
  const no = { status: 'rejected', reason: '月底再说' }
  await as.boss('POST', `/factory/borrowing-requests/${advance}/approve`, no)
  await as.boss('POST', `/attendance/leave/${leave}/approve`, { status: 'approved' })
  await as.boss('POST', `/factory/work-reports/${report}/close`, { reason: '已补上' })
  expect(await waiting()).toEqual([advances, leaves, reports])
  // The newest notification comes first, so the messages appear in reverse order of the decisions:
  // report, leave, advance.
  const { list } = await get('worker', '/notifications?pageSize=3')
  const messages = list.map(({ title, summary }: Fields) => `${String(title)} ${String(summary)}`)
  expect(messages).toEqual([
    expect.stringContaining('工作汇报有回音'),
    `您的申请已通过 事假（${day}）：已通过`,
    '您的申请未通过 借支 ¥300.00元：未通过',
  ])
})

it('shows an announcement only to the selected teams, and who has read it', async () => {
  const workshops = await get('boss', '/factory/announce/send-targets')
  const { group_id } = await get('worker', '/factory/groups/leader-check')
  // The notice goes to the workshop above the worker's team, so the test also covers that it
  // reaches the teams below.
  const workshop = workshops.find(({ children }: { children: Fields[] }) =>
    children.some(({ id }) => id === group_id),
  )
  const notice = { title: '周六加班', content: '八点到岗', target_all: 0, target_group_ids: [workshop.id] }
  const { id, target_name } = (await as.manager('POST', '/factory/announce', notice)).data
  expect(target_name).toBe(workshop.name)
  expect((await as.finance('POST', '/factory/announce', notice)).status).toBe(403)

  // The second reading must be accepted but not counted, which is why the statistics below still
  // show 1.
  for (const _ of [1, 2]) expect((await as.worker('POST', `/factory/announce/${id}/read`)).status).toBe(200)
  const stats = await get('boss', `/factory/announce/${id}/read-stats`)
  // The total comes from the announcement and member_count from the tree of targets; the two are
  // counted separately and must agree.
  expect(stats).toEqual({ total: workshop.member_count, read: 1, unread: workshop.member_count - 1 })

  // This team belongs to another workshop, so the worker must get neither its notice nor its
  // dashboard.
  const otherTeam = workshops.find((each: Fields) => each.id !== workshop.id).children[0].id
  const otherNotice = { ...notice, target_group_ids: [otherTeam] }
  const otherNoticeId = (await as.boss('POST', '/factory/announce', otherNotice)).data.id
  expect((await as.worker('GET', `/factory/announce/${otherNoticeId}`)).status).toBe(404)
  expect((await as.worker('GET', `/factory/groups/${otherTeam}/dashboard`)).status).toBe(403)

  const {
    announcements,
    members,
    stats: counts,
  } = await get('worker', `/factory/groups/${group_id}/dashboard`)
  // The notice for the other team is newer, but the worker's dashboard must still begin with the
  // one for his own workshop.
  expect(announcements[0]).toMatchObject({ id, is_read: true })
  expect(members.filter(({ has_reported }: Fields) => has_reported)).toHaveLength(counts.reported_count)
})

it('finds only what the user may open', async () => {
  // A set keeps the order in which values were added, so the expectations also check the order in
  // which the types are found.
  const types = async (who: keyof typeof as, word: string) => {
    const { results } = await get(who, `/factory/search?q=${encodeURIComponent(word)}`)
    return [...new Set(results.map(({ type }: Fields) => type))]
  }
  expect(await types('boss', '钢')).toEqual(['product', 'material', 'supplier'])
  expect(await types('warehouse', '钢')).toEqual(['product', 'material'])
  expect(await types('worker', '钢')).toEqual([])
  // The word is only the first nine digits of a phone number, so part of a number has to be
  // enough.
  expect(await types('manager', '139000001')).toEqual(['staff'])
  const addresses = async (who: keyof typeof as) => {
    const { results } = await get(who, '/factory/search?q=陈阿秀')
    // The addresses contain the name in percent encoding and are decoded to be readable here.
    return results.map(({ url }: Fields) => decodeURIComponent(String(url)))
  }
  // The same person is found for both roles, but each is sent to a different page.
  expect(await addresses('boss')).toEqual(['/factory/staff/employees?q=陈阿秀'])
  expect(await addresses('manager')).toEqual(['/factory/staff?q=陈阿秀'])
})

it('adds what is missing from an industry template, once', async () => {
  const names = async () => (await get('boss', '/factory/products')).list.map(({ name }: Fields) => name)
  const apply = () => as.boss('POST', '/apply-template', { template_id: 'metal' })
  expect((await apply()).data).toEqual({ template: '五金工厂' })
  const after = await names()
  expect(after).toEqual(expect.arrayContaining(['螺丝', '合页', '角码']))
  await apply()
  // The complete lists are compared, so a second 螺丝 would make this fail.
  expect(await names()).toEqual(after)
})
