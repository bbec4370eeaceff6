import { announceChanges } from '@/core/changes'
import { type DataChangedType, onDataChanged } from '@/core/events'
import { httpClient, type HttpClient } from '@/core/http/client'
import type { OldCopy, CopyListener } from '@/core/http/copies'
import { readJson } from '@/core/http/readJson'
import { localStore } from '@/platform/device/storage'
import { isNativeApp } from '@/platform/hosts/native'
import { localRows, type LocalRows, type Row } from './localDatabase'
import { storedScope } from './scope'
import { isSettlementUnlocked, markSettlementUnlocked, readSyncMeta, writeSyncMeta } from './syncMeta'

/** Keeps the mirror, a copy of the factory's tables, up to date through the service's change feed. */

/** The part of the HTTP client that the sync uses; tests pass their own. */
export type Http = Pick<HttpClient, 'get' | 'post'>

/** The value itself if it is an array, else an empty list. */
export const rowsOf = (value: unknown) => (Array.isArray(value) ? (value as Row[]) : [])

/** Throws if another account has signed in since the work began: its mirror must not receive these rows. */
export function assertSameAccount({ scope }: LocalRows) {
  if (storedScope().database !== scope.database) throw new Error('account changed during sync')
}

const PAGE_OF_CHANGES = 500

interface ChangeOptions {
  cursor?: number
  limit?: number
  /** Returns only the current cursor. For a new mirror, because earlier changes are in its snapshots. */
  from?: 'now'
  http?: Http
}

/** Requests one page of changes from the service, but doesn't store them. */
export async function fetchChanges({
  cursor = 0,
  limit = PAGE_OF_CHANGES,
  from,
  http = httpClient,
}: ChangeOptions = {}) {
  const params = { cursor, limit, from }
  const response = Object(await http.get('/sync/changes', { params })) as Row
  return {
    rows: rowsOf(response.rows),
    next_cursor: Number(response.next_cursor) || cursor,
    permission_version: Number(response.permission_version) || 1,
    table_ready: response.table_ready !== false,
    server_time: response.server_time,
  }
}

function payloadOf(payload: unknown): Row | undefined {
  const row = typeof payload === 'string' ? readJson(payload) : payload
  return row !== null && typeof row === 'object' && !Array.isArray(row) ? (row as Row) : undefined
}

function normalizeChange(change: Row) {
  const table = String(change?.table ?? change?.table_name ?? '').trim()
  const pk = String(change?.pk ?? change?.row_pk ?? '')
  return { table, pk, isDelete: change?.op === 'delete', payload: payloadOf(change?.payload) }
}

/**
 * Snapshots that are being loaded. `changedKeys` are the rows that the change feed has changed meanwhile,
 * which the snapshot must not overwrite.
 */
export const runningSnapshots = new Set<{ database: string; table: string; changedKeys: Set<string> }>()

const runningSnapshotsOf = ({ scope }: LocalRows) =>
  [...runningSnapshots].filter(({ database }) => database === scope.database)

async function applyChanges(changes: Row[], db: LocalRows) {
  const counts = { applied: 0, skipped: 0, upserts: 0, deletes: 0, tables: [] as string[] }
  /** The latest version of each row, by table; undefined for a deleted row. */
  const tables = new Map<string, Map<string, Row | undefined>>()
  for (const change of changes) {
    const { table, pk, isDelete, payload } = normalizeChange(change)
    if (!table || !pk) {
      counts.skipped++
      continue
    }
    for (const running of runningSnapshotsOf(db)) if (running.table === table) running.changedKeys.add(pk)
    const row = payload && (payload.id ?? payload._pk) != null ? payload : { ...payload, id: pk }
    if (!tables.has(table)) tables.set(table, new Map())
    tables.get(table)!.set(pk, isDelete ? undefined : row)
    counts[isDelete ? 'deletes' : 'upserts']++
    counts.applied++
  }
  for (const [table, rows] of tables) {
    const changedRows = [...rows].flatMap(([pk, row]): [string, Row][] => (row ? [[pk, row]] : []))
    if (changedRows.length) await db.upsertAll(table, changedRows)
    for (const [pk, row] of rows) if (!row) await db.delete(table, pk)
    counts.tables.push(table)
  }
  return counts
}

/**
 * Clears the mirror when the user's rights have changed. Rows that he may no longer read must be deleted, and
 * newly permitted ones loaded.
 */
async function clearForNewRights(db: LocalRows) {
  const unlocked = await isSettlementUnlocked({ db })
  for (const running of runningSnapshotsOf(db)) runningSnapshots.delete(running)
  await db.clearMirror()
  await markSettlementUnlocked(unlocked, { db })
}

/**
 * Loads one page of changes into the mirror and stores the new cursor. If the user's rights have changed,
 * clears the mirror first.
 */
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
  const wasCleared = rights !== undefined && rights !== page.permission_version
  if (wasCleared) await clearForNewRights(db)
  const counts = await applyChanges(page.rows, db)
  await writeSyncMeta('changes_cursor', page.next_cursor, db)
  await writeSyncMeta('permission_version', page.permission_version, db)
  return { ...page, ...counts, cursor: page.next_cursor, wasCleared }
}

let lastCatchUp: Promise<unknown> = Promise.resolve()

/**
 * Loads all new changes into the mirror; a new mirror only stores the current cursor. Calls run one after
 * another, because an older response that arrives last would restore old rows.
 */
