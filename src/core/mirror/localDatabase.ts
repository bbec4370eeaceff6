import type { SQLiteDBConnection } from '@capacitor-community/sqlite'
import { build } from '@/platform/page/build'
import { isNativeApp } from '@/platform/hosts/native'
import { localStore, STORED_ANSWERS } from '@/platform/device/storage'
import { pageTable, type KeyedRow, type PageTable, type Row } from './pageTable'
import { storedScope, type StoreScope } from './scope'

export type { Row }

export const OUTBOX_TABLE = 'sync_outbox'
/** What the service last said to each question. */
export const ANSWERS_TABLE = '_answers'

/** Databases made on this device. All share one secret, so it may go only when none of them holds unsent writes. */
const KNOWN_DATABASES = 'tlx_databases'
const knownDatabases = () => localStore.getJson<string[]>(KNOWN_DATABASES) ?? []

/** To look into a database makes it; false for one that was never made here. */
export const mayHoldRows = ({ database }: StoreScope) => !isNativeApp() || knownDatabases().includes(database)

/** Only the native app has it, and finds its code on the device. */
const encrypted = () => import('./encryptedDatabase')

// ---- one database at a time, one step after another

let open: { name: string; database: SQLiteDBConnection } | undefined
let lastStep: Promise<unknown> = Promise.resolve()

