/*
 * Checks who may see, grant or take away what, by sending requests as the boss, a worker and
 * others and checking the status codes and rows that come back. The tests share one service and
 * run in order. Many of them clear the rights, roles or teams that they gave, since later ones
 * count on a worker without extras. Some changes stay: once the branch of teams is deleted,
 * `me.group_id` names a team that is gone, so the tests after that use only `me.id`.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { addDays, today } from '../../../clock'
import type { Fields } from '../../../database'
import { type TestRequest, serveTests } from '../../../testService'

const { as } = serveTests(beforeAll)
const [boss, worker] = [as('13800000002'), as('13800000003')]
let me: Fields & { id: number; group_id: number }

const rightsOf = async (who: TestRequest) =>
  (await who('GET', '/factory/permissions/effective')).data.permissions as string[]
/**
 * The rights saved for one person, as opposed to the effective ones above. The same records serve
 * as the expected state when saving.
 */
const recordsOf = async (id: number) =>
  (await boss('GET', `/factory/permissions/${id}`)).data.capability_snapshot.records as object[]

beforeAll(async () => {
  const { list } = (await boss('GET', '/factory/staff')).data
  me = list.find(({ phone }: Fields) => phone === '13800000003')
})

// A role of his own replaces the team's role instead of adding to it: with both in place, only
// `quality.read` applies. Deleting his role brings back `bom.read`, and deleting the team's role
// removes that too.
it('gives a person the rights of his own role, or of his team’s role if he has none', async () => {
  const role = async (name: string, ...permissions: string[]) =>
    (await boss('POST', '/factory/roles', { name, permissions })).data.id as number
  const [own, ofTeam] = [await role('质检', 'quality.read'), await role('看料', 'bom.read')]
  await boss('PUT', `/factory/groups/${me.group_id}/settings`, { default_role_id: ofTeam })
  expect(await rightsOf(worker)).toContain('bom.read')

  await boss('PUT', `/factory/roles/users/${me.id}`, { role_id: own })
  const rights = await rightsOf(worker)
  expect([rights.includes('quality.read'), rights.includes('bom.read')]).toEqual([true, false])

  expect((await boss('DELETE', `/factory/roles/${own}`)).status).toBe(200)
  expect(await rightsOf(worker)).toContain('bom.read')
  await boss('DELETE', `/factory/roles/${ofTeam}`)
  expect(await rightsOf(worker)).not.toContain('bom.read')
})

it('shows members the data of their own team only, if the team allows it', async () => {
  const seen = async () => {
    const { rows } = (await worker('GET', '/sync/snapshot?table=attendance_records&limit=1000')).data
    return [...new Set(rows.map(({ user_id }: Fields) => user_id))] as number[]
  }
  const { members } = (await boss('GET', `/factory/groups/${me.group_id}/members`)).data
  const team = members.map(({ id }: Fields) => id) as number[]
  const cover = (enabled: boolean) =>
    boss('PUT', `/factory/roles/groups/${me.group_id}/scope-members`, { enabled })

  expect((await seen()).every((id) => id === me.id)).toBe(true)
  await cover(true)
  const inTeam = await seen()
  // More than one person proves that the switch had an effect; the next line proves that it went
  // no further than the team.
  expect(inTeam.length).toBeGreaterThan(1)
  expect(inTeam.filter((id) => !team.includes(id))).toEqual([])
  await cover(false)
  expect((await seen()).every((id) => id === me.id)).toBe(true)
})

