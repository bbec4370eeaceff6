import type { SQLiteDBConnection } from '@capacitor-community/sqlite'
import { build } from '@/platform/page/build'
import { isNativeApp } from '@/platform/hosts/native'
import { localStore, RESPONSE_KEY_PREFIX } from '@/platform/device/storage'
import { pageTable, type KeyedRow, type PageTable, type Row } from './pageTable'
import { storedScope, type StoreScope } from './scope'

export type { Row }

/** Writes that the service hasn't accepted yet. */
export const OUTBOX_TABLE = 'sync_outbox'
/** The last response to each request. */
export const RESPONSES_TABLE = '_answers'

/**
 * Storage key for the names of all databases on this device. They share one secret, which may be deleted only
 * when none of them holds unsent writes.
 */
const KNOWN_DATABASES = 'tlx_databases'
const knownDatabases = () => localStore.getJson<string[]>(KNOWN_DATABASES) ?? []

/**
 * Whether the scope's database exists; always true in a browser. Check this first, because opening a database
 * creates it.
 */
export const mayHoldRows = ({ database }: StoreScope) => !isNativeApp() || knownDatabases().includes(database)

/** Loaded on demand, because only the native app needs this code. */
const encrypted = () => import('./encryptedDatabase')

// ---- one database at a time, one step after another

let open: { name: string; database: SQLiteDBConnection } | undefined
let lastStep: Promise<unknown> = Promise.resolve()

function runInOrder<T>(step: () => Promise<T>): Promise<T> {
  const result = lastStep.then(step)
  lastStep = result.catch(() => undefined)
  return result
}

async function closeCurrent() {
  const name = open?.name
  open = undefined
  if (name) await (await encrypted()).closeSqliteDatabase(name).catch(() => undefined)
}

async function connect(name: string): Promise<SQLiteDBConnection> {
  if (open?.name === name) return open.database
  await closeCurrent()
  const known = knownDatabases()
  if (!known.includes(name)) localStore.setJson(KNOWN_DATABASES, [...known, name])
  const database = await (await encrypted()).openSqliteDatabase(name)
  await upsertRows(database, '_probe', [{ ok: true, _pk: '__init__' }])
  await deleteRow(database, '_probe', '__init__')
  open = { name, database }
  return database
}

/** The scope's encrypted database; undefined in a browser, and if it can't be opened. */
async function databaseOf(scope: StoreScope): Promise<SQLiteDBConnection | undefined> {
  if (!isNativeApp()) return undefined
  const wasOpen = open?.name === scope.database
  try {
    const database = await connect(scope.database)
    if (!wasOpen) await syncUnsentWrites(scope, database)
    return database
  } catch (error) {
    console.warn('[local-db] SQLite unavailable, falling back to memory:', String(error))
    return undefined
  }
}

/** Whether a row in page storage is from this database, since several scopes may share that storage. */
const isOf = ({ database }: StoreScope, row: KeyedRow) =>
  [undefined, database].includes((row.scope as StoreScope | undefined)?.database)
const isNewer = (row: KeyedRow, other?: KeyedRow) => !(Number(other?.updatedAt) >= Number(row.updatedAt))

/**
 * Copies unsent writes in both directions between the database and page storage. Both hold them, because the
 * database can't be read without its secret, and can't always be opened when a write is made.
 */
async function syncUnsentWrites(scope: StoreScope, database: SQLiteDBConnection) {
  const pageRows = pageTableOf(scope, OUTBOX_TABLE)
  const databaseRows = new Map((await listRows(database, OUTBOX_TABLE)).map((row) => [row._pk, row]))
  const missed = pageRows.list().filter((row) => isOf(scope, row) && isNewer(row, databaseRows.get(row._pk)))
  await upsertRows(database, OUTBOX_TABLE, missed)
  for (const row of databaseRows.values()) if (!pageRows.get(row._pk)) pageRows.upsert(row)
}

// ---- rows in the database

interface StoredRow {
  pk: string
  row_json: string
}

/** Rows per statement: each has four values, and old phones allow 999 in all. */
const ROWS_AT_ONCE = 200

