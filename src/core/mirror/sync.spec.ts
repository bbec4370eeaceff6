/*
 * Runs the mirror's sync against scripted responses and checks the resulting rows, stored state
 * and requests. Changes come from the feed at '/sync/changes' and first copies from
 * '/sync/snapshot'. Both end in the same local tables, so some tests make the two overlap. State
 * such as the feed's cursor and the seeded tables outlives a single call, which is why several
 * tests call the same function more than once. The world is signed in as user 7 of factory 3,
 * whose database is 'tlx_7_f3'.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { testWorld } from '../outbox/testWorld'
import type * as Database from './localDatabase'
import type * as Feed from './changeFeed'
import type * as Snapshots from './snapshots'
import type * as Sync from './sync'
import type * as Meta from './syncMeta'

let world: ReturnType<typeof testWorld>
let sync: typeof Feed & typeof Snapshots & typeof Sync & typeof Meta
let db: typeof Database

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  world = testWorld({ native: true })
  world.signIn('7', 3)
  await world.openPage()
  db = await import('./localDatabase')
  const parts = [
    import('./changeFeed'),
    import('./snapshots'),
    import('./sync'),
    import('./syncMeta'),
  ] as const
  sync = Object.assign({}, ...(await Promise.all(parts)))
})
afterEach(() => {
  vi.restoreAllMocks()
  world.end()
})

/** A service that returns the given responses of each URL in turn, and then repeats the last one. */
function service(responses: Record<string, unknown[]>) {
  const requests: [string, unknown][] = []
  async function response(url: string, about: unknown) {
    requests.push([url, about])
    const next = responses[url]!
    const result = next.length > 1 ? next.shift() : next[0]
    if (result instanceof Error) throw result
    return result as never
  }
  return {
    requests,
    get: (url: string, options?: { params?: object }) => response(url, options?.params),
    post: response,
  }
}

const rowsOf = async (table: string) => (await db.localList(table)).map(({ _pk, ...row }) => [_pk, row])

