/*
 * Sends requests as people with different roles to one service and checks what they may see and
 * change, and how the service handles settings, syncing, outdated edits, output and invalid
 * values. `beforeAll` signs everybody in by phone number and keeps a request function and an id
 * for each, with one colleague and one product as samples. The tests share this data and run in
 * order, so what one leaves behind reaches the next. Tests that grant rights therefore take them
 * back, and some later figures, such as the number of staff or the revision of the settings,
 * depend on what ran before.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { addDays, today } from './clock'
import type { Fields } from './database'
import { demoPassword } from './settings'
import { type TestRequest, createTestService } from './testService'

const PHONES = {
  boss: '13800000002',
  worker: '13800000003',
  manager: '13800000004',
  finance: '13800000005',
  inspector: '13800000006',
  warehouse: '13800000007',
  director: '13800000008',
  /** Boss of another factory. */
  stranger: '13800000001',
}
type Who = keyof typeof PHONES

let service: ReturnType<typeof createTestService>
/**
 * Filled by `beforeAll`, like `ids`. Both are still empty while the tests are being declared, so
 * read them only inside a test or a function that a test calls.
 */
const as = {} as Record<Who, TestRequest>
const ids = {} as Record<Who, number>
let colleague: Fields & { id: number; group_id: number }
let product: Fields & { id: number }

// The order matters: the stranger must have founded a factory before its staff can be listed, and
// the ids are found by matching the phone numbers in both staff lists. The colleague is the last
// person in the boss's list, the product the first in its list.
beforeAll(async () => {
  service = createTestService()
  for (const who of Object.keys(PHONES) as Who[]) as[who] = await service.as(PHONES[who])
  await as.stranger('POST', '/factory/create', { factory_name: '对门五金厂' })
  const { list } = (await as.boss('GET', '/factory/staff')).data
  for (const { id, phone } of [...list, ...(await as.stranger('GET', '/factory/staff')).data.list])
    for (const who of Object.keys(PHONES) as Who[]) if (PHONES[who] === phone) ids[who] = id
  colleague = list.at(-1)
  product = (await as.boss('GET', '/factory/products')).data.list[0]
})
afterAll(() => service.close())

/** Sends a request such as "PUT /factory/staff/COLLEAGUE", with ids in place of the names. */
function requestAs(who: Who, endpoint: string, body?: Fields) {
  // Looked up at the time of the call. The tables for `it.each` are built before `beforeAll` has
  // run, when no id is known yet, which is why they contain names instead.
  const numbers: Record<string, number> = { COLLEAGUE: colleague.id, PRODUCT: product.id, BOSS: ids.boss }
  // Replaces the names in the path and, by way of JSON, at any depth of the body. Ids in a body
  // arrive as strings: with the id 12, `{ user_id: 'COLLEAGUE' }` becomes `{ user_id: '12' }`.
  const filled = (text: string) => text.replace(/COLLEAGUE|PRODUCT|BOSS/g, (name) => String(numbers[name]))
  const [method, path] = filled(endpoint).split(' ') as [string, string]
  return as[who](method, path, body && (JSON.parse(filled(JSON.stringify(body))) as Fields))
}

/**
 * Tables requested from the sync endpoint, both to look for private fields and to check that a new
 * factory gets no rows of another one. Add a table here to have it covered by both tests.
 */
const TABLES =
  `factory_users work_groups group_members factory_roles factory_products warehouses materials inventory
  factory_records attendance_records factory_sales factory_purchases factory_salaries factory_budgets
  factory_borrowing_requests secondment_records announcements announcement_groups announcement_reads`.split(
    /\s+/,
  )

/** All objects in a response, at any depth. */
function recordsIn(answer: unknown): Fields[] {
  // The check for null is needed because its `typeof` is also "object". Arrays are returned along
  // with their elements, which does no harm, as they have no fields such as `id`.
  if (answer === null || typeof answer !== 'object') return []
  return [answer as Fields, ...Object.values(answer).flatMap(recordsIn)]
}

