/*
 * Loads each list twice, from the phone's mirror and straight from the service, and expects equal
 * rows, totals and statistics. A stubbed `fetch` passes the application's requests to a test
 * service in the same process, or drops those whose path matches `lost`. `startAs` signs a role
 * in, opens the page and syncs, and `compareAll` does the comparison on the lists it returns. The
 * later tests use the same start to check saved entries, the marking of old copies and the payment
 * of wages without a connection. The service and the sessions last for all tests, so changes made
 * by one test remain for the next.
 */
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest'
import { demoPassword } from '../../../service/settings'
import type { Fields } from '../../../service/database'
import { createTestService } from '../../../service/testService'
import { monthOf, todayIsoDate } from '../format/dates'
import type { StaffMember } from '../model/people/staff'
import { testWorld } from '../outbox/testWorld'

/**
 * Compares all lists of a phone's mirror with those of the service, while other users make changes. Finds
 * lists that show another person's wages, lack a day's work or have a row on no page.
 */

const PEOPLE = { boss: '13800000002', manager: '13800000004', finance: '13800000005', worker: '13800000003' }
type Role = keyof typeof PEOPLE

const service = createTestService()
afterAll(() => service.close())

let world: ReturnType<typeof testWorld>
/** URLs whose requests get lost. */
let lost = /^$/
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  // A URL's pathname is at least `/`, so this pattern for an empty text loses nothing.
  lost = /^$/
  world = testWorld({ native: true })
  // Takes relative and absolute addresses alike, since only path and query are kept. `lost` is
  // tested on the path without its query. The `TypeError` is what a real `fetch` rejects with when
  // the network fails.
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    const { pathname, search } = new URL(address, 'http://localhost')
    if (lost.test(pathname)) throw new TypeError('Failed to fetch')
    return service.fetch(new Request(`http://localhost${pathname}${search}`, init))
  })
})
afterEach(() => world.end())

/** The application's lists, each with the function that loads it. */
async function listsOfPage() {
  // Imported here and not at the top, so that these modules first load after `fetch` is stubbed
  // and `startAs` has stored the session.
  const { factoryApi } = await import('../api/factory')
  const { attendanceApi, staffApi } = await import('../api/factory/people')
  const { advancesApi } = await import('../api/factory/pay')
  const { announceApi } = await import('../api/factory/office')
  const store = (await import('../stores/factory')).useFactoryStore()
  const month = monthOf()
  // Reads four pages of 15 in turn and joins their rows, so a row that falls between two pages
  // shows up as a difference. With 40 rows the pages hold 15, 15, 10 and 0. `pages` keeps the
  // single responses for `sumsOf`.
  const everyPage = (read: (page: { page: number; pageSize: number }) => Promise<unknown>) => async () => {
    const pages = []
    for (const page of [1, 2, 3, 4]) pages.push(await read({ page, pageSize: 15 }))
    return { list: pages.flatMap((page) => (page as { list: object[] }).list), pages }
  }
  return {
    staff: () => store.fetchStaff(),
    'staff by the page': everyPage((page) => store.fetchStaff({ ...page })),
    groups: () => factoryApi.groups(),
    teams: () => staffApi.getGroups(),
    'people of a team': async () => {
      const teams = rowsOf(await staffApi.getGroups())
      // `Promise.all` returns the teams in the order asked, which matters because `differences`
      // compares rows by place.
      const people = await Promise.all(teams.map(({ id }) => factoryApi.groupMembers(Number(id))))
      return people.flatMap(({ members }) => members)
    },
    roles: () => staffApi.getRoles(),
    products: () => store.fetchProducts(),
    records: everyPage((page) => store.fetchRecords({ ...page })),
    'records of today': () => store.fetchRecords({ work_date: todayIsoDate(), pageSize: 100 }),
    'records of a month': () => store.fetchRecords({ month, pageSize: 100 }),
    'wages of a month': () => factoryApi.salaries({ month }),
    wages: everyPage(factoryApi.salaries),
    secondments: everyPage(factoryApi.secondments),
    budgets: () => factoryApi.factoryBudgets(),
    stock: () => factoryApi.inventory(),
    'products in stock': () => factoryApi.inventory({ type: 'product', keyword: '合页' }),
    materials: () => factoryApi.inventoryMaterials(),
    warehouses: () => factoryApi.warehouses(),
    purchases: everyPage((page) => store.fetchPurchases({ ...page })),
    sales: everyPage((page) => store.fetchSales({ ...page })),
    'own attendance': () => attendanceApi.records(month),
    attendance: everyPage((page) => attendanceApi.allRecords({ ...page, month })),
    advances: everyPage(advancesApi.list),
    'waiting advances': everyPage((page) => advancesApi.list({ ...page, status: 'pending' })),
    'own advances': everyPage(advancesApi.myList),
    announcements: everyPage(announceApi.list),
    'who has read them': async () => {
      const { list } = await announceApi.list({ page: 1, pageSize: 5 })
      return Promise.all(list.map(({ id }) => announceApi.readStats(id)))
    },
  }
}

