/*
 * Runs the list functions against a mirror filled with fixtures and checks whether the mirror or
 * the service answers. openWith signs a user in, opens a page, writes the tables and only then
 * loads the lists. Each entry of CASES names its tables, its user and one read; the loop near the
 * end compares the result with the expected list or with SERVICE. The last three tests cover a
 * mirror that is switched off, one that holds only some days, and a table that is too large. The
 * fixtures are shared, so a changed row can affect many cases.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { testWorld } from '../../outbox/testWorld'
import type * as Reads from './index'
import type { SnapshotTable } from '../snapshots'

type Tables = Partial<Record<SnapshotTable, object[]>>

/**
 * Compared by identity, so that no list built from the mirror can pass for it, not even an empty
 * one.
 */
const SERVICE = { list: [], total: 0, source: 'service' }
/**
 * The type `never` fits whatever reply a list function expects from its loader, so one mock serves
 * them all.
 */
const load = vi.fn(async () => SERVICE as never)

/** After reading a list from the mirror, the client asks for changes, perhaps after the test's end. */
globalThis.fetch = async () => Response.json({ code: 0, data: { rows: [] } })

let world: ReturnType<typeof testWorld>
beforeEach(() => {
  // Keeps the output quiet, and lets the test of the switched-off mirror check that nothing was
  // logged.
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  world = testWorld({ native: true })
})
afterEach(() => {
  vi.restoreAllMocks()
  world.end()
})

/** Opens a page for this user, on a device that has mirrored these tables completely. */
async function openWith(tables: Tables, { id = 1, role = 'boss' } = {}) {
  // The user is stored before the page opens and before any list module is loaded. Both places
  // must name the same user and factory 3.
  world.signIn(String(id), 3)
  localStorage.setItem('userInfo', JSON.stringify({ id, factory_id: 3, factory_role: role }))
  await world.openPage()
  // Loaded here and not at the top of the file, where only types are imported: these modules must
  // not run before the user is signed in.
  const { localUpsert } = await import('../localDatabase')
  const { writeSyncMeta } = await import('../syncMeta')
  for (const [table, rows] of Object.entries(tables)) {
    // Stored under the position and not the row's own id, because some fixtures have no id. Two
    // equal memberships thus remain two rows.
    for (const [index, row] of rows.entries()) await localUpsert(table, index, row)
    // Written for an empty table too, so that a case can tell "mirrored, but without rows" from
    // "not mirrored".
    await writeSyncMeta(`snapshot_seeded_${table}`, '1')
    await writeSyncMeta(`snapshot_since_${table}`, '')
  }
  return import('./index')
}

/**
 * The rows differ on purpose: one has only a user_id, one has left, and one gives his group as
 * text. Group 5 has two employed members, 2 and 4.
 */
const people = [
  { id: 1, name: '王老板', phone: '138', group_id: null },
  { user_id: 2, name: '张三', group_id: 5, monthly_salary: '4000.00' },
  { id: 3, name: '李四', group_id: 5, status: 'left' },
  { id: 4, name: '陈一', group_id: '5', status: 'active' },
]
const groups = [{ id: 5, name: '冲压组', leader_id: 2 }]
/**
 * The first row has no work_date, the second names its product without an id, and the third has
 * ids as text and a time within its work_date.
 */
const output = [
  { id: 1, user_id: 1, product_id: 7, created_at: '2026-03-01 08:00' },
  { id: 2, user_id: 2, product_name: '垫片', work_date: '2026-03-02', created_at: '2026-03-02 08:00' },
  { id: 3, user_id: '2', product_id: '7', work_date: '2026-03-03T10:00', created_at: '2026-03-03 08:00' },
]
const products = [
  { id: 7, name: '法兰' },
  { id: 8, name: '停产', status: 'inactive' },
]
/**
 * The id is the month's last digit times ten plus the user: February gives 2 * 10 + 2 = 22 for
 * user 2.
 */
const wages = ['2026-01', '2026-02', '2026-03'].flatMap((salary_month) =>
  [1, 2].map((user_id) => ({ id: Number(salary_month.slice(-1)) * 10 + user_id, user_id, salary_month })),
)
/**
 * Number 7 is found only among the products, 9 only among the materials, and 99 in neither.
 */
const stock = [
  { warehouse_id: 1, material_id: 7 },
  { warehouse_id: 2, material_id: 9 },
  { warehouse_id: 2, material_id: 99 },
]
const stores = [
  { id: 1, name: '一号库' },
  { id: 2, name: '二号库', status: 0 },
]
const materials = [
  { id: 9, name: '钢板', spec: 'Q235', unit: 'kg', status: 1 },
  { id: 10, name: '铜线', status: 'deleted' },
]