describe('wages and phone numbers of others', () => {
  // Matched against field names, not values. `rate` counts only at the end of a name, since it
  // also occurs inside words such as "generated".
  const PRIVATE = /salary|wage|rate$|tier|price|amount|phone/

  // Collects the names of private fields about the colleague from many lists and tables. A record
  // counts as the colleague's by its `user_id`, or by its `id` if it has none. Fields that are
  // null or missing don't count, but a 0 does. Failed requests simply add nothing, so an empty
  // result means little unless another user gets a full one.
  async function privateFieldsSentTo(who: Who) {
    const group = colleague.group_id
    const lists = `staff staff/managers staff/workers staff/employees groups/tree groups/${group}/members
      groups/${group}/children group-roster/${group} records salaries dispatch-orders/my search?q=a`.split(
      /\s+/,
    )
    const paths = [
      ...lists.map((path) => `/factory/${path}`),
      ...TABLES.map((table) => `/sync/snapshot?table=${table}&limit=1000`),
      '/sync/changes',
    ]
    const answers = await Promise.all(paths.map((path) => as[who]('GET', path)))
    answers.push(await as[who]('POST', '/factory/staff/batch-get', { ids: [colleague.id] }))
    return recordsIn(answers)
      .filter((record) => (record.user_id ?? record.id) === colleague.id)
      .flatMap((record) =>
        Object.keys(record).filter((field) => PRIVATE.test(field) && record[field] != null),
      )
  }

  it('are sent only to users who may see them', async () => {
    // Gives the colleague a daily wage first, because an empty field wouldn't be noticed.
    await as.boss('PUT', `/factory/wages/${colleague.id}`, { salary_type: 'daily', daily_salary: 260 })
    // Finance is the counter-check: it must receive these fields, which shows that the requests do
    // return wages. Otherwise the empty lists expected below could also come from wrong paths.
    const seen = await privateFieldsSentTo('finance')
    expect(seen).toEqual(expect.arrayContaining(['daily_salary', 'tier_name', 'amount', 'net_amount']))
    for (const who of ['worker', 'inspector', 'warehouse'] as const)
      expect([who, await privateFieldsSentTo(who)]).toEqual([who, []])
  })
})

