import { dayAfter, todayIsoDate } from '@/core/format/dates'
import { httpClient } from '@/core/http/client'
import { errorText } from '@/core/http/errors'
import {
  assertSameAccount,
  pullAllChanges,
  runningSnapshots,
  hasFeedCursor,
  type Http,
  rowsOf,
} from './changeFeed'
import { isLocalReadEnabled, localRows, type LocalRows, type Row } from './localDatabase'
import {
  isSeeded,
  isSettlementUnlocked,
  markSeeded,
  markSettlementUnlocked,
  readSyncMeta,
  writeSyncMeta,
} from './syncMeta'

/** Loads the first copy of each mirrored table, page by page, when the table is first needed. */

/** The mirrored tables by layer, as the service's sync interface groups them. */
const LAYERS = {
  L1: ['factory_users', 'work_groups', 'group_members', 'factory_roles'],
  L2: ['factory_products', 'warehouses', 'materials'],
  L3: ['inventory', 'factory_records', 'attendance_records'],
  L4: [
    'factory_sales',
    'factory_purchases',
    'factory_salaries',
    'factory_budgets',
    'factory_borrowing_requests',
  ],
  L5: ['secondment_records', 'announcements', 'announcement_groups', 'announcement_reads'],
} as const

/** A table that can be mirrored. */
export type SnapshotTable = (typeof LAYERS)[keyof typeof LAYERS][number]

const layerOf = (table: SnapshotTable) =>
  Object.entries(LAYERS).find(([, tables]) => (tables as readonly string[]).includes(table))![0]

interface SnapshotOptions {
  layer?: string
  table: string
  afterId?: string
  limit?: number
  /** The first day to load, for tables that grow every day. */
  sinceDay?: string
  http?: Http
}

/** Tables that grow every day. The device holds this month and at least the two before it. */
const HISTORIES: string[] = [
  'factory_records',
  'attendance_records',
  'factory_salaries',
] satisfies SnapshotTable[]
const firstDayWanted = (table: string) =>
  HISTORIES.includes(table) ? `${dayAfter(todayIsoDate(), -70).slice(0, 7)}-01` : undefined

/** Requests one page of a table's snapshot from the service, but doesn't store it. */
export async function fetchSnapshotPage({
  layer,
  table,
  afterId,
  limit = 200,
  sinceDay,
  http = httpClient,
}: SnapshotOptions) {
  if (!table) throw new Error('table required')
  const params = { layer, table, after_id: afterId || undefined, limit, since_day: sinceDay }
  const response = Object(await http.get('/sync/snapshot', { params })) as Row
  return {
    rows: rowsOf(response.rows),
    next_after_id: String(response.next_after_id ?? afterId ?? ''),
    has_more: response.has_more === true,
    table_ready: response.table_ready !== false,
    layer: response.layer ?? layer,
    table: response.table ?? table,
    schema_version: Number(response.schema_version) || 1,
    factory_id: response.factory_id,
    error: response.error ? String(response.error) : undefined,
    /** The first day of the snapshot; empty if it holds all days. */
    since_day: String(response.since_day ?? ''),
    server_time: response.server_time,
  }
}

/**
 * Loads a table's snapshot into the mirror, except rows that the change feed has changed meanwhile. Stops
 * after storing the first page if the service's snapshot begins later than the day `from`.
 */
export async function pullSnapshot({
  layer,
  table,
  afterId = '',
  limit,
  sinceDay = firstDayWanted(table),
  from = sinceDay,
  maxPages = 50,
  pkField = 'id',
  http,
  db = localRows(),
}: SnapshotOptions & { from?: string; maxPages?: number; pkField?: string; db?: LocalRows }) {
  const counts = { pages: 0, applied: 0, skipped: 0 }
  const running = { database: db.scope.database, table, changedKeys: new Set<string>() }
  runningSnapshots.add(running)
  const assertWanted = () => {
    assertSameAccount(db)
    if (!runningSnapshots.has(running)) throw new Error('rights changed during sync')
  }
  try {
    let page
    do {
      page = await fetchSnapshotPage({ layer, table, afterId, limit, sinceDay, http })
      assertWanted()
      counts.pages++
      if (!page.table_ready && page.error === 'table_missing') break
      const keyed = page.rows.flatMap((row): [string, Row][] => {
        const key = row[pkField] ?? row.id ?? row._pk
        return key == null ? [] : [[String(key), row]]
      })
      await db.upsertAll(
        table,
        keyed.filter(([key]) => !running.changedKeys.has(key)),
      )
      counts.applied += keyed.length
      counts.skipped += page.rows.length - keyed.length
      afterId = page.next_after_id
      sinceDay = page.since_day
      // The snapshot begins after the requested day, so the remaining pages would be of no use.
      if (from !== undefined && page.since_day > from) break
    } while (page.has_more && page.rows.length && counts.pages < maxPages)
    await writeSyncMeta(`snapshot_${table}_after_id`, afterId, db)
    assertWanted()
    const { table_ready, schema_version, error, since_day } = page
    const has_more = page.has_more && page.rows.length > 0
    const about = { has_more, table_ready, schema_version, error, since_day }
    return { table, layer, ...counts, next_after_id: afterId, ...about }
  } finally {
    runningSnapshots.delete(running)
  }
}

export interface SeedOptions {
  /** Loads the table again even if it is already mirrored. */
  force?: boolean
  /** Has the service compare the number of loaded rows with its own. Default: true. */
  verify?: boolean
  /** The first day that is needed. No rows are returned if the device can't hold the table from then on. */
  from?: string
  http?: Http
  db?: LocalRows
}

