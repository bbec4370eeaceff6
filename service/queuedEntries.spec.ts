/*
 * Sends entries to a test service after the data they refer to has changed, and checks that they
 * are judged by the moment at which they were made. A test usually creates rows, takes a time with
 * `queuedNow`, makes a change, and only then sends the entry with that time as its last argument.
 * The same request without the time counts as made now and shows that the change really took
 * effect. The tests share one set of accounts and the rows of earlier tests, so their order
 * matters: the worker is dismissed in one of them and sends nothing afterwards.
 */
import { beforeAll, expect, it } from 'vitest'
import { today } from './clock'
import type { Fields } from './database'
import { serveTests } from './testService'

/**
 * The hook below already sends requests, so the service has to be registered before it.
 */
const { as } = serveTests(beforeAll)
const [boss, worker] = [as('13800000002'), as('13800000003')]
/**
 * Stays 0 until the hook has run. Read it inside a test, not in an `it.each` table, which is
 * evaluated while the tests are still being declared.
 */
let workerId = 0
beforeAll(async () => {
  workerId = await idOf('13800000003')
})

/**
 * Reads the list anew on each call, so that teams and ids are current. Only the first 100 people
 * are returned, and `idOf` throws for a phone that isn't among them.
 */
const staff = async (): Promise<Fields[]> => (await boss('GET', '/factory/staff?pageSize=100')).data.list
const idOf = async (phone: string) => (await staff()).find((person) => person.phone === phone)!.id as number

/**
 * Gives each product a name of its own. The price of 2 is the basis of the amounts below: 10
 * pieces pay 20.
 */
let products = 0
const newProduct = async () =>
  (await boss('POST', '/factory/products', { name: `铰链${++products}`, unit: '个', unit_price: 2 })).data
/** Returns the time of an entry that is made now and sent later. */
async function queuedNow() {
  // The clock counts whole milliseconds. A pause on both sides keeps the time apart from the
  // request before it and the one after it, and makes the times of successive calls increase.
  const pause = () => new Promise((resolve) => setTimeout(resolve, 5))
  await pause()
  const entered = Date.now()
  await pause()
  return { entered_at: String(entered) }
}

// The first item of a row completes the test's title, and the second makes the change once the
// time of the report has been taken.
it.each<[string, (id: number) => Promise<unknown>]>([
  ['is disabled', (id) => boss('PUT', `/factory/products/${id}`, { status: 'inactive' })],
  ['is deleted', (id) => boss('DELETE', `/factory/products/${id}`)],
  [
    'is reported by the whole line',
    (id) => boss('PUT', `/factory/products/${id}`, { wage_mode: 'pipeline' }),
  ],
  ['gets a lower price', (id) => boss('PUT', `/factory/products/${id}`, { unit_price: 0.5 })],
])('pays a report that was queued before its product %s as if it had arrived in time', async (_, change) => {
  const { id } = await newProduct()
  const report = { product_id: id, quantity: 10, work_date: today() }
  const queued = await queuedNow()
  await change(id)
  // Still 10 × 2 = 20, although the product is now gone, paid in another way or cheaper.
  const late = await worker('POST', '/factory/records', report, queued)
  expect([late.message, late.data?.amount]).toEqual(['ok', 20])
  // Sent without a time, the same report meets the changed product. The lower price gives 10 × 0.5
  // = 5, and a refusal has no amount, which counts as 0. A result of 20 would mean that the change
  // had no effect and that the check above proves nothing.
  const now = await worker('POST', '/factory/records', report)
  expect(now.data?.amount ?? 0).toBeLessThan(20)
})