/** Writes many rows with each statement, because every call to the native plugin is slow. */
async function upsertRows(database: SQLiteDBConnection, table: string, rows: KeyedRow[]) {
  for (let start = 0; start < rows.length; start += ROWS_AT_ONCE) {
    const batch = rows.slice(start, start + ROWS_AT_ONCE)
    await database.run(
      `INSERT OR REPLACE INTO local_rows (table_name, pk, row_json, updated_at)
       VALUES ${batch.map(() => '(?, ?, ?, ?)').join()}`,
      batch.flatMap((row) => [table, row._pk, JSON.stringify(row), Date.now()]),
    )
  }
}

async function listRows(database: SQLiteDBConnection, table: string): Promise<KeyedRow[]> {
  const { values = [] } = await database.query(
    'SELECT pk, row_json FROM local_rows WHERE table_name = ? ORDER BY updated_at',
    [table],
  )
  return (values as StoredRow[]).flatMap(parseRow)
}

const deleteRow = (database: SQLiteDBConnection, table: string, key: string) =>
  database.run('DELETE FROM local_rows WHERE table_name = ? AND pk = ?', [table, key])

/** Deletes all rows except unsent writes. */
const deleteCopies = (database: SQLiteDBConnection) =>
  database.run('DELETE FROM local_rows WHERE table_name <> ?', [OUTBOX_TABLE])

/** A list with the parsed row, or an empty one if the row is damaged. */
function parseRow({ pk, row_json }: StoredRow): KeyedRow[] {
  try {
    const row = JSON.parse(row_json) as KeyedRow
    row._pk = pk
    return [row]
  } catch {
    return []
  }
}

// ---- rows in page storage: page memory or local storage

const pageTables = new Map<string, PageTable>()

/** Tables that are kept in local storage if there is no database, with their keys there. */
const STORED: Record<string, string | undefined> = {
  [OUTBOX_TABLE]: 'tlx-outbox-v1',
  [RESPONSES_TABLE]: RESPONSE_KEY_PREFIX,
}

function pageTableOf(scope: StoreScope, table: string): PageTable {
  const name = `${scope.copy}:${table}`
  let rows = pageTables.get(name)
  if (!rows) {
    const storage = STORED[table]
    rows = pageTable(storage && `${storage}:${name}`)
    pageTables.set(name, rows)
  }
  return rows
}

// ---- the store

/** Reads and writes the rows of one scope. Keeps to that scope even if another user signs in meanwhile. */
export function localRows(scope: StoreScope = storedScope()) {
  const withTable = <T>(
    table: string,
    inDatabase: (database: SQLiteDBConnection) => Promise<T>,
    inPage: (rows: PageTable) => T,
  ) =>
    runInOrder(async () => {
      const database = await databaseOf(scope)
      if (!database) return inPage(pageTableOf(scope, table))
      try {
        return await inDatabase(database)
      } catch (failure) {
        // The app may have closed the database in the background, or the phone may be full.
        console.warn('[local-db] opened anew after:', String(failure))
        await closeCurrent()
      }
      const reopened = await databaseOf(scope)
      return reopened ? inDatabase(reopened) : inPage(pageTableOf(scope, table))
    })

  /** The second copy of unsent writes in page storage; other tables have none. */
  const pageCopyOf = (table: string) => (table === OUTBOX_TABLE ? pageTableOf(scope, table) : undefined)

  /** Inserts or replaces rows by key. Returns false if local storage refused any of them. */
  const upsertAll = (table: string, entries: [key: string | number, row: object][]): Promise<boolean> => {
    const pageRows = pageCopyOf(table)
    const keyed = entries.map(([key, row]) => ({ ...row, _pk: String(key) }))
    return withTable(
      table,
      async (database) => {
        keyed.forEach((row) => pageRows?.upsert(row))
        await upsertRows(database, table, keyed)
        return true
      },
      (rows) => keyed.map(rows.upsert).every(Boolean),
    )
  }

  return {
    scope,
    upsertAll,
    upsert: (table: string, key: string | number, row: object) => upsertAll(table, [[key, row]]),

    get<T extends object = Row>(
      table: string,
      key: string | number,
    ): Promise<(T & { _pk: string }) | undefined> {
      return withTable(
        table,
        async (database) => {
          const { values = [] } = await database.query(
            'SELECT pk, row_json FROM local_rows WHERE table_name = ? AND pk = ? LIMIT 1',
            [table, String(key)],
          )
          return (values as StoredRow[]).flatMap(parseRow)[0]
        },
        (rows) => rows.get(String(key)),
      ) as Promise<(T & { _pk: string }) | undefined>
    },

    list<T extends object = Row>(table: string): Promise<(T & { _pk: string })[]> {
      return withTable(
        table,
        (database) => listRows(database, table),
        (rows) => rows.list(),
      ) as Promise<(T & { _pk: string })[]>
    },

    delete(table: string, key: string | number): Promise<boolean> {
      return withTable(
        table,
        async (database) => {
          pageCopyOf(table)?.delete(String(key))
          return ((await deleteRow(database, table, String(key))).changes?.changes ?? 0) > 0
        },
        (rows) => rows.delete(String(key)),
      )
    },

    /** Deletes the rows of a table or, with `before`, only those written before that time. */
    clear: (table: string, before = Number.MAX_SAFE_INTEGER): Promise<unknown> =>
      withTable<unknown>(
        table,
        (database) =>
          database.run('DELETE FROM local_rows WHERE table_name = ? AND updated_at < ?', [table, before]),
        (rows) =>
          rows
            .list()
            .filter(({ updatedAt }) => !(Number(updatedAt) >= before))
            .forEach(({ _pk }) => rows.delete(_pk)),
      ),

    /** Deletes everything from the database except unsent writes. */
    clearMirror: () =>
      runInOrder(async () => {
        const database = await databaseOf(scope)
        if (database) await deleteCopies(database)
      }),
  }
}

