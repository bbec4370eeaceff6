/*
 * Runs the pay process through the API with several roles: reporting work, comparing the screens
 * that show wages, approving and paying statements, leaving and returning, payslips, work orders,
 * and the limits of a manager. The service is set up once for the whole run, so records and
 * statements of earlier tests remain and the order of the tests matters. For that reason most
 * amounts are compared with a value read just before. Dates are derived from today, which calls
 * for care around the start of a month or year.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { addDays, today } from '../../../clock'
import type { Fields } from '../../../database'
import { demoPassword } from '../../../settings'
import { type TestRequest, acceptInvitation, serveTests } from '../../../testService'

// During the day, because work at night also pays an allowance.
const { as: signedIn, hire, service } = serveTests(beforeAll, `${today()} 10:00`)
const as = {
  boss: signedIn('13800000002'),
  worker: signedIn('13800000003'),
  manager: signedIn('13800000004'),
  inspector: signedIn('13800000006'),
  other: signedIn('13900000110'),
}
let me: number
let product: { id: number; unit_price: number }
const thisMonth = today().slice(0, 7)
/**
 * The day before the first of this month lies in the previous one, also across a year: 2027-01-01
 * leads to 2026-12-31 and so to 2026-12.
 */
const lastMonth = addDays(`${thisMonth}-01`, -1).slice(0, 7)

// Uses `get`, which is defined below. That works because the hook runs only after the whole module
// has been evaluated.
beforeAll(async () => {
  me = (await get('worker', '/factory/records')).list[0].user_id
  product = (await get('worker', '/worker/products')).list.find(({ unit }: Fields) => unit === '个')
})

/**
 * Returns only the data and drops the status, so tests of a refusal call `as` directly.
 */
const get = async (who: keyof typeof as, path: string) => (await as[who]('GET', path)).data
/**
 * Rounds the sum to hundredths, because adding decimals leaves a remainder: 0.1 + 0.2 gives
 * 0.30000000000000004, and here 0.3.
 */
const total = (list: Fields[], field = 'amount') =>
  Math.round(list.reduce((sum, row) => sum + Number(row[field]), 0) * 100) / 100

describe('the wages of a month', () => {
  const estimate = () => get('worker', `/factory/salaries/preview?user_id=${me}&month=${thisMonth}`)
  const ownMonth = () => get('worker', `/salary/my-salary?month=${thisMonth}`)

  it('are the same on every screen after each report', async () => {
    // The second round repeats the comparison after one more report, so a screen that kept an
    // earlier result would differ.
    for (const quantity of [20, 35]) {
      await as.worker('POST', '/factory/records', { product_id: product.id, quantity })
      // The large page is needed because the sum of this list has to cover the whole month.
      const { list } = await get('worker', `/factory/records?month=${thisMonth}&pageSize=2000`)
      const income = await get(
        'worker',
        `/salary/other-income?year=${today().slice(0, 4)}&month=${Number(today().slice(5, 7))}`,
      )
      const pay = await estimate()
      const own = await ownMonth()
      const daily = await get('boss', `/salary/report/daily?user_id=${me}&month=${thisMonth}`)
      const report = await get('manager', `/salary/report?month=${thisMonth}`)
      const row = report.list.find(({ user_id }: Fields) => user_id === me)
      expect(pay.piece_income).toBe(total(list))
      expect([own.piece_amount, row.piece_amount]).toEqual([pay.piece_income, pay.piece_income])
      expect([total(daily.daily, 'salary'), daily.total_amount]).toEqual([own.actual, own.actual])
      expect(pay.other_income).toBe(total(income.list))
      expect(pay.total_amount).toBeCloseTo(pay.piece_income + pay.other_income, 2)
      expect(own.actual).toBe(pay.total_amount)
      // The two screens use `actual` differently. The manager's `actual` is compared with the
      // worker's `net_amount`, not with the worker's `actual`.
      expect(own.net_amount).toBe(row.actual)
      expect(report.summary.total_actual).toBe(total(report.list, 'actual'))
    }
  })

  it('include the whole day for a worker on a daily wage once he has reported', async () => {
    const staff: Fields[] = (await get('boss', '/factory/staff?pageSize=100')).list
    const packer = staff.find(({ salary_type }) => salary_type === 'daily')!
    const request = signedIn(String(packer.phone))
    // Two reports on one day must still come to one daily wage, whatever the quantities are.
    for (const quantity of [1, 2]) {
      await request('POST', '/factory/records', { product_id: product.id, quantity })
      expect((await request('GET', '/factory/records/today')).data.total_amount).toBe(packer.daily_salary)
    }
    const { list } = (await request('GET', `/salary-rate/bindings?user_id=${String(packer.id)}`)).data
    expect(list[0].daily_wage).toBe(packer.daily_salary)
  })

  it('include an allowance once per night, however many reports there are', async () => {
    const before = (await ownMonth()).bonus
    // The reports above may fall into last night's shift too.
    const night = `${addDays(today(), -2)}T23:30`
    // Both reports belong to the same night. On the first two days of a month that night lies in
    // the previous month, so today becomes the work date and the allowance still counts for
    // `thisMonth`: on 2027-03-01 the night is 2027-02-27.
    for (const work_time of [night, night])
      await as.worker('POST', '/factory/records', {
        product_id: product.id,
        quantity: 1,
        work_time,
        work_date: thisMonth === night.slice(0, 7) ? night.slice(0, 10) : today(),
      })
    // Two reports raise the bonus by 20, not by 40.
    expect((await ownMonth()).bonus).toBeCloseTo(before + 20, 2)
  })
})