describe('permissions', () => {
  it.each<[Who, string, Fields?]>([
    ['worker', 'PUT /factory/config', { updates: { quality_enabled: '0' } }],
    ['worker', 'GET /factory/audit-logs'],
    ['worker', 'GET /factory/inventory'],
    ['worker', 'GET /factory/purchases'],
    ['worker', 'GET /factory/sales-receivables'],
    ['worker', 'GET /factory/dashboard'],
    ['worker', 'GET /factory/salaries/preview?user_id=COLLEAGUE'],
    ['worker', 'GET /salary-rate/bindings?user_id=COLLEAGUE'],
    ['worker', 'PUT /factory/staff/COLLEAGUE', { name: '别人' }],
    ['worker', 'POST /factory/records', { user_id: 'COLLEAGUE', product_id: 'PRODUCT', quantity: 1 }],
    ['worker', 'POST /factory/dispatch-orders', { product_id: 'PRODUCT', target_quantity: 1 }],
    ['inspector', 'PUT /factory/products/PRODUCT', { unit_price: 99 }],
    ['warehouse', 'POST /factory/sales', { product_name: '合页', quantity: 1, unit_price: 1 }],
    ['manager', 'PUT /factory/staff/COLLEAGUE', { role: 'manager' }],
    ['manager', 'PUT /factory/staff/COLLEAGUE', { status: 'resigned' }],
    ['manager', 'PUT /factory/staff/COLLEAGUE', { password: 'Kelvra2028' }],
    ['manager', 'PUT /factory/staff/COLLEAGUE', { monthly_salary: 9999 }],
    ['manager', 'PUT /factory/staff/BOSS', { name: '别人' }],
    ['manager', 'POST /salary-rate/tier-prices', { product_id: 'PRODUCT', prices: [] }],
    // Finance approves and pays wages, so the boss generates the statements.
    ['finance', 'POST /factory/salaries/generate', { month: '2027-01' }],
    ['finance', 'POST /factory/permissions/COLLEAGUE', { permissions: ['payroll.pay'] }],
    ['director', 'GET /factory/contracts'],
  ])('refuse %s: %s %j', async (who, endpoint, body) => {
    // Exactly 403, so the right must be checked before the values. An incomplete body, such as an
    // empty list of prices, must not lead to 400 here.
    expect((await requestAs(who, endpoint, body)).status).toBe(403)
  })

  // Deleting a product only sets its status to "inactive", so the row can be enabled again.
  it('let a user who may disable a product enable it again, but change nothing else', async () => {
    const [product] = (await as.boss('GET', '/factory/products')).data.list
    const path = `/factory/products/${product.id}`
    await as.boss('POST', `/factory/permissions/${ids.inspector}`, { permissions: ['product.delete'] })
    expect((await as.inspector('DELETE', path)).data.status).toBe('inactive')
    // Without a snapshot, the price counts as part of the change, and the inspector has no right
    // to change it.
    expect((await as.inspector('PUT', path, { status: 'active', unit_price: 99 })).status).toBe(403)
    // The whole row, as a form would send it, but with a snapshot that names just the status. The
    // other price is therefore ignored rather than refused, and the product keeps its old one.
    const restart = {
      ...product,
      unit_price: 99,
      status: 'active',
      expected_snapshot: { status: 'inactive' },
    }
    expect((await as.inspector('PUT', path, restart)).data).toMatchObject({
      unit_price: product.unit_price,
      status: 'active',
    })
    // An empty list takes the individual rights back, so that later tests meet an inspector with
    // the rights of the role alone.
    await as.boss('POST', `/factory/permissions/${ids.inspector}`, { permissions: [] })
  })

  it('are returned as they are now, not as they were at the sign-in', async () => {
    const effectiveRights = async () => (await as.inspector('GET', '/factory/permissions/effective')).data
    expect(await effectiveRights()).toMatchObject({ capability_snapshot: { role: 'inspector', records: [] } })
    // The inspector doesn't sign in again after this. The same session must show the new role and
    // the new right at once.
    await as.boss('PUT', `/factory/staff/${ids.inspector}`, { role: 'finance' })
    const { id } = (await as.boss('GET', '/factory/warehouses')).data.list[0]
    const grant = { key: 'warehouse.read', scopeType: 'warehouse', scopeId: id }
    await as.boss('POST', `/factory/permissions/${ids.inspector}`, { permissions: [grant] })
    const { permissions, capability_snapshot: snapshot } = await effectiveRights()
    // One right from each source: `payroll.pay` comes with the finance role, `warehouse.read` from
    // the individual grant.
    expect(permissions).toEqual(expect.arrayContaining(['payroll.pay', 'warehouse.read']))
    expect(snapshot.role).toBe('finance')
    // The grant was sent with `scopeType` and `scopeId` but is returned with underscores. Rights
    // that come from the role aren't listed in `records`.
    expect(snapshot.records).toEqual([{ key: 'warehouse.read', scope_type: 'warehouse', scope_id: id }])
    await as.boss('POST', `/factory/permissions/${ids.inspector}`, { permissions: [] })
    // Later tests need this role again, for example to correct the quality of output.
    await as.boss('PUT', `/factory/staff/${ids.inspector}`, { role: 'inspector' })
  })

  it('let a user who may grant rights grant only their own, and none to themselves', async () => {
    const own = ['permission.manage', 'role.manage']
    await as.boss('POST', `/factory/permissions/${ids.manager}`, { permissions: own })
    // The boss creates this role because it contains a right that the manager lacks. Assigning it
    // to someone would be a detour to granting that right.
    const strong = (await as.boss('POST', '/factory/roles', { name: '出纳', permissions: ['payroll.lock'] }))
      .data.id
    // Two kinds of attempts: passing on rights that the manager doesn't have, directly or through
    // a role, and changing anything about the manager's own rights. The latter must fail even if
    // the change is empty or would take something away.
    const tries = [
      ['POST', `/factory/permissions/${ids.manager}`, { permissions: [...own, 'member.read'] }],
      ['POST', `/factory/permissions/${colleague.id}`, { permissions: ['warehouse.read'] }],
      ['PUT', `/factory/role-packs/individual/${ids.manager}`, { added: [], removed: [] }],
      ['PUT', `/factory/roles/users/${colleague.id}`, { role_id: strong }],
      ['PUT', `/factory/roles/users/${ids.manager}`, { role_id: null }],
      ['PUT', `/factory/roles/users/${ids.manager}/scopes`, { group_ids: [] }],
      ['POST', '/factory/roles', { name: '合同', permissions: ['contract'] }],
    ] as const
    // The path is compared along with the status, so that a failure shows which attempt got
    // through.
    for (const [method, path, body] of tries)
      expect([path, (await as.manager(method, path, body)).status]).toEqual([path, 403])
    // This right isn't among the two granted above. The manager has it through the role, which is
    // enough to pass it on.
    const allowed = { permissions: ['member.read'] }
    expect((await as.manager('POST', `/factory/permissions/${colleague.id}`, allowed)).status).toBe(200)
    await as.boss('POST', `/factory/permissions/${colleague.id}`, { permissions: [] })
    await as.boss('POST', `/factory/permissions/${ids.manager}`, { permissions: [] })
  })

  it("let a user who may set wages change those of workers, but not the boss's", async () => {
    await as.boss('POST', `/factory/permissions/${ids.manager}`, { permissions: ['salary.rate.manage'] })
    const { id } = (await as.boss('GET', '/factory/settings')).data
    // Two endpoints set the same wages, so both have to apply the rule. The first needs no factory
    // id in its path, the second does.
    for (const path of ['/factory/wages/', `/factory/${id}/fixed-salary-employees/`]) {
      const set = (person: number) => as.manager('PUT', path + person, { monthly_salary: 9000 })
      expect([(await set(colleague.id)).status, (await set(ids.boss)).status]).toEqual([200, 403])
    }
    await as.boss('POST', `/factory/permissions/${ids.manager}`, { permissions: [] })
  })

  it("for one warehouse don't allow stock changes in another", async () => {
    // Keeps the first stock row of each warehouse, so that the two rows taken are sure to be from
    // different ones. If the rows belong to the warehouses 1, 1 and 2, these are the first and the
    // third.
    const [row, otherRow] = (await as.boss('GET', '/factory/inventory')).data.list.filter(
      ({ warehouse_id: id }: Fields, index: number, rows: Fields[]) =>
        rows.findIndex(({ warehouse_id }) => warehouse_id === id) === index,
    )
    const grant = { key: 'warehouse.adjust', scopeType: 'warehouse', scopeId: row.warehouse_id }
    await as.boss('POST', `/factory/permissions/${ids.director}`, { permissions: [grant] })
    const add = ({ warehouse_id, material_id }: Fields) =>
      as.director('POST', '/factory/inventory/adjust', { warehouse_id, material_id, quantity: 1 })
    expect([(await add(row)).status, (await add(otherRow)).status]).toEqual([200, 403])
    await as.boss('POST', `/factory/permissions/${ids.director}`, { permissions: [] })
  })

  it('never let a factory lose its boss', async () => {
    // Four ways out of the factory: a lower role, leaving, being removed from the staff and an
    // exit record. The answer is 400, not 403, since the boss doesn't lack the right; the step
    // itself is impossible.
    const tries = [
      await as.boss('PUT', `/factory/staff/${ids.boss}`, { role: 'worker' }),
      await as.boss('POST', '/factory/leave', {}),
      await as.boss('DELETE', `/factory/staff/${ids.boss}`, {}),
      await as.boss('POST', '/exits', { user_id: ids.boss }),
    ]
    expect(tries.map(({ status }) => status)).toEqual([400, 400, 400, 400])
  })
})