const sessions: Partial<Record<Role, { token: string; user: Record<string, unknown> }>> = {}

/** Starts the application on this user's phone, which keeps its mirror from one start to the next. */
async function startAs(role: Role) {
  const signIn = () =>
    service.request('POST', '/independent/login-by-id', { id: PEOPLE[role], password: demoPassword() })
  // Signs in once for each role and reuses the token at later starts. The request goes to the
  // service directly and not through `fetch`, so it succeeds whatever `lost` holds.
  const { token, user } = (sessions[role] ??= (await signIn()).data)
  world.signIn(String(user.id), Number(user.factory_id))
  localStorage.setItem('token', token)
  localStorage.setItem('userInfo', JSON.stringify(user))
  localStorage.setItem('factoryInfo', JSON.stringify({ id: user.factory_id, role: user.factory_role }))
  localStorage.setItem('context', 'factory')
  await world.openPage()
  // Awaited so that the lists are loaded after the sync has ended, not while it is filling the
  // mirror.
  await (await import('./sync')).runNativeSync()
  return listsOfPage()
}

type Rows = Record<string, unknown>[]
/**
 * `Object` lets null or a failure message pass without an error: they have no `list` and so give
 * no rows.
 */
const rowsOf = (response: unknown): Rows =>
  Array.isArray(response) ? response : ((Object(response) as { list?: Rows }).list ?? [])

/** Fields that aren't compared in lists. The readers of an announcement are compared separately. */
const NOT_SHOWN = ['source', 'is_read', 'read_count', 'total_target_count']

/** The differences between two lists. Rows of the phone may lack fields that its screens don't show. */
function differences(fromMirror: unknown, fromService: unknown): unknown[] {
  const [own, others] = [rowsOf(fromMirror), rowsOf(fromService)]
  const ids = (rows: Rows) => rows.map(({ id }) => id)
  // Order counts: ids 3, 1 against 1, 3 end the comparison here, with both id lists as the result.
  // With equal ids, rows are compared place by place, over the fields of the phone's row. Quantity
  // 10 against 11 in row 7 gives `[7, 'quantity', 10, 11]`, while a field that is undefined on one
  // side and null on the other counts as equal.
  if (String(ids(own)) !== String(ids(others))) return [ids(own), ids(others)]
  const asText = (value: unknown) => JSON.stringify(value ?? null)
  return own.flatMap((row, place) =>
    Object.keys(row)
      .filter((field) => !NOT_SHOWN.includes(field) && asText(row[field]) !== asText(others[place]![field]))
      .map((field) => [row.id, field, row[field], others[place]![field]]),
  )
}

function sumsOf(response: unknown): unknown {
  const { total, stats, pages } = Object(response) as Record<string, unknown>
  // A list read by the page gives one pair of total and statistics for each page, any other list a
  // single pair.
  return Array.isArray(pages) ? pages.map(sumsOf) : [total, stats]
}

/** Expects the phone's lists to equal the service's, and returns how many came from the mirror. */
async function compareAll(role: Role) {
  const lists = await startAs(role)
  const faults: unknown[] = []
  let mirroredLists = 0
  for (const [name, load] of Object.entries(lists)) {
    // A failure becomes its message, so that one list which a role can't load doesn't end the
    // comparison of the others.
    const response = () => load().catch((failure: Error) => failure.message)
    const fromMirror = await response()
    // The flag makes the second load skip the mirror. It is removed before the next list, which
    // would otherwise not be read from the mirror either.
    localStorage.setItem('tlx_force_online', '1')
    const fromService = await response()
    localStorage.removeItem('tlx_force_online')
    const found = differences(fromMirror, fromService)
    const isCounted = ['total', 'pages'].some((field) => field in Object(fromMirror))
    if (
      !found.length &&
      isCounted &&
      JSON.stringify(sumsOf(fromMirror)) !== JSON.stringify(sumsOf(fromService))
    )
      found.push(sumsOf(fromMirror), sumsOf(fromService))
    if (found.length) faults.push([role, name, ...found.slice(0, 6)])
    // Rows or responses from the mirror carry this mark, which is why `source` is among the fields
    // not compared. A list counts once, however many of its pages have the mark.
    if (JSON.stringify(fromMirror)?.includes('"source":"local"')) mirroredLists++
  }
  // Checked after the loop, so that a failure shows the differences of all lists at once.
  expect(faults).toEqual([])
  return mirroredLists
}

