import { type DataChangedType, emitDataChanged, onDataChanged } from '@/core/events'
import { httpClient, type HttpClient } from '@/core/http/client'
import type { OldCopy, TellCopy } from '@/core/http/copies'
import { errorText } from '@/core/http/errors'
import { recoverSyncingOutboxItems } from '@/core/outbox/outbox'
import {
  isLocalReadEnabled,
  localRows,
  switchLocalDbScopeFromStorage,
  type LocalRows,
  type Row,
} from './localDatabase'
import { storedScope } from './scope'
import {
  isSettlementUnlocked,
  markSettlementUnlocked,
  readSyncFlag,
  readSyncMeta,
  writeSyncMeta,
} from './syncMeta'

export { isSettlementUnlocked, markSettlementUnlocked }

type Http = Pick<HttpClient, 'get' | 'post'>

/** Which layer of the service's sync a mirrored table belongs to. */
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

export type SnapshotTable = (typeof LAYERS)[keyof typeof LAYERS][number]

const layerOf = (table: SnapshotTable) =>
  Object.entries(LAYERS).find(([, tables]) => (tables as readonly string[]).includes(table))![0]

const rowsOf = (value: unknown) => (Array.isArray(value) ? (value as Row[]) : [])

/** An answer that arrives after somebody else signed in belongs to nobody's mirror. */
function assertSameAccount({ scope }: LocalRows) {
  if (storedScope().database !== scope.database) throw new Error('account changed during sync')
}

// ---- the change feed

const PAGE_OF_CHANGES = 500

interface ChangeOptions {
  cursor?: number
  limit?: number
  http?: Http
}

export async function fetchChanges({
  cursor = 0,
  limit = PAGE_OF_CHANGES,
  http = httpClient,
}: ChangeOptions = {}) {
  const answer = Object(await http.get('/sync/changes', { params: { cursor, limit }, quiet: true })) as Row
  return {
    rows: rowsOf(answer.rows),
    next_cursor: Number(answer.next_cursor) || cursor,
    permission_version: Number(answer.permission_version) || 1,
    table_ready: answer.table_ready !== false,
    server_time: answer.server_time,
  }
}

function payloadOf(payload: unknown): Row | undefined {
  try {
    const row = typeof payload === 'string' ? JSON.parse(payload) : payload
    return row !== null && typeof row === 'object' && !Array.isArray(row) ? row : undefined
  } catch {
    return undefined
  }
}

function normalizeChange(change: Row) {
  const table = String(change?.table ?? change?.table_name ?? '').trim()
  const pk = String(change?.pk ?? change?.row_pk ?? '')
  return { table, pk, isDelete: change?.op === 'delete', payload: payloadOf(change?.payload) }
}

/** Snapshots on their way, each with the rows that the change feed told of meanwhile: those are newer. */
const fillings = new Set<{ database: string; table: string; told: Set<string> }>()

const fillingsOf = ({ scope }: LocalRows) =>
  [...fillings].filter(({ database }) => database === scope.database)

async function applyChanges(changes: Row[], db: LocalRows) {
  const counts = { applied: 0, skipped: 0, upserts: 0, deletes: 0, tables: [] as string[] }
  /** The last word on each row, by table; nothing for one that is gone. */
  const tables = new Map<string, Map<string, Row | undefined>>()
  for (const change of changes) {
    const { table, pk, isDelete, payload } = normalizeChange(change)
    if (!table || !pk) {
      counts.skipped++
      continue
    }
    for (const filling of fillingsOf(db)) if (filling.table === table) filling.told.add(pk)
    const row = payload && (payload.id ?? payload._pk) != null ? payload : { ...payload, id: pk }
    if (!tables.has(table)) tables.set(table, new Map())
    tables.get(table)!.set(pk, isDelete ? undefined : row)
    counts[isDelete ? 'deletes' : 'upserts']++
    counts.applied++
  }
  for (const [table, rows] of tables) {
    const kept = [...rows].flatMap(([pk, row]): [string, Row][] => (row ? [[pk, row]] : []))
    if (kept.length) await db.upsertAll(table, kept)
    for (const [pk, row] of rows) if (!row) await db.delete(table, pk)
    counts.tables.push(table)
  }
  return counts
}