describe('a statement', () => {
  const rows = async () => (await get('boss', `/factory/salaries?month=${lastMonth}`)).list
  const summary = async () => (await get('boss', `/salary/report?month=${lastMonth}`)).statement_summary

  it('is recalculated until it is approved', async () => {
    // Takes the list as an argument, because the statements are read again after each step and an
    // older list wouldn't show the change.
    const ownStatement = (list: Fields[]) => list.find(({ user_id }) => user_id === me)!
    const before = ownStatement(await rows())
    // Every month has a 28th, so this date is valid whichever month came before.
    const day = `${lastMonth}-28`
    const report = () =>
      as.worker('POST', '/factory/records', { product_id: product.id, quantity: 100, work_date: day })
    const { amount } = (await report()).data
    const after = ownStatement(await rows())
    expect(after.total_amount).toBeCloseTo(Number(before.total_amount) + amount, 2)
    expect(after.rate_snapshot).toMatchObject({ tier_name: '熟练工', salary_type: 'piece' })

    // Approves all statements of the month. The payment below is for the month as a whole and is
    // refused as long as they aren't approved.
    const ids = (await rows()).map(({ id }: Fields) => id)
    expect((await as.boss('PUT', '/salary/report/pay', { month: lastMonth })).message).toContain('未批准')
    expect((await as.inspector('POST', '/salary/report/approve', { ids })).status).toBe(403)
    const approved = (await as.manager('POST', '/salary/report/approve', { ids })).data
    expect(approved).toMatchObject({ approved: true, count: ids.length })
    // Approving again isn't an error: the answer says that it was done already.
    expect((await as.manager('POST', '/salary/report/approve', { ids })).data).toMatchObject({
      already: true,
    })
    // The same report as before, but now the month is approved, so the total must stay as it was.
    await report()
    expect(ownStatement(await rows()).total_amount).toBe(after.total_amount)
    expect(await summary()).toMatchObject({ approved: ids.length, can_approve: false, can_mark_paid: true })

    const paid = (await as.boss('PUT', '/salary/report/pay', { month: lastMonth })).data
    expect(paid).toMatchObject({ paid: true, paid_amount: total(await rows(), 'net_amount') })
    const year = await get('worker', `/worker/annual?year=${lastMonth.slice(0, 4)}`)
    // Of the same year, the present month is owed.
    const isOfYear = thisMonth.slice(0, 4) === lastMonth.slice(0, 4)
    const { net_amount } = await get('worker', `/salary/my-salary?month=${thisMonth}`)
    // Last month has just been paid and leaves nothing owed. In January it belongs to the previous
    // year, whose report doesn't contain the present month, so 0 is expected.
    expect(year.income.unpaid).toBeCloseTo(isOfYear ? net_amount : 0, 2)
    expect(year.income.by_month.map(({ month }: Fields) => month)).toContain(lastMonth)
    expect(total(year.income.by_month)).toBe(year.income.earned)
  })

  // Relies on the test before, which paid last month: the worker's list has to show that month as
  // paid, below the new unpaid one.
  it('is created once for everyone with wages', async () => {
    const generate = async () =>
      (await as.boss('POST', '/factory/salaries/generate', { month: thisMonth })).data.count
    const count = await generate()
    expect(count).toBeGreaterThan(20)
    // Generating again gives the same count, so the button can be pressed twice without doubling
    // statements.
    expect(await generate()).toBe(count)
    const { list } = await get('worker', '/salary/my-salary')
    expect(list.map(({ month, paid }: Fields) => [month, paid]).slice(0, 2)).toEqual([
      [thisMonth, false],
      [lastMonth, true],
    ])
  })
})