it("refuses a boss access to another factory's data by id", async () => {
  // Collects all paths that gave access instead of stopping at the first, so that one run shows
  // the full extent.
  const found: string[] = []
  const lists =
    `staff groups products records salaries salary-tiers warehouses materials inventory purchases sales
    customers suppliers announce roles product-categories`.split(/\s+/)
  for (const list of lists) {
    const { data } = await as.boss('GET', `/factory/${list}`)
    // Some lists come as `{ list }`, others as a plain array.
    const [{ id }] = data.list ?? data
    for (const [method, path] of [
      ['GET', `/factory/${list}/${id}`],
      ['PUT', `/factory/${list}/${id}`],
      ['DELETE', `/factory/${list}/${id}`],
      ['GET', `/factory/${list}?user_id=${id}&group_id=${id}&warehouse_id=${id}`],
    ] as const) {
      const { status, data: seen } = await as.stranger(
        method,
        path,
        method === 'GET' ? undefined : { name: '我的' },
      )
      // A status of 200 alone is no breach, as a filtered list may be empty. What counts is the id
      // anywhere in the response, so this relies on the stranger's own records not having the same
      // id.
      if (status === 200 && recordsIn(seen).some((record) => record.id === id))
        found.push(`${method} ${path}`)
    }
  }
  const factoryId = (await as.boss('GET', '/factory/settings')).data.id
  // Requests that name something of the other factory in the path or the body. Here any success
  // counts, whatever the response contains.
  const foreign = [
    ['GET', `/factory/${factoryId}/salary-tiers`],
    ['POST', '/factory/records', { product_id: product.id, quantity: 1 }],
    ['POST', '/factory/exits', { user_id: colleague.id }],
    ['POST', '/factory/groups', { name: '组', leader_id: colleague.id }],
  ] as const
  for (const [method, path, body] of foreign)
    if ((await as.stranger(method, path, body)).status === 200) found.push(path)
  expect(found).toEqual([])
  for (const table of TABLES) {
    const { rows } = (await as.stranger('GET', `/sync/snapshot?table=${table}`)).data
    // Every factory starts with some roles of its own.
    const own = (row: Fields) => row.id === ids.stranger || (table === 'factory_roles' && row.is_system)
    // Finds rows that aren't the stranger's own, and also own rows that carry the id of the other
    // factory. For tables other than those of users and roles, this means that they must be empty.
    expect(rows.filter((row: Fields) => !own(row) || row.factory_id === factoryId)).toEqual([])
  }
})