export function pullAllChanges(options: { http?: Http; db: LocalRows }) {
  const catchUp = lastCatchUp.then(async () => {
    const { seen } = changes
    const pulled = await pullAll(options)
    changes.mirrored = Math.max(changes.mirrored, seen)
    if (changes.mirrored === changes.seen) localStore.remove(LACKING_KEY)
    reloadOldLists()
    return pulled
  })
  lastCatchUp = catchUp.catch(() => undefined)
  return catchUp
}

/** Loads changes page by page until there are no more. */
async function pullAll(options: { http?: Http; db: LocalRows }) {
  const sum = { applied: 0, skipped: 0, upserts: 0, deletes: 0, cursor: 0 }
  const tables = new Set<string>()
  let wasCleared = false
  const from = (await hasFeedCursor(options.db)) ? undefined : 'now'
  for (let isMore = true; isMore;) {
    const page = await pullChanges({ useStoredCursor: true, from, ...options })
    for (const count of ['applied', 'skipped', 'upserts', 'deletes'] as const) sum[count] += page[count]
    isMore = page.rows.length >= PAGE_OF_CHANGES && page.cursor !== sum.cursor
    sum.cursor = page.cursor
    wasCleared ||= page.wasCleared
    for (const table of page.tables) tables.add(table)
  }
  return { ...sum, tables: [...tables], wasCleared }
}

/** Whether this mirror has read the change feed before. */
export const hasFeedCursor = async (db: LocalRows) => (await readSyncMeta('changes_cursor', db)) !== undefined

/** The number of data changes that this page knows of, and how many of them the mirror contains. */
const changes = { seen: 0, mirrored: 0 }
/**
 * Storage key for the name of a mirror that lacks a write of this device. It is stored so that this is still
 * known after a restart.
 */
const LACKING_KEY = 'tlx_mirror_lacks'
let isAnnouncing = false
onDataChanged(() => {
  if (isAnnouncing || !isNativeApp()) return
  changes.seen++
  localStore.set(LACKING_KEY, storedScope().database)
})

const isLacking = ({ scope }: LocalRows) =>
  changes.mirrored < changes.seen || localStore.get(LACKING_KEY) === scope.database

/** Longest wait for the change feed before a list is read from the service instead. */
const PATIENCE_MS = 3000
let loadingChanges: Promise<boolean> | undefined

/**
 * Whether the mirror contains all writes from this device that the service has accepted. Loads missing
 * changes first, and returns false if that fails or takes more than a few seconds.
 */
export async function holdsOwnWrites(): Promise<boolean> {
  const db = localRows()
  while (isLacking(db)) {
    loadingChanges ??= pullAllChanges({ db })
      .then(() => true)
      .catch(() => false)
      .finally(() => (loadingChanges = undefined))
    const timeout = new Promise<boolean>((resolve) => setTimeout(() => resolve(false), PATIENCE_MS))
    if (!(await Promise.race([loadingChanges, timeout]))) return false
  }
  return true
}

/** The kind of data-changed event to raise when a mirrored table has changed. */
const CHANGE_TYPES: Record<string, DataChangedType> = {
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

/** Shortest time between two checks for changes, and between two syncs. */
export const PAUSE_MS = 5000

let lastCheck = -Infinity
/** The last check for changes failed, so the mirror may be outdated. */
let isUnreachable = false
/** Makes lists that were shown as old copies reload, once the service has responded. */
function reloadOldLists() {
  if (!isUnreachable) return
  isUnreachable = false
  window.dispatchEvent(new Event('late-answer'))
}
/** The listeners of lists that were shown since the current check for changes began. */
const copyListeners = new Set<CopyListener>()

/**
 * Checks for changes after a list was shown from the mirror, at most every few seconds; lists with changes
 * then reload. If the service can't be reached, `reportCopy` receives the list's age as an old copy.
 */
export async function checkForChanges(reportCopy: CopyListener) {
  if (isUnreachable) reportCopy(await lastSync())
  const isUnderWay = copyListeners.size > 0
  // No pause after a failure, because the user may have pressed the reload button above an old list.
  const isPaused = !isUnreachable && Date.now() - lastCheck < PAUSE_MS
  if (isUnderWay || !isPaused) copyListeners.add(reportCopy)
  if (isUnderWay || isPaused) return
  lastCheck = Date.now()
  try {
    await followChanges()
  } catch {
    isUnreachable = true
  }
  const waiting = [...copyListeners]
  copyListeners.clear()
  const copy = isUnreachable ? await lastSync() : undefined
  for (const reportCopy of waiting) reportCopy(copy)
}

/** When the mirror was last updated (now if it never was), and whether it lacks a write of this device. */
export async function lastSync(): Promise<OldCopy> {
  const db = localRows()
  const cursor = await db.get('_sync_meta', 'changes_cursor')
  return { at: Number(cursor?.updated_at) || Date.now(), isOutdated: isLacking(db) }
}

async function followChanges() {
  const { tables, wasCleared } = await pullAllChanges({ db: localRows() })
  const types = new Set(
    wasCleared ? Object.values(CHANGE_TYPES) : tables.flatMap((table) => CHANGE_TYPES[table] ?? []),
  )
  isAnnouncing = true
  announceChanges([...types])
  isAnnouncing = false
}