it('shows the same lists from the mirror as from the service, for every role and after changes by others', async () => {
  const clients = { boss: await service.as(PEOPLE.boss), worker: await service.as(PEOPLE.worker) }
  /** Sends a request from another device. It must succeed, otherwise nothing would be tested. */
  async function sendAs(role: keyof typeof clients, method: string, path: string, body: Fields = {}) {
    const { status, message, data } = await clients[role](method, path, method === 'GET' ? undefined : body)
    // Method and path are on both sides only to name the request when the check fails.
    expect([method, path, status, message]).toEqual([method, path, 200, 'ok'])
    return data
  }
  const staff = (await sendAs('boss', 'GET', '/factory/staff')).list as StaffMember[]
  const idOf = (role: Role) => staff.find(({ phone }) => phone === PEOPLE[role])!.id
  // The first two different teams in the staff list. People without a team are dropped by the
  // empty array.
  const [team, other] = [...new Set(staff.flatMap(({ group_id }) => group_id ?? []))]
  const inCharge = (...group_ids: unknown[]) =>
    sendAs('boss', 'PUT', `/factory/roles/users/${idOf('manager')}/scopes`, { group_ids })
  await inCharge(team)
  const people = Object.keys(PEOPLE) as Role[]
  // Without a minimum, the test would also pass if both loads came from the service and the mirror
  // were never used.
  for (const role of people) expect(await compareAll(role)).toBeGreaterThan(5)

  // Leaves out the worker whose phone is compared, so that the transfers and the deletion below
  // don't touch that account.
  const workersOf = (id: unknown) =>
    staff.filter(({ group_id, phone }) => group_id === id && phone !== PEOPLE.worker)
  const [mate, leaver] = workersOf(team)
  const [newcomer] = workersOf(other)
  const { list: products } = await sendAs(
    'boss',
    'GET',
    '/factory/products?status=active&product_type=finished',
  )
  const report = (person: number, quantity: number) =>
    sendAs('boss', 'POST', '/factory/records', {
      product_id: products[0].id,
      quantity,
      reported_for_user_id: person,
    })
  const [corrected, deleted] = [await report(mate!.id, 10), await report(newcomer!.id, 20)]
  await report(idOf('worker'), 30)
  await sendAs('boss', 'PUT', `/factory/records/${corrected.id}`, { quantity: 11 })
  await sendAs('boss', 'DELETE', `/factory/records/${deleted.id}`, { reason: '报错' })
  // The two people swap teams after work was reported for them, so records and wages must agree
  // for people who have since moved.
  await sendAs('boss', 'POST', `/factory/staff/${mate!.id}/transfer`, { toGroupId: other })
  await sendAs('boss', 'POST', `/factory/staff/${newcomer!.id}/transfer`, { toGroupId: team })
  await sendAs('boss', 'PUT', `/factory/staff/${newcomer!.id}`, { name: '改了名' })
  await sendAs('boss', 'DELETE', `/factory/staff/${leaver!.id}`)
  await sendAs('boss', 'POST', '/factory/staff', { name: '刚来的' })
  await sendAs('boss', 'PUT', `/factory/groups/${team}`, { name: '改名组' })
  // This product is in the records reported above, so existing entries meet a new name and price.
  // The product deleted next isn't used in them.
  await sendAs('boss', 'PUT', `/factory/products/${products[0].id}`, { name: '改名件', unit_price: 9.99 })
  await sendAs('boss', 'DELETE', `/factory/products/${products[1].id}`)
  const advance = await sendAs('worker', 'POST', '/factory/borrowing-requests', { amount: 100 })
  await sendAs('boss', 'POST', `/factory/borrowing-requests/${advance.id}/approve`, { status: 'approved' })
  const sale = { product_name: '门扣', quantity: 3, unit: '个', unit_price: 2 }
  await sendAs('boss', 'POST', '/factory/sales', sale)
  const { list: sales } = await sendAs('boss', 'GET', '/factory/sales')
  await sendAs('boss', 'DELETE', `/factory/sales/${sales[5].id}`)
  const { list: stock } = await sendAs('boss', 'GET', '/factory/inventory')
  const { warehouse_id, material_id } = stock[0]
  await sendAs('boss', 'POST', '/factory/inventory/adjust', { warehouse_id, material_id, quantity: 5 })
  await sendAs('boss', 'POST', '/factory/announce', { title: '改期', content: '明天休息', target_all: true })
  // The phones synced before these changes, so this round shows whether edits, transfers and
  // deletions reach a mirror that already has rows.
  for (const role of people) await compareAll(role)

  // Now the rights change and not the data: the manager gets the other team and finance loses two
  // permissions. Rows that a phone mirrored under its old rights must not stay in its lists if the
  // service no longer shows them.
  await inCharge(other)
  const removed = ['payroll.review', 'sales.read']
  await sendAs('boss', 'PUT', `/factory/role-packs/individual/${idOf('finance')}`, { removed })
  for (const role of people) await compareAll(role)
}, 120_000)

