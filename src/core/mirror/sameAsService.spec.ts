import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest'
import { demoPassword } from '../../../service/settings'
import { type AskAs, tryService } from '../../../service/tryService'
import { monthOf, todayIsoDate } from '../format/dates'
import { testWorld } from '../outbox/testWorld'

/**
 * Puts the same questions to a phone's copy and to the service, while others write beside it. A list that shows another
 * person's wages, hides a day's work or has a row on no page is found here, whichever list it is.
 */

const PEOPLE = { boss: '13800000002', manager: '13800000004', finance: '13800000005', worker: '13800000003' }
type Who = keyof typeof PEOPLE

const service = tryService()
afterAll(() => service.close())

let world: ReturnType<typeof testWorld>
beforeEach(() => {
  world = testWorld({ native: true })
  vi.stubGlobal('fetch', (address: string, init: RequestInit) => {
    const { pathname, search } = new URL(address, 'http://localhost')
    return service.fetch(new Request(`http://localhost${pathname}${search}`, init))
  })
})
afterEach(() => world.end())

/** What the lists of the application ask for. */
async function questionsOfPage() {
  const { factoryApi } = await import('../api/factory')
  const { attendanceApi, staffApi } = await import('../api/factory/people')
  const { factoryBorrowingApi } = await import('../api/factory/pay')
  const { announceApi } = await import('../api/factory/office')
  const store = (await import('../stores/factory')).useFactoryStore()
  const month = monthOf()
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
    materials: () => factoryApi.inventoryMaterials(),
    warehouses: () => factoryApi.warehouses(),
    purchases: everyPage((page) => store.fetchPurchases({ ...page })),
    sales: everyPage((page) => store.fetchSales({ ...page })),
    'own attendance': () => attendanceApi.records(month),
    attendance: everyPage((page) => attendanceApi.allRecords({ ...page, month })),
    advances: everyPage(factoryBorrowingApi.list),
    'waiting advances': everyPage((page) => factoryBorrowingApi.list({ ...page, status: 'pending' })),
    'own advances': everyPage(factoryBorrowingApi.myList),
    announcements: everyPage(announceApi.list),
  }
}

const sessions: Partial<Record<Who, { token: string; user: Record<string, unknown> }>> = {}

/** Starts the application on the phone of this person, which keeps its copy from one start to the next. */
async function startAs(who: Who) {
  const signIn = () =>
    service.request('POST', '/independent/login-by-id', { id: PEOPLE[who], password: demoPassword() })
  const { token, user } = (sessions[who] ??= (await signIn()).data)
  world.signIn(String(user.id), Number(user.factory_id))
  localStorage.setItem('token', token)
  localStorage.setItem('userInfo', JSON.stringify(user))
  localStorage.setItem('factoryInfo', JSON.stringify({ id: user.factory_id, role: user.factory_role }))
  localStorage.setItem('context', 'factory')
  await world.openPage()
  const { createPinia, setActivePinia } = await import('pinia')
  setActivePinia(createPinia())
  await (await import('./sync')).runNativeSync()
  return questionsOfPage()
}

type Rows = Record<string, unknown>[]
const rowsOf = (answer: unknown): Rows =>
  Array.isArray(answer) ? answer : ((Object(answer) as { list?: Rows }).list ?? [])

/** A list from the phone may leave fields out that its screens don't show; those that it has are the service's. */
function differences(here: unknown, there: unknown): unknown[] {
  const [own, others] = [rowsOf(here), rowsOf(there)]
  const ids = (rows: Rows) => rows.map(({ id }) => id)
  if (String(ids(own)) !== String(ids(others))) return [ids(own), ids(others)]
  const told = (value: unknown) => JSON.stringify(value ?? null)
  return own.flatMap((row, place) =>
    Object.keys(row)
      .filter((field) => told(row[field]) !== told(others[place]![field]))
      .map((field) => [row.id, field, row[field], others[place]![field]]),
  )
}