it('pays the members whom a team had when its queued report was made', async () => {
  const { id: product_id } = await newProduct()
  const people = await staff()
  const { group_id } = people.find(({ id }) => id === workerId)!
  const team = people.filter((person) => person.group_id === group_id).map(({ id }) => id as number)
  // Takes the first two members other than the worker, who has to send the report himself. The
  // team therefore needs at least three people.
  const [moved, dismissed] = team.filter((id) => id !== workerId)
  const other = (await boss('POST', '/factory/groups', { name: '包装二组' })).data.id
  const report = { group_id, product_id, total_quantity: 5, worker_ids: team, work_date: today() }
  // Must be taken while everyone in `team` still belongs to it. All the changes to the team
  // follow.
  const queued = await queuedNow()
  await boss('POST', `/factory/staff/${moved}/transfer`, { toGroupId: other })
  await boss('POST', '/exits', { user_id: dismissed, type: 'exit' })
  const left = team.filter((id) => id !== moved && id !== dismissed)
  // `left` includes the worker, so nobody remains in the group when it is deleted.
  for (const id of left) await boss('POST', `/factory/staff/${id}/transfer`, { toGroupId: other })
  expect((await boss('DELETE', `/factory/groups/${group_id}`)).message).toBe('ok')
  // For a report made now, the group no longer exists.
  expect((await worker('POST', '/factory/records/group-report', report)).status).toBe(404)
  // The group is found again and all of `team` are counted, including the person who was moved and
  // the one who was dismissed.
  const { message, data } = await worker('POST', '/factory/records/group-report', report, queued)
  expect([message, data?.worker_count]).toEqual(['ok', team.length])
})

it('accepts queued work on an order that was closed meanwhile, and keeps it closed', async () => {
  const { id: product_id } = await newProduct()
  const order = { product_id, target_quantity: 10, unit_price: 3, assignee_id: workerId }
  const { id } = (await boss('POST', '/factory/dispatch-orders', order)).data
  await worker('POST', `/factory/dispatch-orders/${id}/accept`)
  const queued = await queuedNow()
  await boss('POST', `/factory/dispatch-orders/${id}/short-close`, { reason: '客户减量' })
  // The headers are optional, so that the same request can be sent as made now and as queued.
  const complete = (headers?: Record<string, string>) =>
    worker('POST', `/factory/dispatch-orders/${id}/complete`, { quantity: 4 }, headers)
  expect((await complete()).status).toBe(400)
  // Only the queued 4 pieces count, which leaves 10 - 4 = 6 missing. If the refused request had
  // left a trace, 8 would be completed. The status shows that late work doesn't reopen the order.
  expect((await complete(queued)).data).toMatchObject({
    status: 'completed',
    completed_quantity: 4,
    shortfall_quantity: 6,
  })
})

it('accepts queued work on an order that was accepted and completed offline', async () => {
  const { id: product_id } = await newProduct()
  const order = { product_id, target_quantity: 10, unit_price: 3, assignee_id: workerId }
  const path = `/factory/dispatch-orders/${(await boss('POST', '/factory/dispatch-orders', order)).data.id}`
  // The items are awaited from left to right, so `accepted` is earlier than `done`. Both lie
  // before the moment at which the acceptance arrives, so the work was finished before the service
  // knew that anyone had accepted the order.
  const [accepted, done] = [await queuedNow(), await queuedNow()]
  await worker('POST', `${path}/accept`, {}, accepted)
  expect((await worker('POST', `${path}/complete`, { quantity: 10 }, done)).message).toBe('ok')
})

it('creates another order for a worker who accepted one offline if a colleague has taken it', async () => {
  const { id: product_id } = await newProduct()
  // Has no `assignee_id`, unlike the orders above, so a colleague can accept it first.
  const order = { product_id, target_quantity: 10, unit_price: 3 }
  const path = `/factory/dispatch-orders/${(await boss('POST', '/factory/dispatch-orders', order)).data.id}`
  const [accepted, done] = [await queuedNow(), await queuedNow()]
  const colleague = (await staff()).find(
    ({ id, factory_role }) => factory_role === 'worker' && id !== workerId,
  )!
  const other = as(String(colleague.phone))
  expect((await other('POST', `${path}/accept`)).message).toBe('ok')
  await other('POST', `${path}/complete`, { quantity: 10 })
  // With a connection, the request is refused at once.
  expect((await worker('POST', `${path}/accept`)).status).toBe(403)
  // Sent to the path of the colleague's order, but the response is an order that belongs to the
  // worker and has no completed pieces yet.
  const own = (await worker('POST', `${path}/accept`, {}, accepted)).data
  expect(own).toMatchObject({ status: 'accepted', assignee_id: workerId, completed_quantity: 0 })
  // The path is still that of the first order, because a device that was offline can't know the id
  // of the new one. The response must carry the id of the worker's own order.
  const completed = await worker('POST', `${path}/complete`, { quantity: 4 }, done)
  expect(completed.data).toMatchObject({ id: own.id, status: 'in_progress', completed_quantity: 4 })
  expect((await boss('GET', '/notifications')).data.list[0].title).toBe('离线接的工单已另开一张')
  const [record] = (await boss('GET', `/factory/records?user_id=${workerId}&product_id=${product_id}`)).data
    .list
  // The new order keeps the price of the first: 4 × 3 = 12. The product's own price would give 8.
  expect(record).toMatchObject({ quantity: 4, amount: 12 })
})