/** The rows of one scope: see `localRows`. */
export type LocalRows = ReturnType<typeof localRows>

/** Stores a row of the signed-in user. Returns false if local storage refused it. */
export const localUpsert = (table: string, key: string | number, row: object) =>
  localRows().upsert(table, key, row)
/** A row of the signed-in user; undefined if it is missing. */
export const localGet = <T extends object = Row>(table: string, key: string | number) =>
  localRows().get<T>(table, key)
/** All rows of one of the signed-in user's tables. */
export const localList = <T extends object = Row>(table: string) => localRows().list<T>(table)
/** Deletes a row of the signed-in user. Returns whether it existed. */
export const localDelete = (table: string, key: string | number) => localRows().delete(table, key)

/** Opens the scope's encrypted database. Returns false in a browser, and if it can't be opened. */
export const openLocalStore = (scope = storedScope()) =>
  runInOrder(async () => Boolean(await databaseOf(scope)))

/**
 * Whether the build or a setting on this device has switched the mirror off, so that all lists come from the
 * service.
 */
export const isForcedOnline = () => build.forceOnline || localStore.get('tlx_force_online') === '1'

/**
 * Whether lists may be read from the mirror: only in the native app, unless `isForcedOnline`, and only if its
 * database can be opened.
 */
export const isLocalReadEnabled = async () => !isForcedOnline() && isNativeApp() && (await openLocalStore())

/**
 * Opens the encrypted database of the account in local storage, and closes the previous one. `persistent` is
 * false in a browser, and if the database can't be opened.
 */
export async function switchLocalDbScopeFromStorage() {
  const scope = storedScope()
  const changed = open?.name !== scope.database
  return { dbName: scope.database, changed, persistent: await openLocalStore(scope) }
}

/**
 * Deletes the mirrored data of all users from the native app. Unsent writes are kept, because they decide
 * wages, and so is the secret that is needed to read them.
 */
export function clearLocalDatabase(): Promise<void> {
  return runInOrder(async () => {
    if (isNativeApp()) await clearMirrors().catch(() => undefined)
    await closeCurrent()
  })
}

async function clearMirrors() {
  const left: string[] = []
  for (const name of knownDatabases()) {
    // A database that can't be opened now must not prevent the others from being cleared.
    if (await clearMirror(name).catch(() => true)) left.push(name)
  }
  localStore.setJson(KNOWN_DATABASES, left)
  if (!left.length) await (await encrypted()).forgetEncryptionSecret()
}

/** Deletes a database, or all but its unsent writes if it has any. Returns whether it has. */
async function clearMirror(name: string): Promise<boolean> {
  const database = await connect(name)
  await deleteCopies(database)
  const { values = [] } = await database.query('SELECT pk FROM local_rows LIMIT 1')
  if (values.length > 0) return true
  open = undefined
  await (await encrypted()).deleteSqliteDatabase(name)
  return false
}