it('lists a saved entry even if the connection is lost right afterwards or the application restarts', async () => {
  async function start() {
    const { 'records of today': load } = await startAs('boss')
    const { factoryApi } = await import('../api/factory')
    const [product] = rowsOf(await factoryApi.products({ status: 'active' }))
    const save = (quantity: number) => factoryApi.submitRecord({ product_id: Number(product!.id), quantity })
    const quantities = async () => rowsOf(await load()).map(({ quantity }) => quantity)
    await load()
    return { save, quantities }
  }
  const first = await start()
  // Loses paths that contain `sync`, while the request that saves the entry gets through. The
  // pattern stays in force during the second start, so that start can't fetch the entry by such a
  // request.
  lost = /sync/
  await first.save(4321)
  expect(await first.quantities()).toContain(4321)
  const { save, quantities } = await start()
  expect(await quantities()).toContain(4321)

  // Only the entry itself reaches the service, so the list must be marked as incomplete.
  lost = /^(?!.*factory\/records$)/
  // The pattern matches paths that don't end in `factory/records`: `/factory/products` is lost,
  // `/factory/records` gets through.
  await save(4322)
  lost = /./
  const { followCopies } = await import('../http/copies')
  const onCopy = vi.fn()
  expect(await followCopies(onCopy, quantities)).toContain(4322)
  expect(onCopy).toHaveBeenLastCalledWith(expect.objectContaining({ isOutdated: true }))
})

it('marks a list as an old copy only until the service responds again', async () => {
  const { products } = await startAs('boss')
  await products()
  const { followCopies } = await import('../http/copies')
  const [onCopy, renew] = [vi.fn(), vi.fn()]
  const start = Date.now()
  const clock = vi.spyOn(Date, 'now')
  lost = /./
  // Past the pause between two checks for changes.
  clock.mockReturnValue(start + 10_000)
  await followCopies(onCopy, products)
  // Polls because the report may come after the list itself has been returned.
  await vi.waitFor(() =>
    expect(onCopy).toHaveBeenLastCalledWith(expect.objectContaining({ isOutdated: false })),
  )

  lost = /^$/
  // Added before the sync, since the event is expected by the time the sync ends.
  window.addEventListener('late-answer', renew, { once: true })
  await (await import('./sync')).runNativeSync({ force: true })
  expect(renew).toHaveBeenCalledOnce()
  // Forgets the reports made while the connection was lost, so that the next check sees new ones
  // only.
  onCopy.mockClear()
  await followCopies(onCopy, products)
  expect(onCopy).not.toHaveBeenCalled()

  // After a failed check, the next one has no pause.
  lost = /./
  clock.mockReturnValue(start + 20_000)
  await followCopies(onCopy, products)
  await vi.waitFor(() =>
    expect(onCopy).toHaveBeenLastCalledWith(expect.objectContaining({ isOutdated: false })),
  )
  lost = /^$/
  // The clock still stands where the failed check left it, so a pause would prevent this check.
  // The report of undefined takes the mark off the list.
  await followCopies(onCopy, products)
  await vi.waitFor(() => expect(onCopy).toHaveBeenLastCalledWith(undefined))
  clock.mockRestore()
})

it('allows paying wages from a new phone after its first confirmation was lost', async () => {
  lost = /verify/
  const { staff } = await startAs('finance')
  await staff()
  const { checkSettlementReady } = await import('../outbox/settlement')
  expect(await checkSettlementReady()).toEqual({ ok: false, reason: 'sync_incomplete' })
  lost = /^$/
  // The same page asks again without a new start, so the first refusal must not be remembered.
  expect(await checkSettlementReady()).toEqual({ ok: true })
})