describe('the change feed', () => {
  it('changes and deletes rows in every format, and continues from the last cursor', async () => {
    await db.localUpsert('factory_products', 12, { id: 12 })
    const http = service({
      '/sync/changes': [
        {
          next_cursor: 57,
          rows: [
            { table_name: 'factory_products', row_pk: 12, op: 'delete' },
            { table: ' warehouses ', pk: 3, payload: '{"name":"A","manager_id":"7"}' },
            { table: 'warehouses', pk: 4, payload: 'not JSON' },
            { table: 'warehouses' },
          ],
        },
        { rows: [] },
      ],
    })
    expect(await sync.pullChanges({ useStoredCursor: true, http })).toMatchObject({
      applied: 3,
      skipped: 1,
      upserts: 2,
      deletes: 1,
      cursor: 57,
    })
    expect(await rowsOf('factory_products')).toEqual([])
    // The table name is trimmed, the payload parsed and the '7' in `manager_id` made a number. A
    // payload without an `id` gets the key as its id, as a string, even if it couldn't be parsed
    // at all.
    expect(await rowsOf('warehouses')).toEqual([
      ['3', { name: 'A', manager_id: 7, id: '3' }],
      ['4', { id: '4' }],
    ])
    // This response has no `next_cursor`, so the stored 57 must stay.
    expect(await sync.pullChanges({ useStoredCursor: true, http })).toMatchObject({ cursor: 57 })
    expect(http.requests[1]).toEqual(['/sync/changes', { cursor: 57, limit: 500 }])
  })

  it('writes the latest version of each row, one table at a time', async () => {
    const rows = Array.from({ length: 400 }, (_, index) => ({
      table: index % 2 ? 'warehouses' : 'materials',
      pk: index,
      payload: { name: 'old' },
    }))
    const later = [
      { table: 'warehouses', pk: 1, payload: { name: 'new' } },
      { table: 'warehouses', pk: 3, op: 'delete' },
    ]
    const local = db.localRows()
    const upsertAll = vi.spyOn(local, 'upsertAll')
    await sync.pullChanges({ db: local, http: service({ '/sync/changes': [{ rows: [...rows, ...later] }] }) })
    // Index 0 is even, so materials come first, with 200 rows. Of the 200 odd keys for warehouses,
    // key 1 is written once in its new version, and key 3 drops out because its last change is a
    // deletion. That leaves 199.
    expect(upsertAll.mock.calls.map(([table, entries]) => [table, entries.length])).toEqual([
      ['materials', 200],
      ['warehouses', 199],
    ])
    expect(await db.localGet('warehouses', 1)).toMatchObject({ name: 'new' })
    expect(await db.localGet('warehouses', 3)).toBeUndefined()
  })

  it('clears the mirror when the user’s rights have changed', async () => {
    const response = (permission_version: number) => ({ rows: [], next_cursor: 9, permission_version })
    // The second version equals the first and the third differs, so the salary row must survive
    // the second pull and go with the third.
    const http = service({ '/sync/changes': [response(1), response(1), response(2)] })
    await sync.pullChanges({ http })
    await sync.markSettlementUnlocked('1')
    await db.localUpsert('factory_salaries', 1, { id: 1 })
    await db.localUpsert(db.OUTBOX_TABLE, 'k', { status: 'failed' })
    await sync.pullChanges({ http })
    expect(await rowsOf('factory_salaries')).toHaveLength(1)
    await sync.pullChanges({ http })
    expect(await rowsOf('factory_salaries')).toEqual([])
    expect(await rowsOf(db.OUTBOX_TABLE)).toHaveLength(1)
    expect(await sync.isSettlementUnlocked()).toBe(true)
  })

  it('is discarded when another user has signed in meanwhile', async () => {
    const http = service({ '/sync/changes': [{ rows: [{ table: 'warehouses', pk: 1 }], next_cursor: 9 }] })
    const pull = sync.pullChanges({ http })
    // Runs before the pull can see its response, because awaited code doesn't continue until this
    // synchronous code is done. The factory stays the same, so only the user's id makes the
    // difference.
    world.signIn('8', 3)
    await expect(pull).rejects.toThrow('account changed')
    expect(await rowsOf('warehouses')).toEqual([])
  })
})

describe('the first snapshot of a table', () => {
  const page = (id: number, has_more: boolean) => ({ rows: [{ id }], next_after_id: id, has_more })
  const seed = (http: ReturnType<typeof service>) => sync.seedFactoryUsers({ http })

  it('loads all pages once, and reports the number of rows to the service', async () => {
    // The change feed has delivered one row before the first snapshot.
    await db.localUpsert('factory_users', 1, { id: 1 })
    // The last page is empty but claims that there are more. Loading must stop there and still
    // count as complete; otherwise the table would be noted as too large for the device and its
    // rows cleared.
    const http = service({
      '/sync/changes': [{ rows: [], next_cursor: 5 }],
      '/sync/snapshot': [page(1, true), page(2, true), { rows: [], has_more: true }],
      '/sync/verify': [{ settlement_unlocked: true }],
    })
    expect(await seed(http)).toMatchObject({ pages: 3, applied: 2, settlement_unlocked: true })
    expect(http.requests.at(-1)).toEqual([
      '/sync/verify',
      { table_counts: { factory_users: 2 }, schema_version: 1 },
    ])
    expect(await sync.isSettlementUnlocked()).toBe(true)
    expect(await seed(http)).toMatchObject({ reason: 'already_seeded', rows: [{ id: 1 }, { id: 2 }] })
    // The first request reads the current position of the change feed.
    expect(http.requests[0]).toEqual(['/sync/changes', { cursor: 0, limit: 500, from: 'now' }])
    // One read of the feed, three pages and one verification: 1 + 3 + 1 = 5. The second call adds
    // none, since it reads the mirror.
    expect(http.requests).toHaveLength(5)
  })

  it.each([
    ['a snapshot that is interrupted', [page(1, true), new Error('没有网络')]],
    ['a table that the service does not know', [{ rows: [], table_ready: false, error: 'table_missing' }]],
  ])('returns no rows for %s, and will load it again', async (_, snapshots) => {
    await db.localUpsert('factory_users', 1, { id: 1 })
    const http = service({ '/sync/snapshot': snapshots })
    const first = await seed(http).catch(() => ({ rows: [] }))
    expect(first.rows).toEqual([])
    expect(await sync.isSeeded('factory_users')).toBe(false)
  })
})