// Starts with the preset role alone, which opens his own team, then assigns two teams, and finally
// switches to the inspector's role. Wages of others must stay hidden although their records are
// listed.
it('shows a worker with the preset role 班组长 his team, or the teams assigned by the boss, without wages', async () => {
  const roles = (await boss('GET', '/factory/roles')).data as (Fields & { id: number })[]
  const preset = roles.find(({ name }) => name === '班组长')!
  const staff = (await boss('GET', '/factory/staff?pageSize=100')).data.list as (Fields & { id: number })[]
  const teamOf = new Map(staff.map(({ id, group_id }) => [id, group_id]))
  const rowsAt = async (path: string) => (await worker('GET', `${path}?pageSize=1000`)).data.list as Fields[]
  const peopleAt = async (path: string) =>
    new Set((await rowsAt(path)).map(({ user_id }) => user_id as number))
  // Gives one sorted list of team ids for each of the three paths, so a single row about someone
  // outside shows up as an extra entry.
  const teamsSeen = () =>
    Promise.all(
      ['/attendance/all-records', '/factory/records', '/factory/staff'].map(async (path) =>
        [...new Set([...(await peopleAt(path))].map((id) => teamOf.get(id)))].sort(),
      ),
    )
  const other = staff.find(({ group_id }) => group_id && group_id !== me.group_id)!.group_id
  const assign = (...group_ids: unknown[]) =>
    boss('PUT', `/factory/roles/users/${me.id}/scopes`, { group_ids })
  const give = (role_id: number | null) => boss('PUT', `/factory/roles/users/${me.id}`, { role_id })

  await give(preset.id)
  expect(await teamsSeen()).toEqual(Array(3).fill([me.group_id]))
  // Records name their worker in `user_id`, dispatch orders in `assignee_id`. The test is whether
  // the field exists, so even a price of null would count as shown.
  const wagesOfOthers = [...(await rowsAt('/factory/records')), ...(await rowsAt('/factory/dispatch-orders'))]
    .filter(({ user_id, assignee_id }) => (user_id ?? assignee_id) !== me.id)
    .filter((row) => 'unit_price' in row || 'amount' in row)
  expect(wagesOfOthers).toEqual([])
  // Makes sure that the check above had colleagues' records to look at.
  expect((await peopleAt('/factory/records')).size).toBeGreaterThan(1)
  // In a team of two, the team's total minus his own wage would be his colleague's.
  const dailyTotals = `/reports-v2/production/daily?start=${addDays(today(), -30)}&end=${today()}`
  expect((await worker('GET', dailyTotals)).status).toBe(403)
  await boss('POST', `/factory/permissions/${me.id}`, { permissions: ['reports-center.view'] })
  // With this right, the totals open but cover one worker, which keeps a colleague's wage from
  // being worked out by subtraction.
  expect((await worker('GET', dailyTotals)).data.totals.worker_count).toBe(1)
  await boss('POST', `/factory/permissions/${me.id}`, { permissions: [] })
  const { by_worker } = (await worker('GET', '/factory/progress/dashboard')).data
  const team = staff.filter(({ group_id }) => group_id === me.group_id).map(({ name }) => name)
  // `arrayContaining` turns the check round: each name on the dashboard must be in the team, while
  // team members without progress may be missing.
  expect(team).toEqual(expect.arrayContaining(by_worker.map(({ name }: Fields) => name)))

  await assign(me.group_id, other)
  expect(await teamsSeen()).toEqual(Array(3).fill([me.group_id, other].sort()))
  // Clears the teams before the role changes, so that what he sees next comes from the role alone.
  await assign()
  // The inspector's right to production reports isn't limited to a team.
  await give(roles.find(({ name }) => name === '质检员')!.id)
  expect([...(await peopleAt('/factory/records'))]).toEqual([me.id])
  await give(null)
})

// Both saves send the same state, read before the first. It fits for `product.read`, but that save
// changes the records, so `price.read` arrives with an outdated state and gets 409 along with the
// current records.
it('refuses to save rights that are based on an outdated state', async () => {
  const path = `/factory/permissions/${me.id}`
  const seen = { records: await recordsOf(me.id) }
  const save = (key: string) => boss('POST', path, { permissions: [{ key }], expected_snapshot: seen })
  expect((await save('product.read')).status).toBe(200)
  expect(await save('price.read')).toMatchObject({
    status: 409,
    code: 'CONFLICT',
    data: { server: { records: [{ key: 'product.read' }] } },
  })
  // The individual adjustments make the same comparison: expecting no additions while
  // `product.read` is saved is a conflict, and the records stay as they were.
  const tune = `/factory/role-packs/individual/${me.id}`
  const outdated = { added: [], removed: [], expected_snapshot: { added: [] } }
  expect((await boss('PUT', tune, outdated)).status).toBe(409)
  expect(await recordsOf(me.id)).toMatchObject([{ key: 'product.read' }])
  await boss('POST', path, { permissions: [] })
})

