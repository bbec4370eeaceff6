import { tellChanges } from '@/core/changes'
import { type DataChangedType, onDataChanged } from '@/core/events'
import { dayAfter, todayIsoDate } from '@/core/format/dates'
import { httpClient, type HttpClient } from '@/core/http/client'
import type { OldCopy, TellCopy } from '@/core/http/copies'
import { errorText } from '@/core/http/errors'
import { recoverSyncingOutboxItems } from '@/core/outbox/outbox'
import { localStore } from '@/platform/device/storage'
import { isNativeApp } from '@/platform/hosts/native'
import {
  isLocalReadEnabled,
  localRows,
  switchLocalDbScopeFromStorage,
  type LocalRows,
  type Row,
} from './localDatabase'
import { forgetOldAnswers } from './keptAnswers'
import { factoryOfBook, storedScope } from './scope'
import {
  isSeeded,
  isSettlementUnlocked,
  markSeeded,
  markSettlementUnlocked,
  readSyncMeta,
  writeSyncMeta,
} from './syncMeta'

export { isSeeded, isSettlementUnlocked, markSettlementUnlocked }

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
  /** Only where the feed stands, for a copy that begins now: all that led here comes with its snapshots. */
  from?: 'now'
  http?: Http
}

export async function fetchChanges({
  cursor = 0,
  limit = PAGE_OF_CHANGES,
  from,
  http = httpClient,
}: ChangeOptions = {}) {
  const params = { cursor, limit, from }
  const answer = Object(await http.get('/sync/changes', { params, quiet: true })) as Row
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
  from,
  useStoredCursor = false,
  http,
  db = localRows(),
}: ChangeOptions & { useStoredCursor?: boolean; db?: LocalRows } = {}) {
  const stored = useStoredCursor ? Number(await readSyncMeta('changes_cursor', db)) || 0 : 0
  const page = await fetchChanges({ cursor: cursor ?? stored, limit, from, http })
  assertSameAccount(db)
  const rights = await readSyncMeta('permission_version', db)
  const isAnew = rights !== undefined && rights !== page.permission_version
  if (isAnew) await startAnew(db)
  const counts = await applyChanges(page.rows, db)
  await writeSyncMeta('changes_cursor', page.next_cursor, db)
  await writeSyncMeta('permission_version', page.permission_version, db)
  return { ...page, ...counts, cursor: page.next_cursor, isAnew }
}

let lastCatchUp: Promise<unknown> = Promise.resolve()

/** One after another: an older answer that arrives last would bring back older rows. */
function catchUp(options: { http?: Http; db: LocalRows }) {
  const mine = lastCatchUp.then(async () => {
    const { seen } = changes
    const pulled = await pullAll(options)
    changes.held = Math.max(changes.held, seen)
    if (changes.held === changes.seen) localStore.remove(LACKING)
    return pulled
  })
  lastCatchUp = mine.catch(() => undefined)
  return mine
}

/** A device that lay in a drawer for weeks has more to hear than one page holds. */
async function pullAll(options: { http?: Http; db: LocalRows }) {
  const sum = { applied: 0, skipped: 0, upserts: 0, deletes: 0, cursor: 0 }
  const tables = new Set<string>()
  let isAnew = false
  const from = (await hasBegun(options.db)) ? undefined : 'now'
  for (let isMore = true; isMore;) {
    const page = await pullChanges({ useStoredCursor: true, from, ...options })
    for (const count of ['applied', 'skipped', 'upserts', 'deletes'] as const) sum[count] += page[count]
    isMore = page.rows.length >= PAGE_OF_CHANGES && page.cursor !== sum.cursor
    sum.cursor = page.cursor
    isAnew ||= page.isAnew
    for (const table of page.tables) tables.add(table)
  }
  return { ...sum, tables: [...tables], isAnew }
}

const hasBegun = async (db: LocalRows) => (await readSyncMeta('changes_cursor', db)) !== undefined

/** Changes that this page made or heard of, and how many of them the mirror holds. */
const changes = { seen: 0, held: 0 }
/** The copy that lacks something which was written here, also when the app is closed before it has come. */
const LACKING = 'tlx_mirror_lacks'
let isOwnNews = false
onDataChanged(() => {
  if (isOwnNews || !isNativeApp()) return
  changes.seen++
  localStore.set(LACKING, storedScope().database)
})

const isLacking = ({ scope }: LocalRows) =>
  changes.held < changes.seen || localStore.get(LACKING) === scope.database

/** Whoever waits for a list waits no longer: the service itself may answer sooner. */
const PATIENCE_MS = 3000
let bringing: Promise<boolean> | undefined

/**
 * Whether the copy holds what was written on this device. Whoever misses what they just saved saves it again, so the
 * change feed is asked for it before a list is read from here.
 */