function sumsOf(answer: unknown): unknown {
  const { total, stats, pages } = Object(answer) as Record<string, unknown>
  return Array.isArray(pages) ? pages.map(sumsOf) : [total, stats]
}

/** What this person's phone shows otherwise than the service would; and how many lists it answered by itself. */
async function compareAll(who: Who) {
  const questions = await startAs(who)
  const faults: unknown[] = []
  let fromHere = 0
  for (const [name, ask] of Object.entries(questions)) {
    const answer = () => ask().catch((failure: Error) => failure.message)
    const here = await answer()
    localStorage.setItem('tlx_force_online', '1')
    const there = await answer()
    localStorage.removeItem('tlx_force_online')
    const found = differences(here, there)
    const isCounted = ['total', 'pages'].some((field) => field in Object(here))
    if (!found.length && isCounted && JSON.stringify(sumsOf(here)) !== JSON.stringify(sumsOf(there)))
      found.push(sumsOf(here), sumsOf(there))
    if (found.length) faults.push([who, name, ...found.slice(0, 6)])
    if (JSON.stringify(here)?.includes('"source":"local"')) fromHere++
  }
  expect(faults).toEqual([])
  return fromHere
}

it('a phone’s lists are those of the service, whoever has it and whatever others do meanwhile', async () => {
  const boss: AskAs = await service.as(PEOPLE.boss)
  const add = async (path: string, body: object) =>
    (await boss('POST', path, { ...body })).data as { id: number }
  const staff = (await boss('GET', '/factory/staff')).data.list as {
    id: number
    phone: string
    group_id: number
  }[]
  const idOf = (who: Who) => staff.find(({ phone }) => phone === PEOPLE[who])!.id
  const worker = staff.find(({ phone }) => phone === PEOPLE.worker)!
  const [team, other] = [...new Set(staff.flatMap(({ group_id }) => group_id || []))] as [number, number]
  const charge = (...group_ids: number[]) =>
    boss('PUT', `/factory/roles/users/${idOf('manager')}/scopes`, { group_ids })
  await charge(team)

  const people = Object.keys(PEOPLE) as Who[]
  for (const who of people) expect(await compareAll(who)).toBeGreaterThan(5)

  const [mate, newcomer] = [team, other].map((id) => staff.findLast(({ group_id }) => group_id === id)!)
  const [product] = (await boss('GET', '/factory/products?status=active&product_type=finished')).data.list
  const report = (person: number, quantity: number) =>
    add('/factory/records', { product_id: product.id, quantity, reported_for_user_id: person })
  const [first, second] = [
    await report(mate!.id, 10),
    await report(newcomer!.id, 20),
    await report(worker.id, 30),
  ]
  await boss('PUT', `/factory/records/${first!.id}`, { quantity: 11 })
  await boss('DELETE', `/factory/records/${second!.id}`, { reason: '报错' })
  await boss('POST', `/factory/staff/${mate!.id}/transfer`, { toGroupId: other })
  await boss('POST', `/factory/staff/${newcomer!.id}/transfer`, { toGroupId: team })
  await boss('PUT', `/factory/staff/${newcomer!.id}`, { name: '改了名' })
  await boss('PUT', `/factory/groups/${team}`, { name: '改名组' })
  await boss('PUT', `/factory/products/${product.id}`, { name: '改名件', unit_price: 9.99 })
  await add('/factory/staff', { name: '刚来的' })
  await boss(
    'DELETE',
    `/factory/staff/${staff.findLast(({ id }) => ![mate!.id, newcomer!.id].includes(id))!.id}`,
    {},
  )
  await add('/factory/announce', { title: '改期', content: '明天休息', target_all: true })
  for (const who of people) await compareAll(who)

  await charge(other)
  await boss('PUT', `/factory/role-packs/individual/${idOf('finance')}`, {
    removed: ['payroll.review', 'sales.read'],
  })
  for (const who of people) await compareAll(who)
}, 120_000)
