import type { SQLiteConnection, SQLiteDBConnection } from '@capacitor-community/sqlite'
import { loadSqlitePlugin } from '@/platform/hosts/native'

/** Version of the tables. It is stored in each database, for later versions of the app. */
export const LOCAL_SCHEMA_VERSION = '1'

const TABLES = `
CREATE TABLE IF NOT EXISTS local_rows (
  table_name TEXT NOT NULL, pk TEXT NOT NULL, row_json TEXT NOT NULL, updated_at INTEGER NOT NULL,
  PRIMARY KEY (table_name, pk));
CREATE TABLE IF NOT EXISTS local_meta (key TEXT PRIMARY KEY, value TEXT NOT NULL);`

let plugin: Promise<SQLiteConnection> | undefined

/** The plugin's connection manager, kept for as long as the page lives. */
function connections(): Promise<SQLiteConnection> {
  plugin ??= loadSqlitePlugin().then(
    ({ CapacitorSQLite, SQLiteConnection }) => new SQLiteConnection(CapacitorSQLite),
  )
  plugin.catch(() => (plugin = undefined))
  return plugin
}

function ignoreErrorsLike(pattern: RegExp) {
  return (failure: unknown) => {
    if (!pattern.test(String(failure))) throw failure
  }
}

function newSecret(): string {
  const bytes = new Uint8Array(32)
  crypto.getRandomValues(bytes)
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
}

async function ensureEncryptionSecret(sqlite: SQLiteConnection) {
  if ((await sqlite.isSecretStored()).result) return
  try {
    await sqlite.setEncryptionSecret(newSecret())
  } catch (refusal) {
    const isSet = /already been set/i.test(String(refusal)) || (await sqlite.isSecretStored()).result
    if (!isSet) throw refusal
  }
}

async function connect(sqlite: SQLiteConnection, name: string): Promise<SQLiteDBConnection> {
  if (!(await sqlite.isConnection(name, false)).result) {
    await sqlite.createConnection(name, true, 'secret', 1, false).catch(ignoreErrorsLike(/already exists/i))
  }
  return sqlite.retrieveConnection(name, false)
}

async function openIfClosed(database: SQLiteDBConnection) {
  if (!(await database.isDBOpen()).result) await database.open()
}

/**
 * Replaces an unreadable database with an empty one. The plugin can't delete it, because it would have to
 * open it first. An import overwrites the file without opening it.
 */
const replaceUnreadable = (sqlite: SQLiteConnection, name: string) =>
  sqlite.importFromJson(
    JSON.stringify({
      database: name,
      version: 1,
      encrypted: true,
      mode: 'full',
      overwrite: true,
      tables: [],
      views: [],
    }),
  )

/**
 * Opens an encrypted database. Creates it if it is missing, and replaces it with an empty one if it can't be
 * decrypted.
 */
export async function openSqliteDatabase(name: string): Promise<SQLiteDBConnection> {
  const sqlite = await connections()
  await sqlite.checkConnectionsConsistency()
  await ensureEncryptionSecret(sqlite)
  const database = await connect(sqlite, name)
  try {
    await openIfClosed(database)
  } catch (failure) {
    // The secret for this file is lost, so it can't be decrypted any more.
    ignoreErrorsLike(/file is not a database|file is encrypted|not a database|SQLITE_NOTADB/i)(failure)
    await replaceUnreadable(sqlite, name)
    await openIfClosed(database)
  }
  await database.execute(TABLES)
  await database.run('INSERT OR REPLACE INTO local_meta (key, value) VALUES (?, ?)', [
    'local_schema_version',
    LOCAL_SCHEMA_VERSION,
  ])
  return database
}

/** Closes a database that `openSqliteDatabase` has opened. Rejects if it isn't open. */
export async function closeSqliteDatabase(name: string): Promise<void> {
  const sqlite = await connections()
  const database = await sqlite.retrieveConnection(name, false)
  if ((await database.isDBOpen()).result) await database.close()
  await sqlite.closeConnection(name, false)
}

/** Deletes a database, which must be open. */
export async function deleteSqliteDatabase(name: string): Promise<void> {
  const sqlite = await connections()
  await (await sqlite.retrieveConnection(name, false)).delete()
  await sqlite.closeConnection(name, false)
}

/** Deletes the secret that all databases share, so that none of them can be read any more. */
export async function forgetEncryptionSecret(): Promise<void> {
  await (await connections()).clearEncryptionSecret()
}