it('compares queued work on an order with the current target quantity', async () => {
  const { id: product_id } = await newProduct()
  const order = { product_id, target_quantity: 10, assignee_id: workerId }
  const path = `/factory/dispatch-orders/${(await boss('POST', '/factory/dispatch-orders', order)).data.id}`
  await worker('POST', `${path}/accept`)
  // Both times precede the change of the plan, when the target was still 10.
  const [first, second] = [await queuedNow(), await queuedNow()]
  const plan = (target_quantity: number) => boss('PUT', `${path}/plan`, { target_quantity, reason: '改单' })
  await plan(20)
  const late = async (headers: Record<string, string>, quantity: number) =>
    (await worker('POST', `${path}/complete`, { quantity }, headers)).data
  expect(await late(first, 6)).toMatchObject({ status: 'in_progress', completed_quantity: 6 })
  // 6 + 4 = 10 would have completed the order under the old target. With the current target of 20
  // it stays open.
  expect(await late(second, 4)).toMatchObject({ status: 'in_progress', completed_quantity: 10 })
})

it("accepts a dismissed worker's queued work, but no entries made after the dismissal", async () => {
  const { id: product_id } = await newProduct()
  const report = { product_id, quantity: 10, work_date: today() }
  const queued = await queuedNow()
  // From here on the worker can't make entries, so the tests below use other accounts.
  await boss('POST', '/exits', { user_id: workerId, type: 'fire' })
  expect((await worker('POST', '/factory/records', report)).status).toBe(403)
  const { message, data } = await worker('POST', '/factory/records', report, queued)
  expect([message, data?.amount]).toEqual(['ok', 20])
  const punch = async (headers?: typeof queued) =>
    (await worker('POST', '/attendance/punch-out', {}, headers)).status
  // The punches are sent one after the other: the one made now is refused, and the one made before
  // the dismissal is accepted.
  expect([await punch(), await punch(queued)]).toEqual([403, 200])
  expect((await boss('GET', '/notifications')).data.list[0].title).toBe('离职员工的报工已补到')
  // One day has 86,400,000 milliseconds. The time is before the dismissal, yet the report is for
  // today and names a product that was created in this test, so an early time alone doesn't get it
  // accepted.
  const yesterday = { entered_at: String(Date.now() - 86_400_000) }
  expect((await worker('POST', '/factory/records', report, yesterday)).status).toBe(400)
  // Only the queued report was stored. The two refused ones left no record.
  expect(
    (await boss('GET', `/factory/records?user_id=${workerId}&product_id=${product_id}`)).data.total,
  ).toBe(1)
})

it('accepts a queued work entry whose product was deleted meanwhile', async () => {
  const own = as('13800000001')
  const { id } = (await own('POST', '/independent/products', { name: '插头', price: 0.5, unit: '个' })).data
  const entry = { settlement_mode: 'piece', product_id: id, quantity: 10, work_date: today() }
  const queued = await queuedNow()
  await own('DELETE', `/independent/products/${id}`)
  expect((await own('POST', '/independent/records', entry)).status).toBe(400)
  // The price is in yuan and the result in fen: 10 × 0.5 = 5 yuan, which is 500.
  expect((await own('POST', '/independent/records', entry, queued)).data).toMatchObject({ amount_cents: 500 })
})

