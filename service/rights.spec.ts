// @vitest-environment happy-dom
import { afterAll, expect, it, vi } from 'vitest'
import { CATALOGUE, type Right, RIGHTS, rightsOfPages, splitWords } from '@/core/model/people/rights'
import type { FactoryRoleCode } from '@/core/model/user'
import type { Fields } from './database'
import { type TestRequest, createTestService } from './testService'

// The build defines this for the route table.
vi.stubGlobal('RIGHTS_OF_PAGES', rightsOfPages())
/**
 * Static imports run before any other code in a file. These modules need the global from above, so
 * they are loaded here, after it has been set.
 */
const { mayOpenPage } = await import('@/shell/routing/access')
const { appRoutes } = await import('@/shell/routing/routes')

const service = createTestService()
afterAll(() => service.close())

const boss = await service.as('13800000002')
/**
 * The real id has to go into paths below `/factory/:id/`, because a made-up factory would be
 * refused whatever rights the person has.
 */
const { id: factory } = (await boss('GET', '/factory/settings')).data as { id: number }
const staff = (await boss('GET', '/factory/staff?pageSize=100')).data.list as (Fields & { id: number })[]
const pages = new Map(
  appRoutes.find(({ path }) => path === '/factory')!.children!.map(({ path, meta }) => [path, meta!]),
)
/**
 * The rights that can be given to a person, from all groups of the catalogue.
 */
const grantableRights = Object.values(CATALOGUE).flatMap((rows) => Object.keys(rows)) as Right[]

it('all pages and URLs that a right names exist', () => {
  // Collects every wrong name together with its right, so that one run shows them all.
  const missing = Object.entries(RIGHTS).flatMap(([right, row]) => [
    ...[...splitWords(row.pages), ...splitWords(row.ownPages)].filter((page) => !pages.has(page)),
    ...splitWords(row.addresses).filter((word) => {
      const base = word.replace(/\/\*$/, '')
      const isIt = (path: string) => (base === word ? path === word : `${path}/`.startsWith(`${base}/`))
      // Words without a leading slash aren't paths and are skipped. For the others, an endpoint
      // must exist that also lists this right.
      return (
        word.startsWith('/') &&
        !service.endpoints.some(({ path, rights }) => isIt(path) && rights.includes(right as Right))
      )
    }),
  ])
  expect(missing).toEqual([])
})

/** Whether the user may send a request. It contains no data but the user's own id. */
async function isPermitted(
  request: TestRequest,
  id: number,
  { method, path }: { method: string; path: string },
) {
  // The factory's id is filled in first, because the second step turns every remaining parameter
  // into 1. With factory 7, `/factory/:id/x/:row` becomes `/factory/7/x/1`.
  const address = path.replace('/factory/:id/', `/factory/${factory}/`).replace(/:\w+/g, '1')
  // A payslip is a file, so reading it as JSON fails. Access was granted then.
  const payslip = { status: 200, message: '' }
  const { status, message } = await request(
    method,
    `${address}?user_id=${id}`,
    method === 'GET' ? undefined : {},
  ).catch(() => payslip)
  // Other errors, such as a missing row or an incomplete body, arise only once access has been
  // granted, so they count as permitted. A 500 doesn't.
  return status !== 500 && message !== '没有权限进行此操作'
}

it.each([
  ['worker', '13800000003'],
  ['leader', '13900000110'],
  ['manager', '13800000004'],
] as const)('a %s can use the pages and URLs of a right with it, but not without it', async (role, phone) => {
  const { id } = staff.find((person) => person.phone === phone)!
  // The role decides which pack the person has, so it is set before the pack is read and removed.
  await boss('PUT', `/factory/staff/${id}`, { role })
  const person = await service.as(phone)
  const pack = (await boss('GET', `/factory/role-packs/effective/${id}`)).data.pack_capabilities as Right[]
  await boss('PUT', `/factory/role-packs/individual/${id}`, { removed: pack })
  const give = (...permissions: Right[]) => boss('POST', `/factory/permissions/${id}`, { permissions })

  // Loads the rights that the person holds at this moment, and returns a test for pages that is
  // bound to them. Call it again after each `give`.
  async function enters() {
    const held = (await person('GET', '/factory/permissions/effective')).data.permissions as Right[]
    const member = {
      userInfo: { factory_role: role as FactoryRoleCode },
      factoryInfo: null,
      isBoss: false,
      leadsTeamsOnly: false,
      teamRights: [],
      hasFactory: true,
      hasPermission: (right: Right) => held.includes(right),
      lacks: (right: Right) => !held.includes(right),
    }
    return (page: string) => mayOpenPage(pages.get(page)!, member)
  }

  const endpoints = service.endpoints.filter(({ rights }) =>
    rights.some((right) => grantableRights.includes(right)),
  )
  // First pass: the person has no rights from the pack and none have been given yet, so no
  // endpoint and no page may be open.
  const open: string[] = []
  for (const address of endpoints)
    if (await isPermitted(person, id, address)) open.push(`${address.method} ${address.path}`)
  const named = grantableRights.flatMap((right) => splitWords(RIGHTS[right].pages))
  open.push(...named.filter(await enters()))
  expect(open).toEqual([])

  const closed: string[] = []
  // Second pass: with a single right, all its pages and endpoints must open.
  for (const right of grantableRights) {
    await give(right)
    const mayEnter = await enters()
    for (const page of splitWords(RIGHTS[right].pages)) if (!mayEnter(page)) closed.push(`${right}: ${page}`)
    for (const address of endpoints.filter(({ rights }) => rights.includes(right)))
      if (!(await isPermitted(person, id, address)))
        closed.push(`${right}: ${address.method} ${address.path}`)
  }
  expect(closed).toEqual([])
})

