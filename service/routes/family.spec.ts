/*
 * Checks the family routes by sending requests to one test service as four people. Each test
 * starts with a new family group, made by the man and joined by his wife and her brother, while
 * accounts, ledgers and older groups stay from test to test. The tests compare what one member
 * sees of another with that member's own pages, switch by switch, and try who may do what in a
 * group. The last test works on copies of the database, so its second factory doesn't reach the
 * shared service.
 */
import { afterAll, beforeEach, expect, it } from 'vitest'
import { lastMonths, monthOf, today } from '../clock'
import { anyKind, openDatabase } from '../database'
import { type TestRequest, createTestService } from '../testService'

const service = createTestService()
afterAll(service.close)

/** An independent worker, his wife who works in a factory, and her brother without income. */
const [man, wife, brother, stranger] = (await Promise.all(
  ['13800000001', '13800000003', '13800000009', '13800000002'].map((phone) => service.as(phone)),
)) as [TestRequest, TestRequest, TestRequest, TestRequest]
/**
 * The older month comes first: in March 2025 this is '2025-02', which gives year 2025 and month 2.
 */
const lastMonth = lastMonths(2)[0]!
const [year, month] = lastMonth.split('-').map(Number) as [number, number]

let groupId = 0
beforeEach(async () => {
  groupId = await createGroup('family')
})

/**
 * Makes the man the owner and returns the id of a group of three. Both guests use the same code,
 * which accepting doesn't use up. They join one after the other, since the tests pick rows by
 * position: man 0, wife 1, brother 2.
 */
async function createGroup(tier: string) {
  const { data: group } = await man('POST', '/family/groups', { tier, name: '咱家' })
  const { data: invite } = await man('POST', '/family/invites', { groupId: group.groupId })
  expect(invite.code).toHaveLength(64)
  for (const person of [wife, brother]) await person('POST', '/family/invites/accept', { code: invite.code })
  return group.groupId as number
}

const monthOfGroup = async (request: TestRequest, id = groupId) =>
  (await request('GET', `/family/overview?groupId=${id}&year=${year}&month=${month}`)).data.members
/**
 * Reads the id from the person's own export, so it also works for someone who is in no group with
 * the others.
 */
const idOf = async (request: TestRequest) =>
  (await request('GET', '/independent/export-personal-data')).data.account.id as number
const show = (request: TestRequest, switches: object, id = groupId) =>
  request('PATCH', '/family/members/visibility', { groupId: id, ...switches })

it("shows the same totals as the members' own pages", async () => {
  const rows = await monthOfGroup(brother)
  for (const [index, person] of [man, wife].entries()) {
    const { breakdown } = (await person('GET', `/bookkeeping/stats?month=${lastMonth}`)).data
    // Without this, two empty ledgers would agree and the comparison would prove nothing.
    expect(breakdown.total).toBeGreaterThan(0)
    const { total: income, expense, balance } = breakdown
    expect(rows[index]).toMatchObject({ income, expense, balance, status: 'ok' })
  }
  const whole = (await wife('GET', `/family/overview?groupId=${groupId}&year=${year}`)).data
  // The first member is the man, so his month within the year must repeat what the request for
  // that single month gave.
  const [{ months }] = whole.members
  expect(months.find((each: { month: number }) => each.month === month)).toMatchObject({
    income: rows[0].income,
    expense: rows[0].expense,
  })
  // A year still running lists its months up to the present one: in March, '03' becomes 3 and
  // three months are expected.
  const now = (await wife('GET', `/family/overview?groupId=${groupId}&year=${today().slice(0, 4)}`)).data
  expect(now.members[0].months).toHaveLength(Number(monthOf(today()).slice(5)))
})