it('lists a person only once after they left and rejoined', async () => {
  const phone = '13911113333'
  const { id } = (await as.boss('POST', '/factory/staff', { name: '小钱', phone, password: demoPassword() }))
    .data
  // The same session is used before, during and after the time outside the factory, so membership
  // must be looked up for each request.
  const person = await service.as(phone)
  const statuses = async () =>
    (await as.boss('GET', '/factory/staff?status=all')).data.list
      .filter((row: Fields) => row.id === id)
      .map(({ status }: Fields) => status)
  await person('POST', '/factory/leave')
  expect(await statuses()).toEqual(['resigned'])
  const { factory_history: past } = (await person('GET', '/independent/profile')).data
  // Joined and left on the same day, so the period starts and ends today.
  expect(past).toMatchObject([{ factory_name: '宏达五金厂', start_date: today(), end_date: today() }])
  const { code } = (await as.boss('POST', '/factory/invite')).data
  await person('POST', '/factory/invite-codes/redeem', { code })
  // One entry, not two: the exit from before must no longer appear beside the new membership.
  expect(await statuses()).toEqual(['active'])
  // Removes the person again, because a later test expects an exact number of staff.
  await as.boss('DELETE', `/factory/staff/${id}`)
})

it("removes a team's leader who has deleted the account", async () => {
  const phone = '13911115555'
  const form = { name: '小郑', phone, password: demoPassword() }
  const { id } = (await as.boss('POST', '/factory/staff', form)).data
  const team = (await as.boss('POST', '/factory/groups', { name: '新组', leader_id: id })).data
  const person = await service.as(phone)
  await person('POST', '/independent/delete-account')
  // Changes only the name. The leader must be gone from the team all the same, and an account that
  // was deleted can't be hired again either.
  const renamed = await as.boss('PUT', `/factory/groups/${team.id}`, { name: '老组' })
  expect(renamed.data).toMatchObject({ name: '老组', leader_id: null })
  expect((await as.boss('PUT', `/exits/${id}/reemploy`)).message).toContain('已注销')
})

describe('the settings', () => {
  it('refuse a change that is based on an older revision', async () => {
    const { config_revision: revision } = (await as.boss('GET', '/factory/config')).data
    const change = { updates: { rework_enabled: '1' }, expectedConfigRevision: revision }
    const changed = await as.boss('PUT', '/factory/config', change)
    expect(changed.data).toMatchObject({ rework_enabled: '1', config_revision: String(Number(revision) + 1) })
    const late = await as.boss('PUT', '/factory/config', { ...change, updates: { rework_enabled: '0' } })
    // The conflict returns the current settings, so that the client can continue from them. The
    // revision is "2" because the change above is the first one to succeed; another successful
    // change in an earlier test would alter this number.
    expect(late).toMatchObject({ status: 409, code: 'CONFLICT', data: { server: { config_revision: '2' } } })
    expect((await as.worker('GET', '/factory/config')).data.rework_enabled).toBe('1')
  })

  it('contain a switch for each allowance', async () => {
    const night = { name: '夜班', start_time: '22:00', end_time: '06:00', amount: 15 }
    const { id } = (await as.boss('POST', '/factory/allowances', night)).data
    const key = `allowance_${id}`
    expect((await as.boss('GET', '/factory/config')).data[key]).toBe('1')
    // The switch in the settings and the `enabled` field of the allowance are two views of one
    // state: writing "0" here must show up as 0 there.
    await as.boss('PUT', '/factory/config', { updates: { [key]: '0' } })
    expect((await as.boss('GET', '/factory/allowances')).data.list[0]).toMatchObject({ id, enabled: 0 })
  })
})