// The message is a string or a pattern; `toMatch` looks for a string anywhere in the text. The
// first column only serves the test's title.
it.each([
  ['no such right', 'POST', 'permissions', { permissions: [{ key: 'moon.read' }] }, '无权授予：moon.read'],
  ['to pay wages', 'PUT', 'role-packs/individual', { added: [{ key: 'payroll.pay' }] }, /工资发放/],
])('refuses to grant a right: %s', async (_, method, path, body, expectedMessage) => {
  const { status, message } = await boss(method, `/factory/${path}/${me.id}`, body)
  expect(status).toBeGreaterThanOrEqual(400)
  expect(message).toMatch(expectedMessage)
})

it('refuses an invalid limit of a right, which would otherwise apply everywhere', async () => {
  const [{ id }] = (await boss('GET', '/factory/warehouses')).data.list
  const team = me.group_id
  const give = async (key: string, scopeType: string, scopeId: number | null = null) => {
    const added = [{ key, scopeType, scopeId }]
    return (await boss('PUT', `/factory/role-packs/individual/${me.id}`, { added, removed: [] })).status
  }
  // In order: a misspelt type, a warehouse right limited to a team, a warehouse id that isn't
  // accepted, an attendance right limited to a warehouse, `bom.read` limited to a team, a
  // warehouse limit without an id, and an attendance right limited to the person himself.
  expect([
    await give('warehouse.read', 'warehous', id),
    await give('warehouse.read', 'group', team),
    await give('warehouse.read', 'warehouse', 1),
    await give('attendance.read', 'warehouse', id),
    await give('bom.read', 'group', team),
    await give('warehouse.read', 'warehouse'),
    await give('attendance.read', 'self'),
  ]).toEqual([400, 400, 400, 400, 400, 400, 400])
  // None of the refused requests may leave anything behind, not even without its limit.
  expect(await recordsOf(me.id)).toEqual([])
  // Which limits fit depends on the right: `self` is accepted for `salary.view` but was refused
  // for `attendance.read`, and a team fits `attendance.read` but not `bom.read`.
  expect([
    await give('salary.view', 'self'),
    await give('bom.read', 'factory'),
    await give('attendance.read', 'group', team),
    await give('warehouse.read', 'warehouse', id),
  ]).toEqual([200, 200, 200, 200])
  // Four requests succeeded, yet one record is left, since each replaced the one before.
  expect(await recordsOf(me.id)).toEqual([{ key: 'warehouse.read', scope_type: 'warehouse', scope_id: id }])
  await boss('POST', `/factory/permissions/${me.id}`, { permissions: [] })
})

it('shows a worker with the right to team reports only his team, and lets him report only his own work', async () => {
  const give = (...added: object[]) =>
    boss('PUT', `/factory/role-packs/individual/${me.id}`, { added, removed: [] })
  await give({ key: 'factory.reports.view', scopeType: 'group', scopeId: me.group_id })
  const { list } = (await boss('GET', '/factory/staff/workers')).data
  const team = list.filter(({ group_id }: Fields) => group_id === me.group_id)
  const { total_staff, overdue_receivable } = (await worker('GET', '/factory/dashboard')).data
  // The head count covers his team alone, and the overdue amount is left out of the answer, not
  // reported as 0.
  expect([total_staff, overdue_receivable]).toEqual([team.length, undefined])
  const whole = ['/reports-v2/annual', '/account-periods/ledger', '/account-periods/summary']
  for (const path of [...whole, '/factory/settlement-reminders'])
    expect(await worker('GET', path)).toMatchObject({ status: 403 })

  const [product] = (await boss('GET', '/factory/products')).data.list
  const reportFor = async ({ id: user_id }: Fields) =>
    (await worker('POST', '/factory/records', { product_id: product.id, quantity: 5, user_id })).status
  const stranger = list.find(({ group_id }: Fields) => group_id !== me.group_id)
  const colleague = team.find(({ id }: Fields) => id !== me.id)
  expect([await reportFor(stranger), await reportFor(colleague), await reportFor(me)]).toEqual([
    403, 403, 200,
  ])
  await give()
})