export async function holdsOwnWrites(): Promise<boolean> {
  const db = localRows()
  while (isLacking(db)) {
    bringing ??= catchUp({ db })
      .then(() => true)
      .catch(() => false)
      .finally(() => (bringing = undefined))
    const late = new Promise<boolean>((resolve) => setTimeout(() => resolve(false), PATIENCE_MS))
    if (!(await Promise.race([bringing, late]))) return false
  }
  return true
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
  factory_borrowing_requests: 'finance',
  attendance_records: 'hr',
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

/** Of when the copy is. */
export async function lastWord(): Promise<OldCopy> {
  const db = localRows()
  const heard = await db.get('_sync_meta', 'changes_cursor')
  return { at: Number(heard?.updated_at) || Date.now(), isOvertaken: isLacking(db) }
}

async function followChanges() {
  const { tables, isAnew } = await catchUp({ db: localRows() })
  const types = new Set(isAnew ? Object.values(SHOWN_AS) : tables.flatMap((table) => SHOWN_AS[table] ?? []))
  isOwnNews = true
  tellChanges([...types])
  isOwnNews = false
}

// ---- snapshots

interface SnapshotOptions {
  layer?: string
  table: string
  afterId?: string
  limit?: number
  /** The first day that the device wants of a table which grows with every working day. */
  sinceDay?: string
  http?: Http
}

/** A phone holds this month and at least the last two of them; for what lies before, the service is asked. */
const HISTORIES: string[] = [
  'factory_records',
  'attendance_records',
  'factory_salaries',
] satisfies SnapshotTable[]
const firstDayWanted = (table: string) =>
  HISTORIES.includes(table) ? `${dayAfter(todayIsoDate(), -70).slice(0, 7)}-01` : undefined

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
    /** Nothing lies before the rows of this snapshot, unless it names a day. */
    since_day: String(answer.since_day ?? ''),
    server_time: answer.server_time,
  }
}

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
  const filling = { database: db.scope.database, table, told: new Set<string>() }
  fillings.add(filling)
  const assertWanted = () => {
    assertSameAccount(db)
    if (!fillings.has(filling)) throw new Error('rights changed during sync')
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
        keyed.filter(([key]) => !filling.told.has(key)),
      )
      counts.applied += keyed.length
      counts.skipped += page.rows.length - keyed.length
      afterId = page.next_after_id
      sinceDay = page.since_day
      // What is asked for lies before: the rest would be fetched for nothing.
      if (from !== undefined && page.since_day > from) break
    } while (page.has_more && page.rows.length && counts.pages < maxPages)
    await writeSyncMeta(`snapshot_${table}_after_id`, afterId, db)
    assertWanted()
    const { table_ready, schema_version, error, since_day } = page
    const has_more = page.has_more && page.rows.length > 0
    const about = { has_more, table_ready, schema_version, error, since_day }
    return { table, layer, ...counts, next_after_id: afterId, ...about }
  } finally {
    fillings.delete(filling)
  }
}

export interface SeedOptions {
  force?: boolean
  verify?: boolean
  /** The first day that somebody asks about; nothing is filled for a question that this device can't hold. */
  from?: string
  http?: Http
  db?: LocalRows
}

const sinceFlag = (table: string) => `snapshot_since_${table}`
/** There is more than a device can hold of a table that can't be cut by days: the service is always asked for it. */
const ENDLESS = 'endless'

/** It has grown beyond that since it was filled: then it begins anew with a later day. */
const MOST_ROWS = 12_000

/** The rows of a table as the service gave them, oldest first. They were read for this caller alone, so none is copied. */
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
  /** The first day that is held whole; empty: all of them. */
  since?: string
  verify?: Row
  settlement_unlocked?: boolean
}

const seedings = new Map<string, Promise<Seeding>>()

/** Fills a mirrored table once; afterwards the change feed keeps it current. */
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
  // A copy that doesn't say since when it is whole was made by an earlier release, from the oldest rows on.
  const since = await readSyncMeta(sinceFlag(table), db)
  if (!force && typeof since === 'string' && since > from)
    return { skipped: true, reason: 'not_held', table, layer, applied: 0, since }
  if (!force && typeof since === 'string' && (await isSeeded(table, db))) {
    const rows = await rowsIn(table, db)
    if (rows.length <= MOST_ROWS)
      return { skipped: true, reason: 'already_seeded', table, layer, applied: rows.length, rows, since }
  }
  // What changes from now on comes with the feed, and all that was before with the snapshot. An older copy is given up
  // only while the service answers.
  if (!(await hasBegun(db)) || (await isSeeded(table, db))) await catchUp({ http, db })
  await markSeeded(table, false, db)
  await db.clear(table)
  const snapshot = await pullSnapshot({ layer, table, from, http, db })
  const isHeld = snapshot.since_day <= from
  const isWhole = isHeld && snapshot.table_ready && !snapshot.error && !snapshot.has_more
  await writeSyncMeta(sinceFlag(table), isHeld && snapshot.has_more ? ENDLESS : snapshot.since_day, db)
  if (isWhole) await markSeeded(table, true, db)
  else await db.clear(table)
  const rows = isWhole ? await rowsIn(table, db) : []
  const isCounted = verify && isWhole && !snapshot.since_day
  const answer = isCounted ? await verifySnapshot(table, rows.length, snapshot, http, db) : undefined
  return {
    skipped: false,
    table,
    layer,
    applied: snapshot.applied,
    pages: snapshot.pages,
    rows,
    since: isWhole ? snapshot.since_day : ENDLESS,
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

/**
 * Wages are paid from a device once the service has confirmed its copy. That answer may have been lost, or somebody was
 * taken on while it was counted: so it is asked for again whenever somebody wants to pay, and when the line returns.
 */
export async function confirmCopy({ http, db = localRows() }: Pick<SeedOptions, 'http' | 'db'> = {}) {
  for (let tries = 0; tries < 2; tries++) {
    if (await isSettlementUnlocked({ db })) return true
    await seedFactoryUsers({ force: true, http, db })
  }
  return isSettlementUnlocked({ db })
}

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
    if (await isSeeded('factory_users', db)) await confirmCopy({ http, db })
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
  await forgetOldAnswers().catch(() => undefined)
  // Whoever works for himself has nothing to copy.
  if (!factoryOfBook(storedScope())) return { ...about, skipped: true, reason: 'no_factory' }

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