it('pays a former worker, and restores his terms when he is rehired', async () => {
  const { id, request: packer } = await hire(as.boss, { name: '小顾', daily_salary: 205.5 })
  // Two reports on the same day earn the daily wage of 205.5 once.
  for (const _ of [1, 2]) await packer('POST', '/factory/records', { product_id: product.id, quantity: 3 })
  await as.boss('POST', '/exits', { user_id: id })
  const row = async () =>
    (await get('boss', `/salary/report?month=${thisMonth}`)).list.find((each: Fields) => each.user_id === id)
  // The report calls the type `fixed`, whereas the staff list below calls the same terms `daily`.
  expect(await row()).toMatchObject({ name: '小顾', salary_type: 'fixed', piece_amount: 205.5 })
  // He has a password of his own, so he has to accept an invitation before he is a member again.
  expect((await as.boss('PUT', `/exits/${id}/reemploy`)).data).toEqual({ id, invited: true })
  // Until he accepts, he is refused the factory's records but can read his wages under
  // `/salary/past`.
  expect((await packer('GET', '/factory/records')).status).toBe(403)
  const { list: past } = (await packer('GET', '/salary/past')).data
  expect(past).toMatchObject([{ month: thisMonth, actual: 205.5, paid: false }])
  // The address names a month and a factory but no person. It answers 401 without a login, and 404
  // for another user, who has no such wages of his own.
  const others = `/salary/past/payslip-pdf?month=${thisMonth}&factory_id=${past[0].factory_id}`
  expect((await service().request('GET', others)).status).toBe(401)
  expect((await as.other('GET', others)).status).toBe(404)
  await acceptInvitation(packer)
  const { list } = (await as.boss('GET', '/factory/staff?pageSize=100')).data
  expect(list.find((each: Fields) => each.id === id)).toMatchObject({
    salary_type: 'daily',
    daily_salary: 205.5,
  })
  // Being a member again must neither lose nor double the wages from before he left.
  expect(await row()).toMatchObject({ piece_amount: 205.5 })
})

it('gives a payslip to its worker and to people who may see wages', async () => {
  const path = `/salary/payslip/by-user-pdf?user_id=${me}&month=${lastMonth}`
  expect((await as.other('GET', path)).status).toBe(403)
  expect((await as.inspector('GET', path)).status).toBe(403)
  // Logs in separately to get a token, because the request below is sent directly to read the
  // headers and the body of the file.
  const login = { id: '13800000003', password: demoPassword() }
  const { token } = (await service().request('POST', '/independent/login-by-id', login)).data
  const headers = { authorization: `Bearer ${token}` }
  const file = await service().fetch(new Request(`http://localhost/api${path}`, { headers }))
  expect([file.status, file.headers.get('content-type')]).toEqual([200, 'application/pdf'])
  // A PDF file begins with these five characters, so an error message sent with the right content
  // type would fail here.
  expect((await file.text()).slice(0, 5)).toBe('%PDF-')
})