// The worker's answer must equal the boss's row for that team, figures included. For the manager,
// the limit works differently: reports of the whole year, open to him before, are refused once he
// is given a team.
it('shows a reviewer and a manager of one team the costs of that team only', async () => {
  const query = `month=${today().slice(0, 7)}`
  const teamsIn = async (who: TestRequest) =>
    (await who('GET', `/reports-v2/production/salary?${query}`)).data.by_group as Fields[]
  const { name } = (await boss('GET', `/factory/groups/${me.group_id}/children`)).data.current
  const give = (...added: object[]) =>
    boss('PUT', `/factory/role-packs/individual/${me.id}`, { added, removed: [] })
  await give({ key: 'payroll.review', scopeType: 'group', scopeId: me.group_id })
  // Rows are matched by the team's name. Expecting exactly one row rules out that two empty lists
  // count as equal.
  const ours = (await teamsIn(boss)).filter(({ group_name }) => group_name === name)
  expect([ours.length, await teamsIn(worker)]).toEqual([1, ours])
  await give()

  const manager = as('13800000004')
  const { list } = (await boss('GET', '/factory/staff?pageSize=100')).data as { list: Fields[] }
  const scopes = `/factory/roles/users/${String(list.find(({ phone }) => phone === '13800000004')!.id)}/scopes`
  const year = async () => (await manager('GET', '/reports-v2/annual')).status
  // Has to be asked before the team is assigned, because it shows that the later 403 comes from
  // that assignment and not from a missing right.
  const whole = await year()
  await boss('PUT', scopes, { group_ids: [me.group_id] })
  expect([whole, await year(), (await manager('GET', '/reports-v2/annual/export')).status]).toEqual([
    200, 403, 403,
  ])
  await boss('PUT', scopes, { group_ids: [] })
})

it('lets a person pass on a right for one warehouse, but not for all', async () => {
  const [{ id }, other] = (await boss('GET', '/factory/warehouses')).data.list
  const at = (scopeId: number) => ({ key: 'warehouse.read', scopeType: 'warehouse', scopeId })
  const { list } = (await boss('GET', '/factory/staff')).data
  const colleague = list.find(({ factory_role: role, id }: Fields) => role === 'worker' && id !== me.id)
  const give = async (who: TestRequest, to: number, ...permissions: object[]) =>
    (await who('POST', `/factory/permissions/${to}`, { permissions })).status
  // He may hand out rights, and holds `warehouse.read` himself for the first warehouse only.
  await give(boss, me.id, { key: 'permission.manage' }, at(id))
  await give(boss, colleague.id, at(other.id))
  // The list sent is the colleague's complete new one. It repeats the right to the other
  // warehouse, which the worker lacks but doesn't add, since the boss has granted it already. Only
  // the first warehouse is new, so this passes.
  expect([
    await give(worker, colleague.id, at(other.id), at(id)),
    await give(worker, colleague.id, { key: 'warehouse.read' }),
  ]).toEqual([200, 403])
  // Two records also show that the refused request didn't replace the list.
  expect(await recordsOf(colleague.id)).toHaveLength(2)
  for (const person of [me, colleague]) await give(boss, person.id)
})

it('lets a person who may only manage teams lend a worker to another team', async () => {
  const give = (...permissions: string[]) => boss('POST', `/factory/permissions/${me.id}`, { permissions })
  const { list } = (await boss('GET', '/factory/staff?pageSize=100')).data
  const other = list.find(({ group_id }: Fields) => group_id && group_id !== me.group_id)
  const lend = async (toGroupId: unknown) =>
    (await worker('POST', `/factory/staff/${other.id}/transfer`, { toGroupId })).status
  await give()
  expect(await lend(me.group_id)).toBe(403)
  await give('workshop.manage')
  // The second move sends the worker back to his team, so later tests find him where he was.
  expect([await lend(me.group_id), await lend(other.group_id)]).toEqual([200, 200])
  await give()
})