/** Who may read less than before must not keep the rest, and who may read more needs all of it. */
async function startAnew(db: LocalRows) {
  const unlocked = await isSettlementUnlocked({ db })
  for (const filling of fillingsOf(db)) fillings.delete(filling)
  await db.clearMirror()
  await markSettlementUnlocked(unlocked, { db })
}

/** Brings one page of changes into the mirror and remembers how far it came. */
export async function pullChanges({
  cursor,
  limit,
  useStoredCursor = false,
  http,
  db = localRows(),
}: ChangeOptions & { useStoredCursor?: boolean; db?: LocalRows } = {}) {
  const stored = useStoredCursor ? Number(await readSyncMeta('changes_cursor', db)) || 0 : 0
  const page = await fetchChanges({ cursor: cursor ?? stored, limit, http })
  assertSameAccount(db)
  const rights = await readSyncMeta('permission_version', db)
  if (rights !== undefined && rights !== page.permission_version) await startAnew(db)
  const counts = await applyChanges(page.rows, db)
  await writeSyncMeta('changes_cursor', page.next_cursor, db)
  await writeSyncMeta('permission_version', page.permission_version, db)
  return { ...page, ...counts, cursor: page.next_cursor }
}

const MOST_PAGES = 20

let lastCatchUp: Promise<unknown> = Promise.resolve()

/** One after another: an older answer that arrives last would bring back older rows. */
function catchUp(options: { http?: Http; db: LocalRows }) {
  const mine = lastCatchUp.then(() => pullAll(options))
  lastCatchUp = mine.catch(() => undefined)
  return mine
}

/** A device that lay in a drawer for weeks has more to hear than one page holds. */
async function pullAll(options: { http?: Http; db: LocalRows }) {
  const sum = { applied: 0, skipped: 0, upserts: 0, deletes: 0, cursor: 0 }
  const tables = new Set<string>()
  for (let pages = 0; pages < MOST_PAGES; pages++) {
    const page = await pullChanges({ useStoredCursor: true, ...options })
    for (const count of ['applied', 'skipped', 'upserts', 'deletes'] as const) sum[count] += page[count]
    sum.cursor = page.cursor
    for (const table of page.tables) tables.add(table)
    if (page.rows.length < PAGE_OF_CHANGES) break
  }
  return { ...sum, tables: [...tables] }
}

/** Changes that this page made or heard of, and how many of them the mirror holds. */
const changes = { seen: 0, held: 0 }
onDataChanged(() => void changes.seen++)

/** Whoever misses what they just saved saves it again: the change feed brings it before a list is read from here. */
export async function catchUpWithWrites() {
  const { seen, held } = changes
  if (held >= seen || !(await isLocalReadEnabled())) return
  await catchUp({ db: localRows() })
  changes.held = seen
}

/** What to call a change of a mirrored table that a list shows. */
const SHOWN_AS: Record<string, DataChangedType> = {
  factory_users: 'staff',
  work_groups: 'staff',
  group_members: 'staff',
  factory_roles: 'staff',
  factory_products: 'product',
  warehouses: 'inventory',
  materials: 'inventory',
  inventory: 'inventory',
  factory_records: 'record',
  factory_sales: 'sales',
  factory_purchases: 'purchase',
  factory_salaries: 'salary',
  factory_budgets: 'finance',
  secondment_records: 'hr',
  announcements: 'announcement',
}

let lastLook = -Infinity
/** The service could not be asked for changes: what the mirror holds is as old as its last word. */
let isCutOff = false
/** Who has shown a list since the look for changes that is underway began. */
const listening = new Set<TellCopy>()

/**
 * A list from here shows at once; what others have changed meanwhile follows as soon as the service has told it. While it
 * can't be asked, the list is an old copy, and `tell` hears of that.
 */