describe('a work order', () => {
  // The fields come last and can replace the target of 100.
  const order = async (fields: Fields) =>
    (
      await as.boss('POST', '/factory/dispatch-orders', {
        product_id: product.id,
        target_quantity: 100,
        ...fields,
      })
    ).data.id
  const act = (who: TestRequest, id: number, what: string, body: Fields = {}) =>
    who('POST', `/factory/dispatch-orders/${id}/${what}`, body)
  const ownOrders = async (who: keyof typeof as, status: string) =>
    (await get(who, `/factory/dispatch-orders/my?status=${status}&pageSize=100`)).list.map(
      ({ id }: Fields) => id,
    )

  it('is accepted by one worker and pays him for his output', async () => {
    const id = await order({ unit_price: 3 })
    // A rejection hides the order only from the person who rejected it. The worker can still
    // accept it.
    await act(as.other, id, 'reject')
    expect(
      [await ownOrders('other', 'pending'), await ownOrders('worker', 'pending')].map((ids) =>
        ids.includes(id),
      ),
    ).toEqual([false, true])
    // Accepting twice gives the same result for the same worker, while someone else is refused
    // from then on.
    for (const _ of [1, 2]) expect((await act(as.worker, id, 'accept')).data.status).toBe('accepted')
    expect((await act(as.other, id, 'accept')).status).toBe(403)

    const before = await get('worker', '/factory/records/today')
    expect((await act(as.worker, id, 'complete', { quantity: 60 })).data).toMatchObject({
      completed_quantity: 60,
      status: 'in_progress',
    })
    // After 60 of 100, only 40 are left. 41 is refused, and the message names the number that is
    // possible.
    expect((await act(as.worker, id, 'complete', { quantity: 41 })).message).toContain('40')
    // An order that has begun can be finished although its product has been made inactive in the
    // meantime.
    await as.boss('PUT', `/factory/products/${product.id}`, { status: 'inactive' })
    expect((await act(as.worker, id, 'complete', { quantity: 40 })).data.status).toBe('completed')
    await as.boss('PUT', `/factory/products/${product.id}`, { status: 'active' })
    const after = await get('worker', '/factory/records/today')
    // 100 pieces at the order's own price of 3 yuan.
    expect(after.total_amount).toBeCloseTo(before.total_amount + 300, 2)

    const [last] = (await get('worker', '/factory/records?pageSize=1')).list
    // Deleting the last 40 pieces leaves 60 of 100, so the completed order is open again.
    await as.worker('DELETE', `/factory/records/${last.id}`, { reason: '数错了' })
    expect(await ownOrders('worker', 'in_progress')).toContain(id)
  })

  it('counts its records after they are corrected, split or deleted', async () => {
    const id = await order({ unit_price: 3, target_quantity: 80 })
    await act(as.worker, id, 'accept')
    // Returns the id of the newest record, which is the one just reported, since the list has the
    // latest first.
    const reportOutput = async (quantity: number) => {
      await act(as.worker, id, 'complete', { quantity })
      return (await get('worker', '/factory/records?pageSize=1')).list[0].id as number
    }
    // The two calls run one after the other, as each is awaited in turn. Together they reach the
    // target of 80.
    const [first, second] = [await reportOutput(50), await reportOutput(30)]
    const counted = async () => {
      const { list } = await get('boss', '/factory/dispatch-orders?pageSize=100')
      const { status, completed_quantity } = list.find((row: Fields) => row.id === id)
      return [status, completed_quantity]
    }
    // Splitting 50 into 40 good and 10 defective pieces changes nothing in the count, as both
    // parts still belong to the order.
    const split = await as.boss('POST', `/factory/records/${first}/quality-split`, { defective_qty: 10 })
    expect(await counted()).toEqual(['completed', 80])
    // From here the count follows the records: 40 + 30 = 70, then 40 + 25 = 65, then 40 + 40 = 80,
    // which completes the order again.
    await as.boss('DELETE', `/factory/records/${split.data.defective.id}`, { reason: '重做' })
    expect(await counted()).toEqual(['in_progress', 70])
    await as.boss('PUT', `/factory/records/${second}`, { quantity: 25 })
    expect(await counted()).toEqual(['in_progress', 65])
    await as.boss('PUT', `/factory/records/${second}`, { quantity: 40 })
    expect(await counted()).toEqual(['completed', 80])
  })

  it('can be changed or closed early, with a reason, only while it is in progress', async () => {
    const id = await order({})
    const plan = (target_quantity: number, reason = '客户改单') =>
      as.boss('PUT', `/factory/dispatch-orders/${id}/plan`, { target_quantity, reason })
    const close = (reason: string) => act(as.boss, id, 'short-close', { reason })
    // Nobody has accepted the order yet, so there is nothing in progress to close.
    expect((await close('不再生产')).status).toBe(409)
    await act(as.worker, id, 'accept')
    await act(as.worker, id, 'complete', { quantity: 30 })
    // A reason of spaces counts as none. The next plan fails for another cause: 20 is less than
    // the 30 pieces already made.
    expect((await plan(50, ' ')).status).toBe(400)
    expect((await plan(20)).status).toBe(400)
    expect((await plan(50)).data.target_quantity).toBe(50)
    expect((await close(' ')).status).toBe(400)
    expect((await act(as.worker, id, 'short-close', { reason: '不想做' })).status).toBe(403)
    // The shortfall is measured against the changed target: 50 - 30 = 20. Closing again keeps the
    // first reason.
    const closed = { status: 'completed', shortfall_quantity: 20, close_reason: '不再生产' }
    expect((await close('不再生产')).data).toMatchObject(closed)
    expect((await close('又一次')).data).toMatchObject(closed)
    expect((await plan(60)).status).toBe(400)

    const [last] = (await get('worker', '/factory/records?pageSize=1')).list
    // Unlike an order that reached its target, one closed early isn't opened again by a deletion.
    // Only its numbers change: 0 made and 50 short.
    await as.worker('DELETE', `/factory/records/${last.id}`, { reason: '数错了' })
    const { list } = await get('boss', '/factory/dispatch-orders?status=completed&pageSize=100')
    const stillClosed = { status: 'completed', completed_quantity: 0, shortfall_quantity: 50 }
    expect(list.find((row: Fields) => row.id === id)).toMatchObject(stillClosed)

    const other = await order({})
    await act(as.worker, other, 'accept')
    await act(as.worker, other, 'complete', { quantity: 30 })
    // Lowering the target to the 30 pieces already made completes the order at once, without a
    // further report.
    const lowered = { target_quantity: 30, reason: '客户改单' }
    const ended = await as.boss('PUT', `/factory/dispatch-orders/${other}/plan`, lowered)
    expect(ended.data).toMatchObject({ status: 'completed', completed_at: expect.any(String) })
  })

  it('is found by the code on its label, like a product', async () => {
    const read = (code: string) => as.worker('POST', '/factory/scan-code/resolve', { code })
    const id = await order({ unit_price: 3 })
    expect((await read(`TLX:P:${product.id}`)).data).toMatchObject({
      code_type: 'product',
      product: { id: product.id },
    })
    // Spaces around the code are ignored.
    expect((await read(` TLX:W:${id} `)).data.order).toEqual({ id, status: 'pending' })
    for (const code of ['', 'TLX:P:1', 'https://example.com'])
      expect((await read(code)).status).toBeGreaterThan(399)
  })
})