it('hides what a member does not share', async () => {
  const [{ user_id: id, income, expense }] = await monthOfGroup(wife)
  const day = (date: string, request = wife) =>
    request('GET', `/family/members/${id}/daily?groupId=${groupId}&date=${date}`)
  // Details start switched off, so his wife is refused while he still sees his own day.
  expect(await day(`${lastMonth}-03`)).toMatchObject({ status: 403, data: null })
  expect((await day(`${lastMonth}-03`, man)).data.bookRows).toMatchObject([{ note: '房租' }])

  await show(man, { detail_visible: 1 })
  let [earned, spent] = [0, 0]
  // Counting to 31 covers the longest months. Dates that get another answer than 200 are skipped,
  // and the sums below show whether a day with entries was lost.
  for (let date = 1; date <= 31; date++) {
    const { status, data } = await day(`${lastMonth}-${String(date).padStart(2, '0')}`)
    if (status !== 200) continue
    // Fines come as negative wage rows, so adding up all wage rows gives the income after fines.
    for (const { amount } of data.wageRows) earned += amount
    for (const { type, amount } of data.bookRows) {
      if (type === 'income') earned += amount
      else spent += amount
    }
  }
  // Adding decimals leaves traces such as 0.30000000000000004, so the sums are rounded to two
  // places first.
  expect([earned, spent].map((sum) => Number(sum.toFixed(2)))).toEqual([income, expense])

  // Hiding the wages takes the income to 0 but leaves the expenses, so expenses of 800 would give
  // a balance of -800.
  await show(man, { wage_visible: 0 })
  expect((await monthOfGroup(wife))[0]).toMatchObject({ income: 0, expense, balance: -expense })
  expect((await day(`${lastMonth}-03`)).data).toMatchObject({ wageRows: [], bookRows: [{ note: '房租' }] })
  // Only the named switch changes, so the wages stay hidden from the step before and now nothing
  // is left to show.
  await show(man, { expense_visible: 0 })
  expect((await monthOfGroup(wife))[0]).toMatchObject({ income: 0, expense: 0 })
  expect((await day(`${lastMonth}-03`)).data).toEqual({ wageRows: [], bookRows: [] })
})

it('refuses access to non-members and former members', async () => {
  const id = (await monthOfGroup(man))[1].user_id
  // With her details open, a 403 for the wife's day can only come from the missing membership.
  await show(wife, { detail_visible: 1 })
  const requests: [string, string, object?][] = [
    ['GET', `/family/overview?groupId=${groupId}&year=${year}`],
    ['GET', `/family/members?groupId=${groupId}`],
    ['GET', `/family/members/${id}/daily?groupId=${groupId}&date=${today()}`],
    ['GET', `/family/managed?groupId=${groupId}`],
    ['PATCH', `/family/groups/${groupId}`, { name: '我家' }],
    ['PATCH', '/family/members/visibility', { groupId, detail_visible: 1 }],
    ['POST', '/family/invites', { groupId }],
    ['POST', '/family/managed', { groupId, name: '小宝' }],
    ['POST', '/family/leave', { groupId }],
  ]
  // This code must exist before the brother leaves, since the test then checks that his leaving
  // made it void.
  const { code } = (await man('POST', '/family/invites', { groupId })).data
  await brother('POST', '/family/leave', { groupId })
  for (const request of [stranger, brother])
    for (const [method, path, body] of requests)
      expect([path, (await request(method, path, body as Record<string, unknown>)).status]).toEqual([
        path,
        403,
      ])
  // Codes created before he left are invalid, and membership in another group gives no access.
  expect((await brother('POST', '/family/invites/accept', { code })).status).toBe(400)
  // The stranger passes the membership check with this new group, but the wife isn't in it, so she
  // isn't found there.
  const { groupId: own } = (await stranger('POST', '/family/groups', { tier: 'family', name: '别家' })).data
  expect((await stranger('GET', `/family/members/${id}/daily?groupId=${own}&date=${today()}`)).status).toBe(
    404,
  )
  // None of the refused requests may have added or removed anyone: the man and his wife remain.
  expect(await monthOfGroup(man)).toHaveLength(2)
})