const notices = [
  { id: 1, title: '高温作息', target_all: 1, sender_id: 1, created_at: '2026-03-01 08:00' },
  { id: 2, title: '冲床保养', target_all: 0, sender_id: 1, created_at: '2026-03-02 08:00' },
  { id: 3, title: '包装组盘点', target_all: 0, sender_id: 1, created_at: '2026-03-03 08:00' },
]
const noticeTeams = [
  { announcement_id: 2, group_id: 5 },
  { announcement_id: 3, group_id: 6 },
]

/**
 * March has one fine, stored as the text '20.10'. The fine of 50 belongs to February and must stay
 * out of March's totals.
 */
const days = [
  { id: 1, user_id: 4, punch_date: '2026-03-04', status: 'late', fine_amount: '20.10', username: '陈一' },
  { id: 2, user_id: 2, punch_date: '2026-03-05', status: 'normal', fine_amount: 0 },
  { id: 3, user_id: 2, punch_date: '2026-02-28', status: 'absent', fine_amount: 50 },
]
/**
 * All have the same creation time, so only the id can order them. Request 9 belongs to user 4, the
 * others to user 2.
 */
const advances = [9, 10, 11].map((id) => ({
  id,
  user_id: id === 9 ? 4 : 2,
  amount: 300,
  status: id === 11 ? 'rejected' : 'pending',
  created_at: '2026-03-05 08:00:00',
}))

interface Case {
  it: string
  tables: Tables
  /**
   * Without it, the case runs as user 1 with the role of boss.
   */
  user?: { id: number; role: string }
  read: (reads: typeof Reads) => Promise<unknown>
  /** The expected list from the mirror; if missing, the service must be asked. */
  expected?: unknown
}