it('lets a manager of one team read and approve only the wages of that team', async () => {
  const { list: staff } = await get('boss', '/factory/staff?pageSize=100')
  const manager = staff.find(({ factory_role }: Fields) => factory_role === 'manager')
  const statements: Fields[] = (await get('boss', `/factory/salaries?month=${lastMonth}&pageSize=500`)).list
  const teamOf = (userId: unknown) => staff.find(({ id }: Fields) => id === userId)?.group_id as number
  // Picks a statement of someone who has a team, and below one from a different team. People
  // without a team suit neither purpose.
  const mine = statements.find(({ user_id }) => teamOf(user_id))!
  const team = teamOf(mine.user_id)
  const other = statements.find(({ user_id }) => teamOf(user_id) && teamOf(user_id) !== team)!
  await as.boss('PUT', `/factory/roles/users/${manager.id}/scopes`, { group_ids: [team] })

  const teams = async (path: string) => {
    const { list, rows } = await get('manager', path)
    // The paths answer in different shapes: the list is called `list` or `rows`, and the person is
    // in the row itself or in its `payload`.
    const people = ((list ?? rows) as Fields[]).map((row) =>
      Number(row.user_id ?? (row.payload as Fields)?.user_id),
    )
    // Leaves out the manager, whose own rows may appear whatever his team is.
    return [...new Set(people.filter((id) => id !== manager.id).map(teamOf))]
  }
  for (const path of [
    `/factory/salaries?month=${lastMonth}&pageSize=500`,
    `/salary/report?month=${lastMonth}`,
    '/factory/records?pageSize=500',
    '/salary-rate/bindings',
    '/sync/snapshot?layer=L4&table=factory_salaries',
    '/sync/snapshot?layer=L3&table=factory_records',
  ])
    expect([path, await teams(path)]).toEqual([path, [team]])
  const { list: lent } = await get('manager', '/secondments')
  expect(lent.length).toBeGreaterThan(0)
  // A secondment concerns two teams, so it is visible when either of them is his.
  for (const row of lent as Fields[]) expect([row.from_group_id, row.to_group_id]).toContain(team)

  // The last request mixes a permitted statement with one from another team, and is refused as a
  // whole.
  const refused = [
    await as.manager('GET', `/factory/salaries/preview?user_id=${other.user_id}`),
    await as.manager('GET', `/salary/report/daily?user_id=${other.user_id}&month=${lastMonth}`),
    await as.manager('GET', `/salary/payslip/by-user-pdf?user_id=${other.user_id}&month=${lastMonth}`),
    await as.manager('POST', '/salary/report/approve', { ids: [mine.id, other.id] }),
  ]
  expect(refused.map(({ status }) => status)).toEqual([403, 403, 403, 403])
  // The next test uses the same manager for people of any team, so the limit to one team has to be
  // lifted.
  await as.boss('PUT', `/factory/roles/users/${manager.id}/scopes`, { group_ids: [] })
})