it('shows in a travel group only expenses entered for that trip, and no wages', async () => {
  const trip = await createGroup('event_free')
  await show(brother, { wage_visible: 1, detail_visible: 1 }, trip)
  const { data: categories } = await brother('GET', '/bookkeeping/categories')
  const spend = (note: string, amount: number, more: object = {}) =>
    brother('POST', '/bookkeeping/expense', {
      category_id: categories.find(({ name }: { name: string }) => name === '餐饮').id,
      note,
      amount,
      ...more,
    })
  // Of 240 for this trip, 15 for none and 90 for another trip, just the 240 may appear.
  await spend('海鲜', 240, { journey_id: trip })
  await spend('拖鞋', 15)
  await spend('门票', 90, { journey_id: await createGroup('event_free') })
  // Takes a month or a day: '2025-03' and '2025-03-14' both give year 2025 and month 3.
  const ofTrip = (of: string) =>
    wife('GET', `/family/overview?groupId=${trip}&year=${of.slice(0, 4)}&month=${Number(of.slice(5, 7))}`)
  const [, , { user_id: id, ...sums }] = (await ofTrip(today())).data.members
  expect(sums).toMatchObject({ income: 0, expense: 240 })
  // Last month's rent was entered for no trip.
  expect((await ofTrip(lastMonth)).data.members[0]).toMatchObject({ income: 0, expense: 0 })
  const { data } = await wife('GET', `/family/members/${id}/daily?groupId=${trip}&date=${today()}`)
  expect(data).toMatchObject({ wageRows: [], bookRows: [{ note: '海鲜', amount: 240 }] })
})

it('adds no member without their consent, and passes the group on when its owner leaves', async () => {
  const { data: child } = await wife('POST', '/family/managed', { groupId, name: ' 小宝 ' })
  const promote = (request: TestRequest, user_id: unknown) =>
    request('POST', `/family/managed/${child.id}/promote`, { groupId, user_id })
  const brotherId = (await monthOfGroup(man))[2].user_id
  expect((await promote(wife, brotherId)).status).toBe(403)
  expect((await promote(man, await idOf(stranger))).status).toBe(400)
  expect(await monthOfGroup(man)).toHaveLength(3)
  expect((await promote(man, brotherId)).data).toMatchObject({ name: '小宝', status: 'promoted' })

  expect((await wife('PATCH', `/family/groups/${groupId}`, { name: '我家' })).status).toBe(403)
  // With the owner gone, the wife is the next member in line, so the rename refused just before
  // now succeeds.
  await man('POST', '/family/leave', { groupId })
  expect((await wife('PATCH', `/family/groups/${groupId}`, { name: '我家' })).data.name).toBe('我家')
  // The brother is in groups of earlier tests too, and this newest one comes last. He stays a
  // plain member because ownership passes to one person.
  const { groups } = (await brother('GET', '/family/my-groups')).data
  expect(groups.at(-1)).toMatchObject({ id: groupId, name: '我家', role: 'member' })
})

it('counts a month with two factories only after both have settled it', async () => {
  // The copy holds the group just created, so groupId is valid there too.
  const db = openDatabase(service.copy())
  const { id: user_id } = db.first('account', { phone: '13800000003' })!
  const otherFactory = { user_id, factory_id: db.insert('factory', { name: '永发五金' }).id }
  const work_date = `${lastMonth}-02`
  const work = {
    product_name: '垫片',
    quantity: 100,
    unit: '件',
    unit_price: 0.5,
    amount: 50,
    quality: 'good',
  }
  // 100 pieces at 0.5 make the 50 that the salary row below repeats.
  db.insert(anyKind('output'), { ...otherFactory, ...work, work_date, salary_month: lastMonth })
  db.insert(anyKind('exit'), { ...otherFactory, joined_at: work_date, date: work_date, status: 'left' })
  db.insert(anyKind('salary'), {
    ...otherFactory,
    salary_month: lastMonth,
    status: 'calculated',
    total_amount: 50,
  })
  // Starts a service on the given copy and reads the wife's status there as the man. Each call
  // needs a new copy, since an earlier one lacks what was changed in db later.
  const statusIn = async (copy: Buffer) => {
    const later = createTestService(copy)
    const rows = await monthOfGroup(await later.as('13800000001'))
    later.close()
    return rows[1].status
  }
  expect(await statusIn(db.copy())).toBe('pending_multi_factory')
  // Takes every salary of hers for the month, so the one from her other factory is marked paid
  // along with the new one.
  for (const { id } of db.find('salary', { user_id, salary_month: lastMonth }))
    db.change('salary', id, { status: 'paid' })
  expect(await statusIn(db.copy())).toBe('ok')
  db.close()
})