const sinceFlag = (table: string) => `snapshot_since_${table}`
/**
 * Stored in place of a first day when a table is too large for the device and can't be limited by days. It is
 * then always read from the service.
 */
const TOO_LARGE = 'endless'

/** A mirrored table with more rows than this is loaded again, from a later day on. */
const MAX_ROWS = 12_000

/** The mirrored rows of a table, oldest first. They are read anew, so the caller may change them. */
export async function rowsIn(table: string, db: LocalRows): Promise<Row[]> {
  const rows = await db.list(table)
  rows.sort((one, other) => Number(one._pk) - Number(other._pk))
  for (const row of rows as Row[]) delete row._pk
  return rows
}

interface Seeding {
  skipped: boolean
  reason?: string
  table: string
  layer?: string
  applied: number
  pages?: number
  rows?: Row[]
  /** The first day that is complete; empty if all days are. */
  since?: string
  verify?: Row
  settlement_unlocked?: boolean
}

const seedings = new Map<string, Promise<Seeding>>()

/**
 * Returns a mirrored table with its `rows`. The first call loads them from the service; afterwards the change
 * feed keeps them current. If the mirror is off or can't hold the table, `rows` is missing or empty.
 */
export async function seedLocalTable(
  options: SeedOptions & { layer: string; table: string },
): Promise<Seeding> {
  const { layer, table, force = false, db = localRows() } = options
  if (!layer || !table) throw new Error('layer and table required')
  if (!(await isLocalReadEnabled()))
    return { skipped: true, reason: 'local_read_disabled', applied: 0, table }
  const key = `${db.scope.database} ${table}`
  const running = seedings.get(key)
  if (running) return running
  const seeding = seedOnce({ ...options, db, force }).finally(() => seedings.delete(key))
  seedings.set(key, seeding)
  return seeding
}

async function seedOnce({
  layer,
  table,
  force,
  verify = true,
  from = firstDayWanted(table) ?? '',
  http = httpClient,
  db = localRows(),
}: SeedOptions & { layer: string; table: string }): Promise<Seeding> {
  // Copies of earlier versions lack this value. They began with the oldest rows, so they are loaded again.
  const since = await readSyncMeta(sinceFlag(table), db)
  if (!force && typeof since === 'string' && since > from)
    return { skipped: true, reason: 'not_held', table, layer, applied: 0, since }
  if (!force && typeof since === 'string' && (await isSeeded(table, db))) {
    const rows = await rowsIn(table, db)
    if (rows.length <= MAX_ROWS)
      return { skipped: true, reason: 'already_seeded', table, layer, applied: rows.length, rows, since }
  }
  // The change feed is read first, so that no change is missed between snapshot and feed. It also throws if
  // the service can't be reached, before an older copy is deleted.
  if (!(await hasFeedCursor(db)) || (await isSeeded(table, db))) await pullAllChanges({ http, db })
  await markSeeded(table, false, db)
  await db.clear(table)
  const snapshot = await pullSnapshot({ layer, table, from, http, db })
  const hasAllDays = snapshot.since_day <= from
  const isComplete = hasAllDays && snapshot.table_ready && !snapshot.error && !snapshot.has_more
  await writeSyncMeta(sinceFlag(table), hasAllDays && snapshot.has_more ? TOO_LARGE : snapshot.since_day, db)
  if (isComplete) await markSeeded(table, true, db)
  else await db.clear(table)
  const rows = isComplete ? await rowsIn(table, db) : []
  const isCounted = verify && isComplete && !snapshot.since_day
  const response = isCounted ? await verifySnapshot(table, rows.length, snapshot, http, db) : undefined
  return {
    skipped: false,
    table,
    layer,
    applied: snapshot.applied,
    pages: snapshot.pages,
    rows,
    since: isComplete ? snapshot.since_day : TOO_LARGE,
    verify: response,
    settlement_unlocked: response?.settlement_unlocked === true,
  }
}

async function verifySnapshot(
  table: string,
  count: number,
  { schema_version }: { schema_version: number },
  http: Http,
  db: LocalRows,
): Promise<Row | undefined> {
  try {
    const response = await http.post<Row>(
      '/sync/verify',
      { table_counts: { [table]: count }, schema_version },
      { quiet: true },
    )
    if (response?.settlement_unlocked === true) await markSettlementUnlocked('1', { db })
    return response
  } catch (error) {
    console.warn('[p2-r] snapshot verify failed:', errorText(error))
    return undefined
  }
}

/** Returns a function that calls `seedLocalTable` for this table. */
export const seederOf =
  (table: SnapshotTable) =>
  (options: SeedOptions = {}) =>
    seedLocalTable({ ...options, layer: layerOf(table), table })

export const seedFactoryProducts = seederOf('factory_products')
export const seedFactoryUsers = seederOf('factory_users')
export const seedWorkGroups = seederOf('work_groups')
export const seedFactorySales = seederOf('factory_sales')

/**
 * Whether the service has confirmed this device's copy, which is required for paying wages. If not, loads the
 * staff again and has the service compare the number of rows. Throws if the service can't be reached.
 */
export async function ensureMirrorConfirmed({
  http,
  db = localRows(),
}: Pick<SeedOptions, 'http' | 'db'> = {}) {
  // Twice, because a confirmation can be lost, or fail because the staff changed meanwhile.
  for (let tries = 0; tries < 2; tries++) {
    if (await isSettlementUnlocked({ db })) return true
    await seedFactoryUsers({ force: true, http, db })
  }
  return isSettlementUnlocked({ db })
}