const CASES: Case[] = [
  {
    it: 'shows the boss all output, latest first, with the names of products and people',
    tables: { factory_records: output, factory_products: products, factory_users: people },
    // The total stays 3 although the page holds two rows. Row 3 finds its product's name although
    // its product_id is the text '7'.
    read: (reads) => reads.records({ pageSize: 2 }, load),
    expected: {
      list: [
        { id: 3, product_name: '法兰', user_name: '张三' },
        { id: 2, product_name: '垫片' },
      ],
      total: 3,
      source: 'local',
    },
  },
  {
    it: 'shows a manager all output in the mirror',
    tables: { factory_records: output, factory_products: products },
    user: { id: 9, role: 'inspector' },
    // Both filters must match loosely: the row has the user id as text, and its work_date goes on
    // with T10:00.
    read: (reads) => reads.records({ user_id: 2, work_date: '2026-03-03' }, load),
    expected: { list: [{ id: 3 }], total: 1 },
  },
  {
    it: 'asks the service for a day without output in the mirror',
    tables: { factory_records: output, factory_products: products },
    // No rows for a day may only mean that the mirror lacks them, so an empty list isn't shown as
    // the answer.
    read: (reads) => reads.records({ work_date: '2026-03-09' }, load),
  },
  {
    it: 'sorts output of the same second by id, highest first',
    tables: {
      factory_records: [9, 11, 10].map((id) => ({
        id,
        product_name: '垫片',
        created_at: '2026-03-01 08:00',
      })),
    },
    // Ids are compared as numbers here; as text, 9 would come first.
    read: (reads) => reads.records({}, load),
    expected: { list: [{ id: 11 }, { id: 10 }, { id: 9 }] },
  },
  {
    it: 'asks the service for output if a product’s name is unknown',
    tables: { factory_records: output },
    read: (reads) => reads.records({}, load),
  },
  {
    it: 'asks the service for the output of one product',
    tables: { factory_records: output, factory_products: products },
    // The mirror has matching rows, but this filter is left to the service.
    read: (reads) => reads.records({ product_id: 7 }, load),
  },
  {
    it: 'shows finance every wage statement, page by page',
    tables: { factory_salaries: wages, factory_users: people },
    user: { id: 3, role: 'finance' },
    // Latest first, the six ids are 32, 31, 22, 21, 12, 11. The first page of four ends with 21,
    // which leaves 12 and 11.
    read: (reads) => reads.salaries({ page: 2, pageSize: 4 }, load),
    expected: { list: [{ id: 12, name: '张三' }, { id: 11 }], total: 6 },
  },
  {
    it: 'shows workers their own statement without a staff list',
    tables: { factory_salaries: wages.filter(({ user_id }) => user_id === 2) },
    user: { id: 2, role: 'worker' },
    // Names aren't demanded here: the mirror answers although no factory_users table was written.
    read: (reads) => reads.salaries({ month: '2026-02' }, load),
    expected: { list: [{ id: 22 }], total: 1 },
  },
  {
    it: 'asks the service for a month without statements in the mirror',
    tables: { factory_salaries: wages, factory_users: people },
    user: { id: 3, role: 'director' },
    read: (reads) => reads.salaries({ month: '2026-04' }, load),
  },
  {
    it: 'lists the employed members of a group, the leader first',
    tables: { work_groups: groups, factory_users: people, group_members: [] },
    // The membership table is empty, so the members come from the group_id of the staff rows. The
    // group is asked for as text, person 3 is left out because he has left, and monthly_salary
    // comes back as base_salary.
    read: (reads) => reads.groupMembers('5', load),
    expected: {
      group: { id: 5, name: '冲压组', leader_id: 2 },
      members: [
        { id: 2, name: '张三', base_salary: '4000.00', is_leader: 1 },
        { id: 4, name: '陈一', is_leader: 0 },
      ],
      source: 'local',
    },
  },
  {
    it: 'uses the membership table if no staff member names the group',
    tables: {
      work_groups: [{ id: 6, name: '装配组' }],
      factory_users: people,
      group_members: [1, 1, 88].map((user_id) => ({ group_id: 6, user_id })),
    },
    // Person 1 has two memberships but is listed once, and 88 drops out because he isn't on the
    // staff list. An expected array must match in length, so one entry proves both.
    read: (reads) => reads.groupMembers(6, load),
    expected: { members: [{ id: 1 }] },
  },
  {
    it: 'asks the service for an unknown group',
    tables: { work_groups: groups, factory_users: people, group_members: [] },
    read: (reads) => reads.groupMembers(77, load),
  },
  {
    it: 'names stock by its material, else its product, else its number',
    tables: { inventory: stock, warehouses: stores, materials, factory_products: products },
    // The second warehouse is out of use, yet its stock is listed. Stock that neither table knows
    // counts as a material and is named by its number.
    read: (reads) => reads.inventory({}, load),
    expected: {
      list: [
        { item_name: '法兰', item_type: 'product', warehouse_name: '一号库' },
        { item_name: '钢板', item_type: 'material', item_spec: 'Q235', item_unit: 'kg' },
        { item_name: '物料#99', item_type: 'material' },
      ],
    },
  },
  {
    it: 'filters stock by keyword and warehouse',
    tables: { inventory: stock, warehouses: stores, materials, factory_products: [] },
    // The keyword finds the spec 'Q235' whatever the case of its letters, and 'all' excludes no
    // type. The same rows are also returned under the name `inventory`.
    read: (reads) => reads.inventory({ warehouse_id: '2', type: 'all', keyword: 'q2' }, load),
    expected: { inventory: [{ material_id: 9 }] },
  },
  {
    it: 'asks the service for stock if a warehouse is unknown',
    tables: { inventory: [{ warehouse_id: 3, material_id: 9 }], warehouses: stores, materials },
    read: (reads) => reads.inventory({}, load),
  },
  {
    it: 'lists materials in use, also if their state is a number',
    tables: { materials, inventory: stock },
    // Material 9 has the state 1 and stays; material 10 is marked as deleted and goes.
    read: (reads) => reads.inventoryMaterials({ warehouse_id: 2 }, load),
    expected: { list: [{ id: 9 }], total: 1 },
  },
  {
    it: 'asks the service for materials out of use',
    tables: { materials },
    read: (reads) => reads.inventoryMaterials({ status: 'inactive' }, load),
  },
  {
    it: 'leaves out warehouses that are out of use',
    tables: { warehouses: stores },
    read: (reads) => reads.warehouses(load),
    expected: { list: [{ id: 1 }], warehouses: [{ id: 1 }] },
  },
  {
    it: 'lists system roles first, with their rights as lists',
    tables: {
      factory_roles: [
        { id: 12, name: '质检', permissions: '["quality.read"]' },
        { id: 1, name: '老板', permissions: ['*'], is_system: 1 },
      ],
    },
    // The system role comes first although it is stored second. Permissions stored as JSON text
    // are returned as a list, and fields that a role lacks get defaults.
    read: (reads) => reads.getRoles(load),
    expected: [
      { id: 1, permissions: ['*'] },
      { id: 12, permissions: ['quality.read'], tarvik_permissions: [], is_system: 0 },
    ],
  },
  {
    it: 'names workers and groups of secondments, and counts the filtered ones',
    tables: {
      secondment_records: [
        {
          id: 1,
          user_id: 2,
          to_group_id: 5,
          start_date: '2026-03-01',
          status: 'active',
          wage_bearer: 'target',
        },
        { id: 2, user_id: 2, start_date: '2026-03-01', status: 'ended' },
      ],
      work_groups: groups,
      factory_users: people,
    },
    // The total is 1 because it is counted after the filter. Two fields come back under other
    // names: wage_bearer as cost_bearer, and the group from to_group_id as target_group_name.
    read: (reads) => reads.secondments({ status: 'active' }, load),
    expected: {
      list: [{ id: 1, worker_name: '张三', target_group_name: '冲压组', cost_bearer: 'target' }],
      total: 1,
    },
  },
  {
    it: 'asks the service for secondments if the mirror has none',
    tables: { secondment_records: [], work_groups: groups, factory_users: people },
    // The table is marked as mirrored but has no rows, and that isn't enough to answer with an
    // empty list.
    read: (reads) => reads.secondments({ page: 2 }, load),
  },
  {
    it: 'returns a month’s budgets in yuan',
    tables: {
      factory_budgets: [
        { id: 1, category: 'b', period: '2026-03', amount_cents: 12345 },
        { id: 2, category: 'a', period: '2026-03-01', amount: '7' },
        { id: 3, category: 'c', period: '2026-02', amount: 1 },
      ],
    },
    // Cents are divided by 100, so 12345 becomes 123.45, while `amount` is already in yuan. A
    // period given as a whole day counts for its month, and the categories order the list, a
    // before b.
    read: (reads) => reads.factoryBudgets({ period: '2026-03' }, load),
    expected: {
      period: '2026-03',
      list: [
        { id: 2, amount: 7 },
        { id: 1, amount: 123.45 },
      ],
    },
  },
  {
    it: 'lists all active sales, latest first',
    tables: {
      factory_sales: [
        { id: 1, sale_date: '2026-03-01' },
        { id: 2, sale_date: '2026-03-02', status: 'active' },
        { id: 3, sale_date: '2026-03-03', status: 'reversed' },
      ],
    },
    // A sale without a status counts as active; only the reversed one is left out.
    read: (reads) => reads.sales({}, load),
    expected: { list: [{ id: 2 }, { id: 1 }], total: 2 },
  },
  {
    it: 'asks the service if a purchase lacks its product',
    tables: { factory_purchases: [{ id: 1, purchase_date: '2026-03-01' }] },
    read: (reads) => reads.purchases({}, load),
  },
  {
    it: 'asks the service if the query demands it',
    tables: { factory_sales: [{ id: 1, sale_date: '2026-03-01' }] },
    // The mirror could answer this, so only forceApi can be what leads to the service.
    read: (reads) => reads.sales({ forceApi: true }, load),
  },
  {
    it: 'shows workers the announcements of their team with the author’s name',
    user: { id: 2, role: 'worker' },
    tables: { announcements: notices, announcement_groups: noticeTeams, factory_users: people },
    // User 2 is in group 5, so he gets notice 2 and notice 1, which is for everybody. Notice 3 is
    // for group 6 only.
    read: (reads) => reads.announcements({}, load),
    expected: { list: [{ id: 2, creator_name: '王老板' }, { id: 1 }], total: 2 },
  },
  {
    it: 'shows the boss everybody’s attendance with the totals of the month',
    tables: { attendance_records: days, factory_users: people },
    // A whole day is accepted as the month. The page holds one row, but the total and the stats
    // cover both March rows, which is why the late day and its fine of 20.1 appear.
    read: (reads) => reads.allAttendance({ month: '2026-03-15', pageSize: 1 }, load),
    expected: {
      list: [{ id: 2, username: '张三' }],
      total: 2,
      stats: { normal_days: 1, late_days: 1, total_fines: 20.1 },
    },
  },
  {
    it: 'shows the user name of people without a name',
    tables: { attendance_records: days, factory_users: [{ user_id: 2, username: 'zhangsan' }] },
    // Person 4 isn't on this staff list, which does no harm: his row brings its own user name.
    read: (reads) => reads.allAttendance({ month: '2026-03', pageSize: 1 }, load),
    expected: { list: [{ id: 2, username: 'zhangsan' }] },
  },
  {
    it: 'asks the service for everybody’s attendance unless the user is the boss',
    user: { id: 9, role: 'manager' },
    tables: { attendance_records: days, factory_users: people },
    read: (reads) => reads.allAttendance({ month: '2026-03' }, load),
  },
  {
    it: 'asks the service for attendance if a person’s name is unknown',
    tables: { attendance_records: days, factory_users: [] },
    // Row 2 has no user name of its own, so without staff nothing can name it, and the whole
    // question goes to the service.
    read: (reads) => reads.allAttendance({ month: '2026-03' }, load),
  },
  {
    it: 'shows the boss only his own attendance, even if he has none',
    tables: { attendance_records: days },
    // Unlike an unnamed row, having no rows of one's own is a valid answer as long as the mirror
    // has the month.
    read: (reads) => reads.ownAttendance('2026-03', load),
    expected: { list: [], total: 0, source: 'local' },
  },
  {
    it: 'shows finance all requests for advances, latest first',
    user: { id: 9, role: 'finance' },
    tables: { factory_borrowing_requests: advances, factory_users: people },
    // Request 11 is rejected and drops out; 10 comes before 9 by its id.
    read: (reads) => reads.advances({ status: 'pending' }, load),
    expected: { list: [{ id: 10, user_name: '张三' }, { id: 9 }], total: 2 },
  },
  {
    it: 'shows workers only their own requests',
    user: { id: 4, role: 'worker' },
    tables: { factory_borrowing_requests: advances },
    read: (reads) => reads.advances({}, load),
    expected: { list: [{ id: 9 }], total: 1 },
  },
  {
    it: 'shows the boss only his own requests in his personal list',
    tables: { factory_borrowing_requests: advances },
    // User 1 has made no request. The empty list comes from the mirror, and the role of boss
    // doesn't widen it to the requests of others.
    read: (reads) => reads.ownAdvances({}, load),
    expected: { list: [], total: 0, source: 'local' },
  },
  {
    it: 'asks the service for announcements if a title is missing',
    tables: { announcements: [{ id: 1 }], announcement_groups: [], factory_users: people },
    read: (reads) => reads.announcements({}, load),
  },
]