describe('a device that syncs', () => {
  // Loads a whole table. The first page is requested with an empty `after_id`; each response then
  // names the id after which the next page starts, until `has_more` is false.
  const snapshot = async (table: string, limit: number) => {
    const rows: Fields[] = []
    for (let after = '', more = true; more;) {
      const { data } = await as.boss('GET', `/sync/snapshot?table=${table}&limit=${limit}&after_id=${after}`)
      expect(data.rows.length).toBeLessThanOrEqual(limit)
      rows.push(...data.rows)
      ;({ next_after_id: after, has_more: more } = data)
    }
    return rows
  }

  it('loads a table page by page, and may settle wages once it has all rows', async () => {
    const staff = await snapshot('factory_users', 10)
    // Counts distinct ids, so a row lost between two pages would be noticed. With 26 people and 10
    // rows a page, at least three pages are needed.
    expect(new Set(staff.map(({ id }) => id)).size).toBe(26)
    const verify = (counts: object) => as.boss('POST', '/sync/verify', { table_counts: counts })
    // The device reports how many rows it has. Wages are unlocked only if the number is right; one
    // row too few or no number at all keeps them locked.
    expect((await verify({ factory_users: 26 })).data.settlement_unlocked).toBe(true)
    expect((await verify({ factory_users: 25 })).data.settlement_unlocked).toBe(false)
    expect((await verify({})).data.settlement_unlocked).toBe(false)
    // A kind that exists in the database but isn't offered for syncing. The device gets an empty,
    // unfinished table and an error code.
    const { data } = await as.boss('GET', '/sync/snapshot?table=account')
    expect(data).toMatchObject({ rows: [], table_ready: false, error: 'table_missing' })
  })

  it('loads attendance from a given day on, and learns whether earlier rows are missing', async () => {
    const from = async (since_day: string) =>
      (await as.boss('GET', `/sync/snapshot?table=attendance_records&limit=1000&since_day=${since_day}`)).data
    const days = ({ rows }: { rows: { punch_date: string }[] }) => rows.map((row) => row.punch_date).sort()
    const all = await from('')
    const [first, last] = [days(all)[0]!, days(all).at(-1)!]
    const some = await from(last)
    expect([days(some)[0], some.since_day]).toEqual([last, last])
    // `since_day` in the response says whether something was left out. From the last day on, it
    // repeats the day; from the first day on, nothing is missing, so it is empty. The object with
    // `length` compares just the number of rows.
    expect(await from(first)).toMatchObject({ since_day: '', rows: { length: all.rows.length } })
  })

  it('loads changes in order, with the current state of each row', async () => {
    // Shared by all calls of `changes`, each of which moves it forward. Every expectation below
    // therefore sees only what happened since the previous call.
    let cursor = 0
    const changes = async (limit = 500) => {
      const { data } = await as.boss('GET', `/sync/changes?cursor=${cursor}&limit=${limit}`)
      cursor = data.next_cursor
      return data.rows as (Fields & { payload?: Fields })[]
    }
    // Skips everything that earlier tests have changed.
    while ((await changes()).length);
    // Customers aren't synced.
    await as.boss('POST', '/factory/customers', { name: '新客户' })
    const warehouse = (await as.boss('POST', '/factory/warehouses', { name: '二号仓', type: 'material' }))
      .data
    // With a limit of 1, the new customer would take the place of the warehouse if it were synced.
    expect(await changes(1)).toMatchObject([
      { table: 'warehouses', op: 'upsert', payload: { name: '二号仓' } },
    ])
    await as.boss('PUT', `/factory/warehouses/${warehouse.id}`, { name: '三号仓' })
    await as.boss('PUT', `/factory/warehouses/${warehouse.id}`, { name: '四号仓' })
    // Two edits, but one row with the final name: intermediate states aren't sent.
    expect(await changes()).toMatchObject([{ payload: { name: '四号仓' } }])

    // A row also changes if it contains figures from another row that has changed.
    const tier = (await as.boss('GET', '/factory/salary-tiers')).data.list[0]
    const price = { product_id: product.id, prices: [{ tier_id: tier.id, unit_price: 0.01 }] }
    await as.boss('POST', '/salary-rate/tier-prices', price)
    // The request changed a price of a wage tier, yet the product is the row sent, because it
    // contains the lowest tier price. The key is a string here, whatever type the id has.
    expect(await changes()).toMatchObject([{ pk: String(product.id), payload: { tier_price_min: 0.01 } }])
    const count = async () => (await snapshot('work_groups', 50)).find((row) => row.id === colleague.group_id)
    const before = (await count())!.member_count
    // This person joins the team and is removed before the next sync. The device gets deletions
    // for both the person and the membership, and the team's row as well, though its number of
    // members ends up where it was.
    const temporary = (await as.boss('POST', '/factory/staff', { name: '临时工' })).data.id
    await as.boss('POST', `/factory/staff/${temporary}/transfer`, { toGroupId: colleague.group_id })
    await as.boss('DELETE', `/factory/staff/${temporary}`, {})
    const rows = await changes()
    expect(rows.filter(({ op }) => op === 'delete').map(({ table, pk }) => [table, pk])).toEqual([
      ['factory_users', String(temporary)],
      ['group_members', String(temporary)],
    ])
    const team = rows.find(({ table, pk }) => table === 'work_groups' && pk === String(colleague.group_id))
    expect(team!.payload!.member_count).toBe(before)
  })
})