// Deletes the parent team, so his own team goes with it. The people in it are left without a team,
// and the total that he sees for his records must not change.
it('keeps the members and their wages when a branch of teams is deleted', async () => {
  const { id, parent_id } = (await boss('GET', `/factory/groups/${me.group_id}/children`)).data.current
  const earned = async () => (await worker('GET', '/factory/records?pageSize=1')).data.total as number
  const before = await earned()
  expect((await boss('DELETE', `/factory/groups/${parent_id}`)).status).toBe(200)
  const left = (await boss('GET', '/factory/groups')).data.list.map((group: Fields) => group.id)
  expect([left.includes(parent_id), left.includes(id), left.length > 0]).toEqual([false, false, true])
  const { list } = (await boss('GET', '/factory/staff?ungrouped=true&pageSize=1000')).data
  expect(list.map((person: Fields) => person.id)).toContain(me.id)
  expect(await earned()).toBe(before)
})

describe('a member with management rights', () => {
  const phones = { manager: '13800000004', admin: '13800000011' }
  let staff: Fields[]
  // Runs when this block starts, so the list already reflects the deleted branch; it isn't
  // refreshed when the tests below move people.
  beforeAll(async () => {
    staff = (await boss('GET', '/factory/staff?pageSize=100')).data.list
  })
  const idOf = (phone: string) => Number(staff.find((person) => person.phone === phone)!.id)

  // The same two requests are sent for himself and for the worker. That they pass for the worker
  // shows that he has the right and that only his own pay is closed to him.
  it('can’t change his own pay or wage tier', async () => {
    const [manager, id] = [as(phones.manager), idOf(phones.manager)]
    await boss('POST', `/factory/permissions/${id}`, { permissions: ['salary.rate.manage'] })
    const [tier] = (await boss('GET', '/salary-rate/tiers')).data.list
    const set = async (user_id: number) => [
      (await manager('PUT', `/factory/wages/${user_id}`, { monthly_salary: 99999 })).status,
      (await manager('POST', '/salary-rate/bindings', { user_id, tier_id: tier.id })).status,
    ]
    expect([await set(id), await set(me.id)]).toEqual([
      [403, 403],
      [200, 200],
    ])
    await boss('POST', `/factory/permissions/${id}`, { permissions: [] })
  })

  // Covers the indirect ways to a higher wage: the price and daily wage of the tier that he is
  // bound to, a binding dated back to 2020, and the quality of his own output. The other tier and
  // a colleague's record show that the rights themselves work.
  it('can’t change the prices of his own tier or the quality of his own work', async () => {
    const [manager, id] = [as(phones.manager), idOf(phones.manager)]
    await boss('POST', `/factory/permissions/${id}`, {
      permissions: ['salary.rate.manage', 'quality.result.submit'],
    })
    const [mine, other] = (await boss('GET', '/salary-rate/tiers')).data.list
    const [product] = (await boss('GET', '/factory/products')).data.list
    await boss('POST', '/salary-rate/bindings', { user_id: id, tier_id: mine.id })
    const price = async (tier_id: number) => {
      const prices = [{ tier_id, unit_price: 9 }]
      return (await manager('POST', '/salary-rate/tier-prices', { product_id: product.id, prices })).status
    }
    expect([await price(mine.id), await price(other.id)]).toEqual([403, 200])
    expect((await manager('PUT', `/salary-rate/tiers/${mine.id}`, { daily_wage: 999 })).status).toBe(403)
    const earlier = { user_id: id, tier_id: mine.id, effective_date: '2020-01-01' }
    expect((await manager('POST', '/salary-rate/bindings', earlier)).status).toBe(403)

    const reportOutput = async (who: TestRequest) =>
      (await who('POST', '/factory/records', { product_id: product.id, quantity: 5 })).data.id as number
    const colleague = as(
      String(staff.find((person) => person.factory_role === 'worker' && person.id !== me.id)!.phone),
    )
    const [own, others] = [await reportOutput(manager), await reportOutput(colleague)]
    const judge = async (record: number) =>
      (await manager('PUT', `/factory/records/${record}/quality`, { quality: 'returned' })).status
    expect([await judge(own), await judge(others)]).toEqual([403, 200])
    // Deleted and reported again, it would count as good.
    expect((await colleague('DELETE', `/factory/records/${others}`, { reason: '重报' })).status).toBe(403)
    await boss('POST', `/factory/permissions/${id}`, { permissions: [] })
  })

  it('can’t change a price that he is paid by', async () => {
    const product = (await boss('POST', '/factory/products', { name: '新垫片', unit: '个', unit_price: 0.5 }))
      .data
    await boss('POST', `/factory/permissions/${me.id}`, { permissions: ['product.manage'] })
    // A test above set his monthly salary to 99999. With 0, the price of the product matters for
    // his pay, which is what the refusal is about.
    await boss('PUT', `/factory/wages/${me.id}`, { monthly_salary: 0 })
    const change = async (who: TestRequest, fields: Fields) =>
      (await who('PUT', `/factory/products/${product.id}`, fields)).status
    // The category passes with the same right, so it is the price that is refused. The boss may
    // change it.
    expect([
      await change(worker, { unit_price: 50 }),
      await change(worker, { category: '垫片' }),
      await change(boss, { unit_price: 0.6 }),
    ]).toEqual([403, 200, 200])
    await boss('POST', `/factory/permissions/${me.id}`, { permissions: [] })
  })

  it('can’t extend the teams that he manages', async () => {
    const [manager, id] = [as(phones.manager), idOf(phones.manager)]
    const team = async (name: string) => (await boss('POST', '/factory/groups', { name })).data.id as number
    const [ownTeam, otherTeam] = [await team('一组'), await team('二组')]
    const [first] = staff.filter((person) => person.factory_role === 'worker')
    await boss('POST', `/factory/staff/${first!.id}/transfer`, { toGroupId: ownTeam })
    // He gets all three rights but is then limited to one team, so the refusals come from the
    // limit, not from a missing right.
    await boss('POST', `/factory/permissions/${id}`, {
      permissions: ['workshop.manage', 'role.manage', 'permission.manage'],
    })
    const scope = async (who: TestRequest, person: unknown, ...group_ids: number[]) =>
      (await who('PUT', `/factory/roles/users/${person}/scopes`, { group_ids })).status
    await scope(boss, id, ownTeam)
    const change = async (method: string, group: number, body?: Fields) =>
      (await manager(method, `/factory/groups/${group}`, body)).status
    // He may neither pull the other team under his own nor delete it, but may rename his own. For
    // a person in it, he may set his own team as the scope; an empty list and the other team are
    // refused.
    expect([
      await change('PUT', otherTeam, { name: '二组', parent_id: ownTeam }),
      await change('DELETE', otherTeam),
      await change('PUT', ownTeam, { name: '新一组' }),
      await scope(manager, first!.id),
      await scope(manager, first!.id, otherTeam),
      await scope(manager, first!.id, ownTeam),
    ]).toEqual([403, 403, 200, 403, 403, 200])
    // Clears the worker's teams again. `member.read`, granted by the manager, then shows him
    // nobody but himself.
    await scope(boss, first!.id)
    const grant = { permissions: ['member.read'] }
    expect((await manager('POST', `/factory/permissions/${first!.id}`, grant)).status).toBe(200)
    const { list } = (await as(String(first!.phone))('GET', '/factory/staff')).data
    expect(list.map((person: Fields) => person.id)).toEqual([first!.id])
    await scope(boss, id)
    await boss('POST', `/factory/permissions/${id}`, { permissions: [] })
  })

  it('can’t decide his own leave, nor that of other teams as a team leader', async () => {
    const workers = staff.filter(({ factory_role: role, group_id }) => role === 'worker' && group_id)
    const [lead, ...others] = workers as (Fields & { id: number; group_id: number; phone: string })[]
    const mate = others.find(({ group_id }) => group_id === lead!.group_id)!
    const stranger = others.find(({ group_id }) => group_id !== lead!.group_id)!
    const { id: role } = (await boss('GET', '/factory/roles')).data.find(
      ({ name }: Fields) => name === '班组长',
    )
    await boss('PUT', `/factory/roles/users/${lead!.id}`, { role_id: role })
    const leader = as(lead!.phone)
    const decide = async ({ phone }: { phone: string }) => {
      const leaveFields = { type: '事假', start_date: today(), end_date: today() }
      const { id } = (await as(phone)('POST', '/attendance/leave', leaveFields)).data
      return (await leader('POST', `/attendance/leave/${id}/approve`, { status: 'approved' })).status
    }
    expect([await decide(lead!), await decide(mate), await decide(stranger)]).toEqual([403, 200, 403])
    // From here on he is a leader by his position too, not just by the preset role. The list
    // leaves out his own request as well as the stranger's.
    await boss('PUT', `/factory/staff/${lead!.id}`, { factory_role: 'leader' })
    expect((await leader('GET', '/factory/groups/leader-check')).data.is_leader).toBe(true)
    const { list } = (await leader('GET', '/attendance/leave/list')).data
    const shown = new Set(list.map(({ user_id }: Fields) => user_id))
    expect([lead!, mate, stranger].map(({ id }) => shown.has(id))).toEqual([false, true, false])
  })

  it('can’t take rights from people who have more than he has', async () => {
    const manager = idOf(phones.manager)
    const mate = (await boss('POST', '/factory/staff', { name: '新工人' })).data.id as number
    const { id: role } = (
      await boss('POST', '/factory/roles', { name: '采购', permissions: ['purchase.create', 'price.read'] })
    ).data
    await boss('PUT', `/factory/roles/users/${me.id}/scopes`, { group_ids: [] })
    // He holds `price.read`, but not `purchase.create`, which is what the attempts on the role
    // below turn on.
    const clerk = ['permission.manage', 'role.manage', 'staff.delete', 'price.read']
    await boss('POST', `/factory/permissions/${me.id}`, { permissions: clerk })
    const ways = (person: unknown): [string, string, Fields][] => [
      ['POST', `/factory/permissions/${String(person)}`, { permissions: [] }],
      ['PUT', `/factory/role-packs/individual/${String(person)}`, { added: [], removed: ['price.read'] }],
      ['PUT', `/factory/roles/users/${String(person)}`, { role_id: null }],
      ['PUT', `/factory/roles/users/${String(person)}/scopes`, { group_ids: [] }],
      ['PUT', `/factory/staff/${String(person)}/retro-permission`, { enabled: false }],
    ]
    const tried = async (person: unknown) => {
      const answers = []
      for (const way of ways(person)) answers.push((await worker(...way)).status)
      return answers
    }
    expect(await tried(manager)).toEqual([403, 403, 403, 403, 403])
    // His own rights are closed to him as well, even for taking them away.
    expect(await tried(me.id)).toEqual([403, 403, 403, 403, 403])
    expect((await worker('DELETE', `/factory/staff/${manager}`)).status).toBe(403)
    const shrink = (permissions: string[]) => worker('PUT', `/factory/roles/${role}`, { permissions })
    // The order counts. Keeping only `price.read` would remove `purchase.create`, which he lacks,
    // so it fails. Removing `price.read`, which he holds, succeeds. Deleting the role would then
    // still take away `purchase.create`.
    expect([
      (await shrink(['price.read'])).status,
      (await shrink(['purchase.create'])).status,
      (await worker('DELETE', `/factory/roles/${role}`)).status,
    ]).toEqual([403, 200, 403])
    // For the new worker, who has been given nothing, all five succeed; this shows that the rights
    // in `clerk` are enough.
    expect(await tried(mate)).toEqual([200, 200, 200, 200, 200])
    expect(await tried(idOf('13800000007'))).toEqual([200, 200, 200, 200, 200])
    await boss('POST', `/factory/permissions/${me.id}`, { permissions: [] })
  })

  it('can read the rights of his own teams only', async () => {
    const [manager, id] = [as(phones.manager), idOf(phones.manager)]
    const team = (await boss('POST', '/factory/groups', { name: '三组' })).data.id as number
    const [ownMember, otherMember] = staff
      .filter(({ factory_role: role }) => role === 'worker')
      .map((one) => one.id)
    await boss('POST', `/factory/staff/${ownMember}/transfer`, { toGroupId: team })
    await boss('POST', `/factory/permissions/${id}`, { permissions: ['permission.manage', 'role.manage'] })
    await boss('PUT', `/factory/roles/users/${id}/scopes`, { group_ids: [team] })
    const read = (person: unknown) =>
      Promise.all(
        ['permissions/#', 'role-packs/effective/#', 'roles/users/#/scopes'].map(
          async (path) => (await manager('GET', `/factory/${path.replace('#', String(person))}`)).status,
        ),
      )
    // He can read his own rights although he hasn't been moved to the team that limits him.
    expect([await read(ownMember), await read(id), await read(otherMember)]).toEqual([
      [200, 200, 200],
      [200, 200, 200],
      [403, 403, 403],
    ])
    await boss('PUT', `/factory/roles/users/${id}/scopes`, { group_ids: [] })
    await boss('POST', `/factory/permissions/${id}`, { permissions: [] })
  })

  it('can’t grant rights that he lacks by moving a person to a team', async () => {
    const strong = (await boss('POST', '/factory/roles', { name: '账房', permissions: ['finance.manage'] }))
      .data.id
    // Whoever joins this team without a role of his own gets `finance.manage`, so moving someone
    // there amounts to granting it.
    const team = (await boss('POST', '/factory/groups', { name: '账房', default_role_id: strong })).data.id
    const admin = as(phones.admin)
    const move = (who: TestRequest) => who('POST', `/factory/staff/${me.id}/transfer`, { toGroupId: team })
    expect([(await move(admin)).status, (await move(boss)).status]).toEqual([403, 200])
  })
})