export async function lookForChanges(tell: TellCopy) {
  if (isCutOff) tell(await lastWord())
  const isPaused = Date.now() - lastLook < PAUSE_MS
  if (!isPaused || listening.size) listening.add(tell)
  if (isPaused) return
  lastLook = Date.now()
  try {
    await followChanges()
    isCutOff = false
  } catch {
    isCutOff = true
  }
  const copy = isCutOff ? await lastWord() : undefined
  for (const tell of listening) tell(copy)
  listening.clear()
}

async function lastWord(): Promise<OldCopy> {
  const heard = await localRows().get('_sync_meta', 'changes_cursor')
  return { at: Number(heard?.updated_at) || Date.now(), isOvertaken: false }
}

async function followChanges() {
  const { tables } = await catchUp({ db: localRows() })
  const types = new Set(tables.flatMap((table) => SHOWN_AS[table] ?? []))
  types.forEach((type) => emitDataChanged(type))
  changes.held = changes.seen
}

// ---- snapshots

interface SnapshotOptions {
  layer?: string
  table: string
  afterId?: string
  limit?: number
  http?: Http
}

export async function fetchSnapshotPage({
  layer,
  table,
  afterId,
  limit = 200,
  http = httpClient,
}: SnapshotOptions) {
  if (!table) throw new Error('table required')
  const params = { layer, table, after_id: afterId || undefined, limit }
  const answer = Object(await http.get('/sync/snapshot', { params, quiet: true })) as Row
  return {
    rows: rowsOf(answer.rows),
    next_after_id: String(answer.next_after_id ?? afterId ?? ''),
    has_more: answer.has_more === true,
    table_ready: answer.table_ready !== false,
    layer: answer.layer ?? layer,
    table: answer.table ?? table,
    schema_version: Number(answer.schema_version) || 1,
    factory_id: answer.factory_id,
    error: answer.error ? String(answer.error) : undefined,
    server_time: answer.server_time,
  }
}

export async function pullSnapshot({
  layer,
  table,
  afterId = '',
  limit,
  maxPages = 50,
  pkField = 'id',
  http,
  db = localRows(),
}: SnapshotOptions & { maxPages?: number; pkField?: string; db?: LocalRows }) {
  const counts = { pages: 0, applied: 0, skipped: 0 }
  const filling = { database: db.scope.database, table, told: new Set<string>() }
  fillings.add(filling)
  const assertWanted = () => {
    assertSameAccount(db)
    if (!fillings.has(filling)) throw new Error('rights changed during sync')
  }
  try {
    let page
    do {
      page = await fetchSnapshotPage({ layer, table, afterId, limit, http })
      assertWanted()
      counts.pages++
      if (!page.table_ready && page.error === 'table_missing') break
      const keyed = page.rows.flatMap((row): [string, Row][] => {
        const key = row[pkField] ?? row.id ?? row._pk
        return key == null ? [] : [[String(key), row]]
      })
      await db.upsertAll(
        table,
        keyed.filter(([key]) => !filling.told.has(key)),
      )
      counts.applied += keyed.length
      counts.skipped += page.rows.length - keyed.length
      afterId = page.next_after_id
    } while (page.has_more && page.rows.length && counts.pages < maxPages)
    await writeSyncMeta(`snapshot_${table}_after_id`, afterId, db)
    assertWanted()
    const { table_ready, schema_version, error } = page
    const has_more = page.has_more && page.rows.length > 0
    return { table, layer, ...counts, next_after_id: afterId, has_more, table_ready, schema_version, error }
  } finally {
    fillings.delete(filling)
  }
}

export interface SeedOptions {
  force?: boolean
  verify?: boolean
  http?: Http
  db?: LocalRows
}

const seededFlag = (table: string) => `snapshot_seeded_${table}`

export const isSeeded = (table: string, db?: LocalRows) => readSyncFlag(seededFlag(table), db)

/** The rows of a table as the service gave them. They were read for this caller alone, so none is copied. */
export async function rowsIn(table: string, db: LocalRows): Promise<Row[]> {
  const rows: Row[] = await db.list(table)
  for (const row of rows) delete row._pk
  return rows
}