it('changes only those fields of an edit that its snapshot contains', async () => {
  const listed = (await as.boss('GET', '/factory/products')).data.list.at(-1)
  const path = `/factory/products/${listed.id}`
  await as.boss('PUT', path, { unit_price: 9.5 })
  const { specification } = listed
  // The form still holds the old price, but the snapshot names only the specification. So only
  // that is saved, and the 9.5 set in the meantime stays.
  const edit = { ...listed, specification: 'M8', expected_snapshot: { specification } }
  expect((await as.boss('PUT', path, edit)).data).toMatchObject({ unit_price: 9.5, specification: 'M8' })
  // The same value was saved before, for example in another window: that is no conflict.
  expect((await as.boss('PUT', path, edit)).status).toBe(200)
  // Restores both values for the tests that follow.
  await as.boss('PUT', path, { unit_price: listed.unit_price, specification })
})

it('refuses edits, deletions and stock changes that are based on an outdated row', async () => {
  const listed = (await as.boss('GET', '/factory/products')).data.list.at(-1)
  const path = `/factory/products/${listed.id}`
  const outdated = { expected_snapshot: { ...listed, name: '旧名' } }
  // Contains both sides, the stored value and the one the client had seen, so that the user can
  // compare them.
  const conflict = {
    status: 409,
    code: 'CONFLICT',
    data: { server: { name: listed.name }, client: { name: '旧名' } },
  }
  expect(await as.boss('DELETE', path, outdated)).toMatchObject(conflict)
  expect(await as.boss('PUT', path, { ...outdated, unit_price: 9 })).toMatchObject(conflict)
  await as.boss('PUT', path, { unit_price: 9 })
  // The snapshot still has the price from before the last change, yet the deletion goes through:
  // unlike an outdated name, an outdated price doesn't prevent it.
  expect((await as.boss('DELETE', path, { expected_snapshot: listed })).data.status).toBe('inactive')

  const [row] = (await as.boss('GET', '/factory/inventory')).data.list
  const { warehouse_id, material_id, quantity } = row
  // Takes 5 from the stock, stating the quantity that the user saw. If that was 100, the first
  // call leaves 95. The second still states 100 and is refused, so a request sent twice doesn't
  // take 10.
  const take = (seen: number) =>
    as.warehouse('POST', '/factory/inventory/adjust', {
      warehouse_id,
      material_id,
      quantity: -5,
      expected_snapshot: { quantity: seen },
    })
  expect((await take(quantity)).data.quantity).toBe(quantity - 5)
  expect(await take(quantity)).toMatchObject({ status: 409, data: { server: { quantity: quantity - 5 } } })
})