function inTurn<T>(step: () => Promise<T>): Promise<T> {
  const mine = lastStep.then(step)
  lastStep = mine.catch(() => undefined)
  return mine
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

/** The encrypted database of the scope, or nothing where page memory has to do. */
async function databaseOf(scope: StoreScope): Promise<SQLiteDBConnection | undefined> {
  if (!isNativeApp()) return undefined
  const wasOpen = open?.name === scope.database
  try {
    const database = await connect(scope.database)
    if (!wasOpen) await joinUnsent(scope, database)
    return database
  } catch (error) {
    console.warn('[local-db] SQLite unavailable, falling back to memory:', String(error))
    return undefined
  }
}

/** Whether a row in page storage is of this database: a person's factory and his own book may share that storage. */
const isOf = ({ database }: StoreScope, row: KeyedRow) =>
  [undefined, database].includes((row.scope as StoreScope | undefined)?.database)
const isNewer = (row: KeyedRow, other?: KeyedRow) => !(Number(other?.updatedAt) >= Number(row.updatedAt))

/**
 * Unsent writes lie in page storage as well: nobody can read the database any more once its secret is gone. Each side
 * takes what it lacks, such as what was entered while the database could not be opened.
 */
async function joinUnsent(scope: StoreScope, database: SQLiteDBConnection) {
  const outside = pageTableOf(scope, OUTBOX_TABLE)
  const inside = new Map((await listRows(database, OUTBOX_TABLE)).map((row) => [row._pk, row]))
  const missed = outside.list().filter((row) => isOf(scope, row) && isNewer(row, inside.get(row._pk)))
  await upsertRows(database, OUTBOX_TABLE, missed)
  for (const row of inside.values()) if (!outside.get(row._pk)) outside.upsert(row)
}

// ---- rows in the database

interface StoredRow {
  pk: string
  row_json: string
}

/** As many as one statement may hold on old phones: four values a row, 999 in all. */
const ROWS_AT_ONCE = 200

/** A call of the shell costs far more than a row in it. */
async function upsertRows(database: SQLiteDBConnection, table: string, rows: KeyedRow[]) {
  for (let start = 0; start < rows.length; start += ROWS_AT_ONCE) {
    const some = rows.slice(start, start + ROWS_AT_ONCE)
    await database.run(
      `INSERT OR REPLACE INTO local_rows (table_name, pk, row_json, updated_at)
       VALUES ${some.map(() => '(?, ?, ?, ?)').join()}`,
      some.flatMap((row) => [table, row._pk, JSON.stringify(row), Date.now()]),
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

/** All rows but the unsent writes. */
const deleteCopies = (database: SQLiteDBConnection) =>
  database.run('DELETE FROM local_rows WHERE table_name <> ?', [OUTBOX_TABLE])

/** A damaged row costs only itself. */
function parseRow({ pk, row_json }: StoredRow): KeyedRow[] {
  try {
    const row = JSON.parse(row_json) as KeyedRow
    row._pk = pk
    return [row]
  } catch {
    return []
  }
}

// ---- rows in page memory

const pageTables = new Map<string, PageTable>()

/** What outlives the page also where there is no database. */
const STORED: Record<string, string | undefined> = {
  [OUTBOX_TABLE]: 'tlx-outbox-v1',
  [ANSWERS_TABLE]: STORED_ANSWERS,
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

/** The row operations of one scope. Long work keeps to the scope it began with, whoever signs in meanwhile. */
export function localRows(scope: StoreScope = storedScope()) {
  const at = <T>(
    table: string,
    inDatabase: (database: SQLiteDBConnection) => Promise<T>,
    inPage: (rows: PageTable) => T,
  ) =>
    inTurn(async () => {
      const database = await databaseOf(scope)
      if (!database) return inPage(pageTableOf(scope, table))
      try {
        return await inDatabase(database)
      } catch (failure) {
        // The shell may have closed it behind the page's back, and a full phone takes no row more.
        console.warn('[local-db] opened anew after:', String(failure))
        await closeCurrent()
      }
      const anew = await databaseOf(scope)
      return anew ? inDatabase(anew) : inPage(pageTableOf(scope, table))
    })

  /** Where the rows lie besides, as long as the database has them. */
  const outsideOf = (table: string) => (table === OUTBOX_TABLE ? pageTableOf(scope, table) : undefined)

  /** Many rows at once, each under the key that stands before it; false when one that should can't outlive the page. */
  const upsertAll = (table: string, entries: [key: string | number, row: object][]): Promise<boolean> => {
    const outside = outsideOf(table)
    const keyed = entries.map(([key, row]) => ({ ...row, _pk: String(key) }))
    return at(
      table,
      async (database) => {
        keyed.forEach((row) => outside?.upsert(row))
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
      return at(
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
      return at(
        table,
        (database) => listRows(database, table),
        (rows) => rows.list(),
      ) as Promise<(T & { _pk: string })[]>
    },

    delete(table: string, key: string | number): Promise<boolean> {
      return at(
        table,
        async (database) => {
          outsideOf(table)?.delete(String(key))
          return ((await deleteRow(database, table, String(key))).changes?.changes ?? 0) > 0
        },
        (rows) => rows.delete(String(key)),
      )
    },

    /** Empties a table; with a moment, only of what was written before it. */
    clear: (table: string, before = Number.MAX_SAFE_INTEGER): Promise<unknown> =>
      at<unknown>(
        table,
        (database) =>
          database.run('DELETE FROM local_rows WHERE table_name = ? AND updated_at < ?', [table, before]),
        (rows) =>
          rows
            .list()
            .filter(({ updatedAt }) => !(Number(updatedAt) >= before))
            .forEach(({ _pk }) => rows.delete(_pk)),
      ),

    /** Leaves nothing but the unsent writes. */
    clearMirror: () =>
      inTurn(async () => {
        const database = await databaseOf(scope)
        if (database) await deleteCopies(database)
      }),
  }
}

export type LocalRows = ReturnType<typeof localRows>

export const localUpsert = (table: string, key: string | number, row: object) =>
  localRows().upsert(table, key, row)
export const localGet = <T extends object = Row>(table: string, key: string | number) =>
  localRows().get<T>(table, key)
export const localList = <T extends object = Row>(table: string) => localRows().list<T>(table)
export const localDelete = (table: string, key: string | number) => localRows().delete(table, key)

/** True when the encrypted database serves the store, false when page memory does. */
export const openLocalStore = (scope = storedScope()) => inTurn(async () => Boolean(await databaseOf(scope)))

export const isForcedOnline = () => build.forceOnline || localStore.get('tlx_force_online') === '1'

/** Whether lists may be read from this device. */
export const isLocalReadEnabled = async () => !isForcedOnline() && isNativeApp() && (await openLocalStore())

/** Opens the database of the account that local storage names, and closes the one before. */
export async function switchLocalDbScopeFromStorage() {
  const scope = storedScope()
  const changed = open?.name !== scope.database
  return { dbName: scope.database, changed, persistent: await openLocalStore(scope) }
}

/**
 * Takes the mirrored data of everybody off this device. Unsent writes are somebody's wage: while any database holds one,
 * they stay, and with them the secret that makes them readable.
 */
export function clearLocalDatabase(): Promise<void> {
  return inTurn(async () => {
    if (isNativeApp()) await clearMirrors().catch(() => undefined)
    await closeCurrent()
  })
}

async function clearMirrors() {
  const left: string[] = []
  for (const name of knownDatabases()) {
    // One that can't be opened now must not keep the others from being cleared.
    if (await clearMirror(name).catch(() => true)) left.push(name)
  }
  localStore.setJson(KNOWN_DATABASES, left)
  if (!left.length) await (await encrypted()).forgetEncryptionSecret()
}

/** Answers whether unsent writes stay in it. */
async function clearMirror(name: string): Promise<boolean> {
  const database = await connect(name)
  await deleteCopies(database)
  const { values = [] } = await database.query('SELECT pk FROM local_rows LIMIT 1')
  if (values.length > 0) return true
  open = undefined
  await (await encrypted()).deleteSqliteDatabase(name)
  return false
}