/** Fills a mirrored table once; afterwards the change feed keeps it current. */
export async function seedLocalTable({
  layer,
  table,
  force = false,
  verify = true,
  http = httpClient,
  db = localRows(),
}: SeedOptions & { layer: string; table: string }) {
  if (!layer || !table) throw new Error('layer and table required')
  if (!(await isLocalReadEnabled()))
    return { skipped: true, reason: 'local_read_disabled', applied: 0, table }
  if (!force && (await isSeeded(table, db))) {
    const rows = await rowsIn(table, db)
    return { skipped: true, reason: 'already_seeded', table, layer, applied: rows.length, rows }
  }
  const snapshot = await pullSnapshot({ layer, table, http, db })
  const isWhole = snapshot.table_ready && !snapshot.error
  if (isWhole) await writeSyncMeta(seededFlag(table), '1', db)
  // The change feed may have brought some rows of a table that has no snapshot.
  const rows = isWhole ? await rowsIn(table, db) : []
  const answer = verify && isWhole ? await verifySnapshot(table, rows.length, snapshot, http, db) : undefined
  return {
    skipped: false,
    table,
    layer,
    applied: snapshot.applied,
    pages: snapshot.pages,
    rows,
    verify: answer,
    settlement_unlocked: answer?.settlement_unlocked === true,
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
    const answer = await http.post<Row>(
      '/sync/verify',
      { table_counts: { [table]: count }, schema_version },
      { quiet: true },
    )
    if (answer?.settlement_unlocked === true) await markSettlementUnlocked('1', { db })
    return answer
  } catch (error) {
    console.warn('[p2-r] snapshot verify failed:', errorText(error))
    return undefined
  }
}

export const seederOf =
  (table: SnapshotTable) =>
  (options: SeedOptions = {}) =>
    seedLocalTable({ ...options, layer: layerOf(table), table })

export const seedFactoryProducts = seederOf('factory_products')
export const seedFactoryUsers = seederOf('factory_users')
export const seedWorkGroups = seederOf('work_groups')
export const seedFactorySales = seederOf('factory_sales')

// ---- the bootstrap

const PAUSE_MS = 5000

interface NativeSyncOptions {
  force?: boolean
  seedProducts?: boolean
  verifySeed?: boolean
  http?: Http
  db?: LocalRows
  now?: () => number
}

async function bootstrap({
  seedProducts = true,
  verifySeed = false,
  http,
  db = localRows(),
}: NativeSyncOptions) {
  try {
    const pull = await catchUp({ http, db })
    const seed = seedProducts
      ? await seedFactoryProducts({ verify: verifySeed === true, http, db })
      : undefined
    return { skipped: false, pull, seed }
  } catch (error) {
    console.warn('[p2-r] native sync bootstrap failed:', errorText(error))
    return { skipped: false, error: errorText(error) }
  }
}

interface Run {
  dbName?: string
  startedAt: number
  /** Until it has ended. */
  running?: ReturnType<typeof bootstrap>
}

let last: Run | undefined

export async function runNativeSync(options: NativeSyncOptions = {}) {
  const { force = false, now = Date.now } = options
  const { dbName } = await switchLocalDbScopeFromStorage().catch(() => ({ dbName: undefined }))
  const outboxRecovered = (await recoverSyncingOutboxItems().catch(() => [])).length
  const about = { dbName, outboxRecovered }
  if (!(await isLocalReadEnabled()))
    return { ...about, skipped: true, reason: 'not_native_or_local_disabled' }

  const same = !force && last?.dbName === dbName ? last : undefined
  if (same?.running) return { ...about, ...(await same.running) }
  if (same && now() - same.startedAt < PAUSE_MS) return { ...about, skipped: true, reason: 'throttled' }

  const running = bootstrap(options)
  const run: Run = { dbName, startedAt: now(), running }
  last = run
  const result = await running
  run.running = undefined
  return { ...about, ...result }
}

/** Runs the sync behind the current step; nobody waits for it and nobody sees it fail. */
export function scheduleNativeSync(options?: NativeSyncOptions): void {
  Promise.resolve()
    .then(() => runNativeSync(options))
    .catch((error) => console.warn('[p2-r] schedule native sync failed:', errorText(error)))
}