describe('while a snapshot is being loaded', () => {
  const seedDuring = (change: object) => {
    const http = service({
      '/sync/changes': [change],
      '/sync/snapshot': [{ rows: [{ id: 1 }, { id: 2, name: 'old' }, { id: 3 }] }],
      '/sync/verify': [{}],
    })
    // Pulls the changes after the snapshot's response has arrived but before the loader receives
    // it. At that moment the snapshot is registered in `runningSnapshots`, so the feed can still
    // exclude changed keys or cancel the loading.
    const get: typeof http.get = async (url, options) => {
      const response = await http.get(url, options)
      if (url === '/sync/snapshot') await sync.pullChanges({ http })
      return response
    }
    return sync.seedFactoryUsers({ http: { ...http, get } as never })
  }

  it('changes from the feed replace its rows', async () => {
    const rows = [
      { table: 'factory_users', pk: 1, op: 'delete' },
      { table: 'factory_users', pk: 2, payload: { id: 2, name: 'new' } },
    ]
    // Row 1 was deleted and row 2 renamed meanwhile, so the snapshot's versions of both are left
    // out. Only row 3 comes from the snapshot.
    expect(await seedDuring({ rows })).toMatchObject({ rows: [{ id: 2, name: 'new' }, { id: 3 }] })
  })

  it('a change of rights discards it', async () => {
    // Gives the mirror version 1, so that version 2 counts as a change.
    await sync.pullChanges({ http: service({ '/sync/changes': [{ permission_version: 1 }] }) })
    await expect(seedDuring({ permission_version: 2 })).rejects.toThrow('rights changed')
    // Rights are checked after a page is fetched and before it is stored, so not even the first
    // page is written.
    expect(await rowsOf('factory_users')).toEqual([])
    expect(await sync.isSeeded('factory_users')).toBe(false)
  })
})

it('loads more changes after each full page', async () => {
  const page = (length: number, next_cursor: number) => ({ rows: Array(length).fill({}), next_cursor })
  // 500 is the requested limit, so a page of 500 may have a successor, while the page of 1 ends
  // the loop. The empty entries name no table or key and are skipped: 500 + 1 = 501.
  const http = service({ '/sync/changes': [page(500, 500), page(1, 501)] })
  expect(await sync.runNativeSync({ http, seedProducts: false })).toMatchObject({
    pull: { cursor: 501, skipped: 501 },
  })
})

it('runs one sync at a time, with a pause of five seconds', async () => {
  // '/sync/verify' has no entry, so a row count sent there fails. `verifySnapshot` catches that
  // and only logs it, so the run still succeeds.
  const http = service({
    '/sync/changes': [{ rows: [], next_cursor: 1 }],
    '/sync/snapshot': [{ rows: [{ id: 1 }] }],
  })
  // The clock is passed in, so the pause is tested without waiting: the run at 0 still blocks
  // another at 4999, but no longer at 5000.
  let time = 0
  const run = () => sync.runNativeSync({ http, now: () => time })
  const [first, second] = await Promise.all([run(), run()])
  expect(second).toEqual(first)
  expect(first).toMatchObject({ dbName: 'tlx_7_f3', skipped: false, pull: { cursor: 1 } })
  time = 4999
  expect(await run()).toMatchObject({ reason: 'throttled' })
  time = 5000
  await run()
  expect(http.requests.filter(([url]) => url === '/sync/changes')).toHaveLength(2)
})