it('pays a queued day at the rate that its work place had when the entry was made', async () => {
  const own = as('13800000001')
  const place = { name: '河东工地', kind: 'project', default_daily_rate_cents: 30_000 }
  const { id: place_id } = (await own('POST', '/independent/places', place)).data
  // Contains no amount, so the service has to take it from the rate of the place.
  const entry = { settlement_mode: 'daily', input_mode: 'rate', place_id, work_date: today() }
  const queued = await queuedNow()
  await own('PUT', `/independent/places/${place_id}`, { default_daily_rate_cents: 20_000 })
  expect((await own('POST', '/independent/records', entry, queued)).data.amount_cents).toBe(30_000)
  expect((await own('POST', '/independent/records', entry)).data.amount_cents).toBe(20_000)
})

it('keeps the latest change of a day, in whatever order marks and leave arrive', async () => {
  const own = as('13800000001')
  // Returns the statuses of today's logs, an empty list if the day has none. The first seven
  // characters of a date are its year and month.
  const marks = async () => {
    const { logs } = (await own('GET', `/independent/attendance/logs?month=${today().slice(0, 7)}`)).data
    return logs.filter((log: Fields) => log.work_date === today()).map((log: Fields) => log.status)
  }
  const [work_date, start_date] = [today(), today()]
  const marked = await queuedNow()
  await own('POST', '/independent/mark-leave', { type: '病假', start_date })
  // The mark was made before the leave but arrives after it. It is answered with success, though
  // the day keeps the leave.
  expect(
    (await own('POST', '/independent/attendance/logs', { work_date, status: 'work' }, marked)).status,
  ).toBe(200)
  expect(await marks()).toEqual(['leave'])
  const leave = await queuedNow()
  await own('DELETE', `/independent/attendance/logs/${today()}`)
  // The leave was made before the day was cleared. The deletion must count as the later change,
  // even though it leaves no log behind.
  await own('POST', '/independent/mark-leave', { type: '病假', start_date }, leave)
  expect(await marks()).toEqual([])
})

it('accepts a queued payment for entries that a later payment has partly settled', async () => {
  const own = as('13800000001')
  const place_id = (await own('POST', '/independent/places', { name: '河西厂房', kind: 'project' })).data.id
  const month = today().slice(0, 7)
  // The entries are created one after the other at a new place, so the list below contains just
  // these two, in this order.
  for (const amount_cents of [20_000, 40_000])
    await own('POST', '/independent/records', {
      settlement_mode: 'daily',
      input_mode: 'direct',
      amount_cents,
      place_id,
      work_date: today(),
    })
  const { records } = (await own('GET', `/independent/payments/unpaid?month=${month}&place_id=${place_id}`))
    .data
  const owed = records.map((record: Fields) => [record.id, record.unpaid_cents])
  // `pay` relies on this order, because it addresses the entries by their position in `owed`.
  expect(owed.map(([, fen]: number[]) => fen)).toEqual([20_000, 40_000])
  // Fills the first entry up to 20,000 and puts the rest on the second: 15,000 goes to the first
  // alone, and 45,000 is divided into 20,000 and 25,000.
  const pay = (amount_cents: number, headers?: Record<string, string>) =>
    own(
      'POST',
      '/independent/payments',
      {
        month,
        place_id,
        amount_cents,
        payment_date: today(),
        allocations: [
          { record_id: owed[0][0], amount_cents: Math.min(amount_cents, 20_000) },
          ...(amount_cents > 20_000 ? [{ record_id: owed[1][0], amount_cents: amount_cents - 20_000 }] : []),
        ],
      },
      headers,
    )
  const queued = await queuedNow()
  expect((await pay(15_000)).message).toBe('ok')
  // After the payment of 15,000, the first entry lacks only 5,000, but this one allocates 20,000
  // to it. The whole sum would fit, since 60,000 - 15,000 = 45,000 is still owed. Only the
  // division is outdated, which is why the queued payment below can be accepted.
  expect((await pay(45_000)).status).toBe(400)
  expect((await pay(45_000, queued)).message).toBe('ok')
})