it('notifies the boss when a manager approves his own wages, and refuses to lock them for him', async () => {
  const { list: staff } = await get('boss', '/factory/staff?pageSize=100')
  const { id: user_id, name } = staff.find(({ factory_role }: Fields) => factory_role === 'manager')
  await as.boss('PUT', `/factory/wages/${user_id}`, { monthly_salary: 9000 })
  // With both permissions granted, a refusal below can't come from a missing permission, only from
  // the wages being his own.
  await as.boss('POST', `/factory/permissions/${user_id}`, {
    permissions: ['payroll.lock', 'payroll.unlock'],
  })
  await as.boss('POST', '/factory/salaries/generate', { month: thisMonth })
  const statements: Fields[] = (await get('boss', `/factory/salaries?month=${thisMonth}&pageSize=500`)).list
  const own = statements.find((row) => row.user_id === user_id)!
  // Has to be a statement that is still only calculated, because it is locked and then approved
  // below.
  const other = statements.find((row) => row.user_id !== user_id && row.status === 'calculated')!
  // Counts only notices that begin with his name and this month, so that others in the list don't
  // matter.
  const countNotifications = async () =>
    ((await get('boss', '/notifications')).list as Fields[]).filter(({ summary }) =>
      String(summary).startsWith(`${name}批准了自己${thisMonth}的工资`),
    ).length

  const lock = async ({ id }: Fields) => (await as.manager('PUT', `/factory/salaries/${id}/lock`)).status
  const seal = async (person: unknown) =>
    (await as.manager('POST', '/factory/person-seal', { user_id: person, month: '2020-01' })).status
  // The requests run in this order. Locking and sealing fail for himself and succeed for the other
  // person.
  expect([await lock(own), await seal(user_id), await lock(other), await seal(other.user_id)]).toEqual([
    403, 403, 200, 200,
  ])
  await as.manager('POST', '/salary/report/approve', { ids: [other.id] })
  // Approving someone else's wages sends no such notice. Approving his own is allowed, but the
  // boss hears of it once.
  expect(await countNotifications()).toBe(0)
  await as.manager('POST', '/salary/report/approve', { ids: [own.id] })
  expect(await countNotifications()).toBe(1)
})