it('applies the rights that are ticked for a role or a position', async () => {
  // Counts only 403 as refused. The empty body may well fail for other reasons once the right is
  // there.
  const refused = async (...[method, path]: [string, string]) =>
    (await worker(method, path, method === 'GET' ? undefined : {})).status === 403
  const { id } = (
    await boss('POST', '/factory/roles', { name: '助理', permissions: ['salary_all', 'equipment'] })
  ).data
  const seen = async () => [
    await refused('GET', '/salary/report'),
    await refused('GET', '/factory/equipment'),
  ]
  // Without a role of his own, he has that of the team he was just moved to. It grants
  // `finance.manage`, which opens neither path.
  await boss('PUT', `/factory/roles/users/${me.id}`, { role_id: null })
  expect(await seen()).toEqual([true, true])
  await boss('PUT', `/factory/roles/users/${me.id}`, { role_id: id })
  expect(await seen()).toEqual([false, false])

  // The keys ticked for the position of a worker, as they were before; sent again at the end to
  // restore them.
  const basic = (await boss('GET', '/permissions')).data.matrix.worker as string[]
  const tick = (perm_keys: string[]) => boss('PUT', '/permissions/worker', { perm_keys })
  // Unticks two and sends the rest, as the request replaces the whole list.
  await tick(basic.filter((key) => !['can_submit_record', 'invite_staff'].includes(key)))
  expect([await refused('POST', '/factory/records'), await refused('POST', '/factory/invite')]).toEqual([
    true,
    true,
  ])
  await tick(basic)
  expect([await refused('POST', '/factory/records'), await refused('POST', '/factory/invite')]).toEqual([
    false,
    false,
  ])
})