describe('output', () => {
  const report = (fields = {}, who: TestRequest = as.worker) =>
    who('POST', '/factory/records', { product_id: product.id, quantity: 100, ...fields })

  it('keeps the price of its day after the list price changes and the quality is corrected', async () => {
    const { id, unit_price, amount } = (await report({ unit_price: 99, amount: 9900 })).data
    expect(amount).toBeCloseTo(unit_price * 100, 2)
    const tiers = (await as.boss('GET', '/factory/salary-tiers')).data.list as { id: number }[]
    // Sets the new price for every tier, so it applies to the worker whatever tier that is.
    const prices = tiers.map((tier) => ({ tier_id: tier.id, unit_price: 5 }))
    await as.boss('POST', '/salary-rate/tier-prices', { product_id: product.id, prices })
    const worse = await as.inspector('PUT', `/factory/records/${id}/quality`, { quality: 'defective' })
    // The inspector may correct the quality but must not learn the price from the response.
    expect(worse.data.unit_price).toBeUndefined()
    const [own] = (await as.worker('GET', '/factory/records?pageSize=1')).data.list
    // Still the price from the day of the entry, not 5. Defective pieces are paid at half of it
    // here: at a price of 0.35, 100 pieces give 1750 / 100 = 17.5 instead of 35.
    expect(own).toMatchObject({
      id,
      unit_price,
      quality: 'defective',
      amount: Math.round(unit_price * 5000) / 100,
    })
  })

  it('can be entered for a past day only with the right to do so', async () => {
    const entry = { work_date: addDays(today(), -10), is_retroactive: true }
    await as.boss('PUT', `/factory/staff/${ids.worker}/retro-permission`, { enabled: false })
    expect((await report(entry)).message).toContain('没有补记权限')
    // A few days are allowed, because a phone may have had no signal all weekend.
    expect((await report({ ...entry, work_date: addDays(today(), -3) })).status).toBe(200)
    // The right stays on after this test. The next one needs it, because the last day of the
    // previous month may be too long ago to be entered without it.
    await as.boss('PUT', `/factory/staff/${ids.worker}/retro-permission`, { enabled: true })
    expect((await report(entry)).status).toBe(200)
    const [message] = (await as.boss('GET', '/notifications')).data.list
    expect(message).toMatchObject({ title: '补记产量' })
  })

  it("is paid in the next month if its own is settled, and can't be deleted there any more", async () => {
    // The day before the first of this month, such as 2027-02-28 in March 2027.
    const lastMonth = addDays(`${today().slice(0, 7)}-01`, -1)
    const [early] = (await as.worker('GET', `/factory/records?month=${lastMonth.slice(0, 7)}`)).data.list
    const { list } = (await as.boss('GET', `/factory/salaries?user_id=${ids.worker}`)).data
    // Locks the first statement in the list. The rest of the test requires this to be the one for
    // last month.
    await as.finance('PUT', `/factory/salaries/${list[0].id}/lock`)
    const late = (await report({ work_date: lastMonth })).data
    // The entry keeps the day of the work; only the month that pays it moves on. The older entry
    // belongs to the locked statement, so deleting it would change wages that are already settled.
    expect(late).toMatchObject({ work_date: lastMonth, salary_month: today().slice(0, 7) })
    const deletion = await as.worker('DELETE', `/factory/records/${early.id}`, { reason: '记错了' })
    expect(deletion.message).toContain('不能再改动产量')
  })
})

it.each<[Who, string, Fields]>([
  ['worker', 'POST /factory/records', { product_id: 'PRODUCT', quantity: -5 }],
  ['worker', 'POST /factory/records', { product_id: 'PRODUCT', quantity: '1e400' }],
  ['worker', 'POST /factory/records', { product_id: 'PRODUCT', quantity: 99_999_999 }],
  ['worker', 'POST /factory/records', { product_id: 'PRODUCT', quantity: 1, work_date: '2999-01-01' }],
  ['boss', 'POST /factory/sales', { product_name: '废料', quantity: 1, unit_price: -1 }],
  ['boss', 'POST /factory/purchases', { product_name: '钢', quantity: 9e7, unit_price: 9e7 }],
  [
    'boss',
    'POST /factory/purchases',
    { product_name: '钢', quantity: 1, unit_price: 1, purchase_date: '昨天' },
  ],
  ['boss', 'PUT /factory/wages/COLLEAGUE', { monthly_salary: '很多' }],
  ['boss', 'PUT /factory/products/PRODUCT', { unit_price: -0.1 }],
  ['boss', 'PUT /factory/products/PRODUCT', { defective_settle_pct: 120 }],
  ['boss', 'POST /factory/inventory/adjust', { warehouse_id: 1, material_id: 'PRODUCT', quantity: 1e300 }],
  ['boss', 'PUT /factory/config', { updates: { production_mode: 'chaos' } }],
  ['boss', 'POST /factory/equipment', { name: '冲床', purchase_price: -5 }],
  ['worker', 'POST /independent/supplier/deliveries', { contact_name: '老李', items: [null] }],
])('refuses invalid values: %s %s %j', async (who, endpoint, body) => {
  // All of these users may use the endpoint, so the values alone are the reason for refusal.
  // "1e400" is a string because JSON has no infinity, which is what it becomes as a number. The
  // other cases include amounts that are finite but far too large, a date in words and a list with
  // null in place of an item; they must give 400, not an internal error.
  expect((await requestAs(who, endpoint, body)).status).toBe(400)
})