it.each(CASES)('$it', async ({ tables, user, read, expected }) => {
  const response = await read(await openWith(tables, user))
  // Compares only the fields that a case names, but arrays must have exactly the expected length,
  // so a surplus row fails.
  if (expected) expect(response).toMatchObject(expected)
  else expect(response).toBe(SERVICE)
})

it('asks the service for every list and opens no database when the mirror is off', async () => {
  const reads = await openWith({ warehouses: stores })
  await world.openPage()
  // Set after the table has been mirrored, so that the switch alone, and not a lack of rows, sends
  // the question to the service.
  localStorage.setItem('tlx_force_online', '1')
  world.breakDatabase(true)
  expect(await reads.warehouses(load)).toBe(SERVICE)
  // Null means that the mirror gives no answer, which an empty list would not say.
  expect(await (await import('./local')).readLocalTable('warehouses')).toBeNull()
  expect(console.warn).not.toHaveBeenCalled()
})

it('uses a partly mirrored table only for the days that it contains', async () => {
  const { records } = await openWith({ factory_records: output.slice(1), factory_products: products })
  const { writeSyncMeta } = await import('../syncMeta')
  // Replaces the mark that openWith wrote: the table now starts on 2 March, and the row of 1 March
  // was never stored.
  await writeSyncMeta('snapshot_since_factory_records', '2026-03-02')
  expect(await records({ work_date: '2026-03-03' }, load)).toMatchObject({ list: [{ id: 3 }], total: 1 })
  expect(await records({ work_date: '2026-03-01' }, load)).toBe(SERVICE)
  // Without a day the question is about the whole table, of which the mirror has only a part.
  expect(await records({}, load)).toBe(SERVICE)
})

it('loads only one page of a table that is too large for the device', async () => {
  const { records } = await openWith({ factory_products: products })
  // The snapshot reply says that more rows follow and that its rows start on a certain day.
  // Requests to other addresses get no rows.
  const fetched = vi.fn(async (address: string) =>
    Response.json({
      code: 0,
      data: address.includes('snapshot')
        ? { rows: [{ id: 5 }], next_after_id: 5, has_more: true, since_day: '2026-11-01' }
        : { rows: [] },
    }),
  )
  vi.stubGlobal('fetch', fetched)
  // The table was never mirrored here, so reading it starts the snapshot. Repeating the read shows
  // that neither the promised next page nor the first one again is requested.
  for (let time = 0; time < 3; time++) expect(await records({}, load)).toBe(SERVICE)
  expect(fetched.mock.calls.filter(([address]) => address.includes('snapshot'))).toHaveLength(1)
})
