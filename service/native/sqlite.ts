/*
 * Runs named SQLite databases in one folder and offers their operations by name through `call`,
 * which throws where an operation fails. The operations share a map of connections: one is
 * created, then opened, used for statements, closed and finally removed. A secret file lies beside
 * the databases, and a number derived from it is stamped into each database when it is opened and
 * compared at the next opening.
 */
import { createHash, randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import Database from 'libsql'

/**
 * All operations take this one shape. Each reads the fields that it needs and has a default for a
 * missing one.
 */
interface Options {
  database?: string
  dbNames?: string[]
  passphrase?: string
  statements?: string
  statement?: string
  values?: unknown[]
  jsonstring?: string
}

/**
 * Replaces the native shell's encrypted database with plain SQLite files, for the operations that the
 * application calls. Nothing is encrypted. Like the real one, it opens or deletes a file only with the secret
 * that the file was created with.
 */
export function createNativeSqlite(folder: string) {
  mkdirSync(folder, { recursive: true })
  const secretFile = join(folder, 'secret')
  // Characters other than letters, digits and underscores are replaced, so a name can't point
  // outside the folder: `my-app` is stored in `my_app.db`.
  const fileOf = (name = '') => join(folder, `${name.replace(/\W/g, '_')}.db`)
  // A missing name has no connection, and null marks a connection that was created but isn't open.
  const connections = new Map<string, Database.Database | null>()

  const isSecretStored = () => existsSync(secretFile)
  /** A number that identifies the secret, stored in SQLite's `user_version`. */
  const secretMark = () =>
    createHash('sha256')
      .update(isSecretStored() ? readFileSync(secretFile) : randomBytes(8))
      .digest()
      .readInt32BE() | 1

  function openFile(name: string) {
    const db = new Database(fileOf(name))
    // A new file has the version 0, which counts as unmarked. `secretMark` sets the lowest bit,
    // turning 6 into 7 for example, so a real mark is never 0. Without a stored secret the mark is
    // random, so a file that was marked earlier is refused.
    const { user_version: storedMark } = db.prepare('PRAGMA user_version').get() as { user_version: number }
    if (storedMark && storedMark !== secretMark()) {
      db.close()
      throw new Error('Error in creating the database: file is not a database')
    }
    db.pragma(`user_version = ${secretMark()}`)
    db.pragma('journal_mode = WAL')
    return db
  }

  // The write-ahead log that `openFile` turns on can leave two more files, which have to go with
  // the database.
  const removeFile = (name?: string) =>
    ['', '-wal', '-shm'].forEach((end) => rmSync(fileOf(name) + end, { force: true }))

  function opened({ database = '' }: Options) {
    const db = connections.get(database)
    if (!db) throw new Error(`Database ${database} not opened`)
    return db
  }

  // Keeps the name with null, so the connection can be opened again. An unknown name is ignored.
  function close({ database = '' }: Options) {
    connections.get(database)?.close()
    if (connections.has(database)) connections.set(database, null)
  }

  const operations = {
    isSecretStored: () => ({ result: isSecretStored() }),
    setEncryptionSecret({ passphrase = '' }: Options) {
      if (isSecretStored()) throw new Error('a passphrase has already been set')
      // Written before the loop, because `openFile` compares each file with the stored secret.
      writeFileSync(secretFile, passphrase, { mode: 0o600 })
      // Like the real plugin, fails if a file was created with another secret, but keeps the new one.
      for (const file of readdirSync(folder).filter((name) => name.endsWith('.db'))) {
        try {
          openFile(basename(file, '.db')).close()
        } catch {
          throw new Error(`State for: ${file} not correct`)
        }
      }
    },
    // The database files stay and keep their marks. Setting the same passphrase again gives the
    // same mark and makes them usable.
    clearEncryptionSecret() {
      for (const database of connections.keys()) close({ database })
      connections.clear()
      rmSync(secretFile, { force: true })
    },
    /** After a reload, the page doesn't know the connections that are still open. */
    checkConnectionsConsistency({ dbNames = [] }: Options) {
      // With `a` and `c` connected and `['a', 'b']` passed, `c` is closed and removed, and the
      // result is false because `b` is missing.
      for (const name of connections.keys()) {
        if (dbNames.includes(name)) continue
        close({ database: name })
        connections.delete(name)
      }
      return { result: dbNames.length > 0 && dbNames.every((name) => connections.has(name)) }
    },
    createConnection({ database = '' }: Options) {
      if (connections.has(database)) throw new Error(`Connection ${database} already exists`)
      connections.set(database, null)
    },
    closeConnection(options: Options) {
      close(options)
      connections.delete(options.database ?? '')
    },
    isDBOpen: ({ database = '' }: Options) => ({ result: Boolean(connections.get(database)) }),
    open({ database = '' }: Options) {
      if (!connections.has(database)) throw new Error(`No available connection for ${database}`)
      connections.set(database, openFile(database))
    },
    close,
    execute(options: Options) {
      opened(options).exec(options.statements ?? '')
      return { changes: { changes: 0 } }
    },
    run(options: Options) {
      const { changes } = opened(options)
        .prepare(options.statement ?? '')
        .run(options.values ?? [])
      return { changes: { changes } }
    },
    query: (options: Options) => ({
      values: opened(options)
        .prepare(options.statement ?? '')
        .all(options.values ?? []),
    }),
    deleteDatabase(options: Options) {
      // Opening checks the secret first, so a wrong one throws before anything is removed.
      if (!connections.get(options.database ?? '')) operations.open(options)
      close(options)
      removeFile(options.database)
    },
    /** Supports only the import that the application uses: replacing a database with an empty one. */
    importFromJson({ jsonstring = '{}' }: Options) {
      const { database, mode, overwrite } = JSON.parse(jsonstring) as Record<string, unknown>
      if (overwrite !== true || mode !== 'full') throw new Error('only a full import that overwrites')
      removeFile(String(database))
      // Opening creates the empty file and stamps it with the current mark.
      openFile(String(database)).close()
      return { changes: { changes: 0 } }
    },
  }

  return {
    operations: Object.keys(operations),
    call(operation: string, options: Options = {}): unknown {
      // Only own keys count, so inherited names such as `toString` are refused.
      if (!Object.hasOwn(operations, operation)) throw new Error(`${operation} is not implemented`)
      return operations[operation as keyof typeof operations](options)
    },
    close: () => [...connections.keys()].forEach((database) => close({ database })),
  }
}

export type NativeSqlite = ReturnType<typeof createNativeSqlite>