/**
 * Writes that every member may send, because they concern the user's own data or only request a result. All
 * others need a right that names them.
 */
const OPEN_TO_MEMBERS = splitWords(`
  /independent/* /user/* /devices/* /family/* /memos/* /borrowing/* /notifications/* /platform-notices/* /promoter/*
  /share/* /tutorial/* /sync/* /vision/* /feedback/* /wecom/* /wechat/* /logs/report /bookkeeping/income /bookkeeping/expense
  /bookkeeping/categories/* /bookkeeping/mark-wage-paid /factory/register /factory/create /factory/leave
  /factory/invite-codes/redeem /factory/staff/employment-invites/* /factory/announce/:id/read
  /factory/staff/batch-get /factory/products/batch-get /factory/price-preview /factory/scan-code/resolve
  /factory/borrowing-requests /factory/dispatch-orders/:id/reject /factory/shift-handovers/* /attendance/punch-in
  /attendance/punch-out /attendance/overtime /attendance/leave`)

it('a right permits no writes other than those that it names', async () => {
  const phone = '13800000003'
  const { id } = staff.find((person) => person.phone === phone)!
  await boss('PUT', `/factory/staff/${id}`, { role: 'worker' })
  const person = await service.as(phone)
  const pack = (await boss('GET', `/factory/role-packs/effective/${id}`)).data.pack_capabilities as Right[]
  await boss('PUT', `/factory/role-packs/individual/${id}`, { removed: pack })
  // Rights can also come from the settings of the whole role, so these are emptied as well.
  await boss('PUT', '/permissions/worker', { perm_keys: [] })
  // An anomaly has an id that the service calculates, so 1 can't stand for it as it does for other
  // rows.
  const { anomalies } = (await boss('GET', '/reports-v2/production/anomalies')).data as {
    anomalies: { id: string }[]
  }

  const isFor = (path: string) => (word: string) =>
    word.endsWith('/*') ? `${path}/`.startsWith(word.slice(0, -1)) : path === word
  // What remains are the writes that need a right.
  const writes = service.endpoints.filter(
    ({ method, path }) => method !== 'GET' && !OPEN_TO_MEMBERS.some(isFor(path)),
  )
  // A pattern that is too wide would empty the list, and the test would pass without checking
  // anything.
  expect(writes.length).toBeGreaterThan(150)
  const opened: string[] = []
  // Starts with `undefined`, for a person without any right.
  for (const right of [undefined, ...grantableRights]) {
    await boss('POST', `/factory/permissions/${id}`, { permissions: right ? [right] : [] })
    // A right also opens what the rights that it implies name, so those endpoints are no finding.
    const named = right ? [right, ...(RIGHTS[right].implies ?? [])] : []
    for (const { method, path, rights } of writes) {
      if (rights.some((each) => named.includes(each))) continue
      // The two special parameters must be replaced before the general pattern, which would turn
      // them into 1 too. The anomaly's id is encoded because it may contain characters that have a
      // meaning in a URL.
      const address = path
        .replace('/factory/:id/', `/factory/${factory}/`)
        .replace(':anomaly', encodeURIComponent(anomalies[0]!.id))
        .replace(/:\w+/g, '1')
      // The empty body is enough, because a missing right has to be noticed before the content.
      // Even a 400 or 404 therefore means that the person got past the check.
      const { status, message } = await person(method, address, {})
      // 501: not available yet.
      if (![403, 501].includes(status)) opened.push(`${right}: ${method} ${path} ${status} ${message}`)
    }
  }
  expect(opened).toEqual([])
})