it("a queued edit doesn't undo later changes, in whatever order they arrive", async () => {
  const { id } = await newProduct()
  const set = async (change: Fields, queued = {}) =>
    (await boss('PUT', `/factory/products/${id}`, change, queued)).message
  const [first, second] = [await queuedNow(), await queuedNow()]
  // The values that the product had when the first edit was made.
  const seen = { unit_price: 2, category: '' }
  expect(await set({ unit_price: 4 }, second)).toBe('ok')
  // Arrives after the later edit, so the price is already 4, neither the 2 that was seen nor the 3
  // that is wanted. This must not end in a conflict, because the new category can still be stored.
  expect(await set({ unit_price: 3, category: '五金', expected_snapshot: seen }, first)).toBe('ok')
  const third = await queuedNow()
  // Has no time, so it counts as made now, after `third`.
  await set({ category: '铰链' })
  // Changes only the price. The category that was set after `third` has to survive.
  expect(await set({ unit_price: 5 }, third)).toBe('ok')
  expect((await boss('GET', `/factory/products/${id}`)).data).toMatchObject({
    unit_price: 5,
    category: '铰链',
  })
})

it.each<[string, string, Fields, Fields]>([
  ['a device', '/factory/equipment', { name: '冲床' }, { name: '冲床（大）' }],
  [
    'an allowance',
    '/factory/allowances',
    { name: '高温', start_time: '08:00', end_time: '18:00', amount: 3 },
    { amount: 4 },
  ],
  ['a cash entry', '/bookkeeping/transactions', { type: 'expense', amount: 77 }, { amount: 70 }],
])('refuses a queued deletion of %s that was corrected later', async (...line) => {
  const [, path, entry, correction] = line
  const [account] = (await boss('GET', '/bookkeeping/accounts')).data as Fields[]
  const categories = (await boss('GET', '/bookkeeping/categories')).data as Fields[]
  const category = categories.find(({ type }) => type === 'expense')
  // Sent with all three kinds of row, so that the test needs no special case for the cash entry.
  const cash = { account_id: account!.id, category_id: category!.id }
  // The id belongs in the path. The rest is sent back with the correction, as a form would do that
  // saves the whole row.
  const { id, ...stored } = (await boss('POST', path, { ...cash, ...entry })).data
  // A deletion has no body, so `undefined` keeps the place before the headers.
  const remove = async (queued: { entered_at: string }) =>
    (await boss('DELETE', `${path}/${id}`, undefined, queued)).status
  const before = await queuedNow()
  expect((await boss('PUT', `${path}/${id}`, { ...stored, ...correction })).message).toBe('ok')
  expect(await remove(before)).toBe(409)
  // Deleting with a time after the correction works, which also shows that the refused deletion
  // left the row in place.
  expect(await remove(await queuedNow())).toBe(200)
})

it("keeps the latest change of a person's wage and team, whichever endpoint receives it", async () => {
  const { id, factory_id } = (await boss('POST', '/factory/staff', { name: '新来的' })).data
  const at = { roster: `/factory/staff/${id}`, prices: `/factory/${factory_id}/fixed-salary-employees/${id}` }
  const team = (await boss('POST', '/factory/groups', { name: '装配三组' })).data.id as number
  const queued = await queuedNow()
  await boss('PUT', at.roster, { monthly_salary: 9300, salary_type: 'monthly' })
  await boss('POST', `/factory/groups/${team}/assign`, { userId: id })
  // Both changes are older than those above and use the other endpoint for the same value, so the
  // times can't be kept for each endpoint separately.
  const late = [
    await boss('PUT', at.prices, { monthly_salary: 8200, salary_type: 'monthly' }, queued),
    await boss('POST', `${at.roster}/transfer`, { toGroupId: null }, queued),
  ]
  // Outdated changes are answered with success, and only the person's values below show that they
  // had no effect.
  expect(late.map(({ message }) => message)).toEqual(['ok', 'ok'])
  const person = (await staff()).find((each) => each.id === id)
  expect(person).toMatchObject({ monthly_salary: 9300, group_id: team })
})
