import { randomUUID } from 'node:crypto'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import Sqlite from 'libsql'
import { now } from './clock'
import { above, Condition } from './conditions'
import { DECISIVE, decisivePart, KINDS_USED_AFTER_DELETION } from './formerStates'
import { type Histories, HISTORY_INDEXES, indexFor } from './histories'
import type { Fields, Kind, Kinds, Row } from './kinds'

export type * from './kinds'

/** For code that treats all kinds alike: the rows get the type `Fields`. */
export const anyKind = (kind: string) => kind as 'any'

/** The fields of a new row. */
type NewRow<K extends Kind> = Kinds[K] & {
  created_at?: string
  updated_at?: string
  factory_id?: number | null
}
/** Allows no fields that `T` lacks, which finds misspelt names even in objects composed of several. */
type NoOtherFields<F, T> = { [Field in Exclude<keyof F, keyof T | number>]: never }

type FieldOf<K extends Kind> = keyof Row<Kinds[K]> & string

/**
 * The values that a row's fields must have, or conditions such as `since(day)`. Null and undefined select
 * rows without a value.
 */
export type Where<K extends Kind> = {
  [Field in keyof Row<Kinds[K]>]?: Row<Kinds[K]>[Field] | Condition | null
} & { user_id?: unknown; factory_id?: unknown }

/** Like `Where`, but also finds misspelt fields in composed objects. */
export type Filter<K extends Kind, W> = W & Where<K> & NoOtherFields<W, Where<K>>

/** For kinds that grow every day: requires one of the indexed fields. */
type IndexedField<K> = K extends keyof Histories
  ? { [Field in Histories[K][number][number] | 'id' | 'created_at']: Record<Field, unknown> }[
      Histories[K][number][number] | 'id' | 'created_at']
  : unknown
/** The arguments of a query: which rows to load. Kinds that grow every day require an indexed field. */
export type QueryArguments<K extends Kind, W = Where<K>> = K extends keyof Histories
  ? [where: Filter<K, W> & IndexedField<K>]
  : [where?: Filter<K, W>]

export interface PageQuery<Field = string> {
  /** The field by which the rows are sorted, in descending order. */
  newest?: Field
  /** Number of rows to skip. */
  start?: number
  /** Number of rows; if missing, all that follow. */
  size?: number
  /** A text that one of the `searched` fields must contain, ignoring case. */
  word?: string
  searched?: Field[]
}
/** A stored write with its response. Its body is kept only as a digest, because it may contain a secret. */
interface AcceptedWrite {
  digest: string
  answer: string
}

interface Change {
  seq: number
  kind: Kind
  row_id: number
}

/** Fields with an index, because most queries use them. Queries by other fields are slower. */
const INDEXED = ['user_id', 'factory_id', 'token_hash']

/** SQL for adding a row's change to the journal, if the row belongs to a factory. */
function journalSql(row: 'old' | 'new') {
  const factoryId = `${row}.data ->> '$.factory_id'`
  return `REPLACE INTO journal (factory_id, kind, row_id)
    SELECT ${factoryId}, ${row}.kind, ${row}.id WHERE ${factoryId} IS NOT NULL;`
}

/**
 * The journal contains the latest change of each row that belongs to a factory. The database writes it by
 * triggers, so that no change is missed. A row that moves to another factory is listed for both.
 */
const JOURNAL = `
  CREATE TABLE IF NOT EXISTS journal (
    seq INTEGER PRIMARY KEY AUTOINCREMENT, factory_id INTEGER, kind TEXT, row_id INTEGER, UNIQUE (factory_id, row_id));
  CREATE TRIGGER IF NOT EXISTS journal_INSERT AFTER INSERT ON rows BEGIN ${journalSql('new')} END;
  CREATE TRIGGER IF NOT EXISTS journal_UPDATE AFTER UPDATE ON rows BEGIN ${journalSql('old')} ${journalSql('new')} END;
  CREATE TRIGGER IF NOT EXISTS journal_DELETE AFTER DELETE ON rows BEGIN ${journalSql('old')} END;`

const countSql = (row: 'old' | 'new', change: number) =>
  `INSERT INTO counts SELECT ${row}.data ->> '$.factory_id', ${row}.kind, ifnull(${row}.data ->> '$.status', ''), ${change}
    WHERE ${row}.data ->> '$.factory_id' IS NOT NULL
    ON CONFLICT DO UPDATE SET count = count + ${change};`

/** The number of a factory's rows by kind and status, since every page of a list includes the total. */
const COUNTS = `
  CREATE TABLE IF NOT EXISTS counts (
    factory_id INTEGER, kind TEXT, status, count INTEGER, PRIMARY KEY (factory_id, kind, status)) WITHOUT ROWID;
  INSERT INTO counts
    SELECT data ->> '$.factory_id' AS factory, kind, ifnull(data ->> '$.status', '') AS state, count(*) FROM rows
    WHERE factory IS NOT NULL AND NOT EXISTS (SELECT 1 FROM counts) GROUP BY factory, kind, state;
  CREATE TRIGGER IF NOT EXISTS count_INSERT AFTER INSERT ON rows BEGIN ${countSql('new', 1)} END;
  CREATE TRIGGER IF NOT EXISTS count_DELETE AFTER DELETE ON rows BEGIN ${countSql('old', -1)} END;
  CREATE TRIGGER IF NOT EXISTS count_UPDATE AFTER UPDATE ON rows
    WHEN old.data ->> '$.factory_id' IS NOT new.data ->> '$.factory_id'
      OR old.data ->> '$.status' IS NOT new.data ->> '$.status'
    BEGIN ${countSql('old', -1)} ${countSql('new', 1)} END;`

/** Converts a value for SQLite, which stores booleans as 1 and 0, also in JSON. */
const toSqlite = (value: unknown) => (typeof value === 'boolean' ? Number(value) : (value ?? null))

/** Number of rows that are read at a time when the caller may not need all. */
const BATCH_SIZE = 250

const checkedName = (name: string) => (/^\w+$/.test(name) ? name : refuseName(name))
function refuseName(name: string): never {
  throw new Error(`no name of a kind or field: ${name}`)
}
const column = (field: string) => (field === 'id' ? 'id' : `data ->> '$.${checkedName(field)}'`)

/** The "FROM … WHERE …" of a query, and its values. */
function rowsWhere(kind: string, where: Fields, { newest, word = '', searched = [] }: PageQuery = {}) {
  const wanted = word.trim().toLowerCase()
  const words = wanted ? searched : []
  const fields = Object.entries(where)
  const tests = fields.map(([field, value]) => {
    if (value instanceof Condition) return value.test(column(field))
    return `${column(field)} ${value == null ? 'IS NULL' : '= ?'}`
  })
  if (words.length) tests.push(`(${words.map((field) => `instr(lower(${column(field)}), ?)`).join(' OR ')})`)
  const values = fields.flatMap(([, value]) =>
    value instanceof Condition ? value.values : value == null ? [] : [value],
  )
  const index = indexFor(kind, Object.keys(where), newest)
  return {
    rows: `FROM rows${index} WHERE ${[`kind = '${checkedName(kind)}'`, ...tests].join(' AND ')}`,
    values: [...values, ...words.map(() => wanted)],
  }
}

/** Calls `use` with the path of a temporary file, and then deletes the file. */
function withTemporaryFile<T>(use: (file: string) => T): T {
  const file = join(tmpdir(), `kelvra-copy-${randomUUID()}.db`)
  try {
    return use(file)
  } finally {
    rmSync(file, { force: true })
  }
}

/** Opens a copy as a new database in memory. */
const openCopy = (copy: Buffer) =>
  withTemporaryFile((file) => {
    const name = `file:${randomUUID()}?mode=memory&cache=shared`
    const sqlite = new Sqlite(name)
    writeFileSync(file, copy)
    const source = new Sqlite(file)
    source.exec(`VACUUM INTO '${name}'`)
    source.close()
    return sqlite
  })

export type Database = ReturnType<typeof openDatabase>

/**
 * Opens a database, which stores records as JSON rows by kind:
 *
 *     const place = db.insert('place', { user_id: 7, name: '东城工地' })
 *     db.find('place', { user_id: 7, status: 'active' })
 *
 * Ids are unique across all kinds.
 */
export function openDatabase(file: string | Buffer) {
  if (typeof file === 'string' && file !== ':memory:') mkdirSync(dirname(file), { recursive: true })
  const sqlite = typeof file === 'string' ? new Sqlite(file) : openCopy(file)
  sqlite.exec(`
    PRAGMA busy_timeout = 5000;
    PRAGMA journal_mode = WAL;
    CREATE TABLE IF NOT EXISTS rows (id INTEGER PRIMARY KEY AUTOINCREMENT, kind TEXT NOT NULL, data TEXT NOT NULL);
    CREATE INDEX IF NOT EXISTS rows_by_kind ON rows (kind);
    ${INDEXED.map((field) => `CREATE INDEX IF NOT EXISTS rows_by_${field} ON rows (kind, data ->> '$.${field}');`).join('\n')}
    CREATE TABLE IF NOT EXISTS former_states (row_id INTEGER, kind TEXT, until INTEGER, was TEXT);
    CREATE INDEX IF NOT EXISTS former_states_by_row ON former_states (row_id, until);
    CREATE TABLE IF NOT EXISTS said (row_id INTEGER, field TEXT, at INTEGER, PRIMARY KEY (row_id, field)) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS accepted_writes (
      user_id INTEGER, key TEXT, digest TEXT, answer TEXT, PRIMARY KEY (user_id, key)) WITHOUT ROWID;
    INSERT INTO sqlite_sequence (name, seq)
      SELECT 'rows', 100000 WHERE NOT EXISTS (SELECT 1 FROM sqlite_sequence WHERE name = 'rows');
    ${HISTORY_INDEXES.join('\n')}
    ${JOURNAL}
    ${COUNTS}
  `)

  /**
   * Passes the values in one array, because libsql fails on a single `null`, and without booleans, on which
   * it aborts the process.
   */
  function prepare(text: string) {
    const statement = sqlite.prepare<[unknown[]]>(text)
    return {
      all: (...values: unknown[]) => statement.all(values.map(toSqlite)),
      get: (...values: unknown[]) => statement.get(values.map(toSqlite)),
      run: (...values: unknown[]) => statement.run(values.map(toSqlite)),
    }
  }
  const statements = new Map<string, ReturnType<typeof prepare>>()
  function sql(text: string) {
    let statement = statements.get(text)
    if (!statement) statements.set(text, (statement = prepare(text)))
    return statement
  }
  /** Runs `work` in a transaction, or in a savepoint of the current one, and keeps or undoes its writes. */
  function transact<T>(work: () => T, end: 'keep' | 'undo'): T {
    const [begin, keep, undo] = sqlite.inTransaction
      ? ['SAVEPOINT part', 'RELEASE part', 'ROLLBACK TO part; RELEASE part']
      : ['BEGIN IMMEDIATE', 'COMMIT', 'ROLLBACK']
    sqlite.exec(begin)
    try {
      const result = work()
      if (result instanceof Promise) throw new TypeError('a transaction must not wait')
      sqlite.exec(end === 'keep' ? keep : undo)
      return result
    } catch (failure) {
      if (sqlite.inTransaction) sqlite.exec(undo)
      throw failure
    }
  }
  const read = <T>(row: unknown) => {
    const { id, data } = row as { id: number; data: string }
    return { id, ...JSON.parse(data) } as Row<T>
  }

  function find<K extends Kind, W = Where<K>>(kind: K, ...[where]: QueryArguments<K, W>): Row<Kinds[K]>[] {
    const { rows, values } = rowsWhere(kind, where ?? {})
    return sql(`SELECT id, data ${rows} ORDER BY id`)
      .all(...values)
      .map((row) => read<Kinds[K]>(row))
  }
  function first<K extends Kind, W = Where<K>>(
    kind: K,
    ...[where]: QueryArguments<K, W>
  ): Row<Kinds[K]> | undefined {
    const { rows, values } = rowsWhere(kind, where ?? {})
    const row = sql(`SELECT id, data ${rows} ORDER BY id LIMIT 1`).get(...values)
    return row ? read<Kinds[K]>(row) : undefined
  }
  function get<K extends Kind>(kind: K, id: number): Row<Kinds[K]> | undefined {
    const row = sql('SELECT id, data FROM rows WHERE id = ? AND kind = ?').get(id, kind)
    return row ? read<Kinds[K]>(row) : undefined
  }
  /** Stores the values that a change or deletion removes, if queued work entries may depend on them. */
  const storeFormerValues = (kind: Kind, id: number, was?: object) =>
    was && sql('INSERT INTO former_states VALUES (?, ?, ?, ?)').run(id, kind, Date.now(), JSON.stringify(was))
  /** When the user made the entry that is being stored, in milliseconds. */
  let enteredMs: number | undefined
  /** Stores for each changed field when the user made the change. */
  function storeChangeTimes(id: number, before: object, after: object) {
    if (!enteredMs) return
    for (const [field, value] of Object.entries(after))
      if (field !== 'updated_at' && JSON.stringify(value) !== JSON.stringify(Reflect.get(before, field)))
        sql('INSERT INTO said VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET at = max(at, excluded.at)').run(
          id,
          field,
          enteredMs,
        )
  }
  function count<K extends Kind>(kind: K, where: Where<K>, query?: PageQuery<FieldOf<K>>) {
    const { factory_id, status, ...others } = where as Fields
    const isKnown =
      factory_id && !Object.keys(others).length && !query?.word && !(status instanceof Condition)
    const { rows, values } = rowsWhere(kind, where, query)
    const result = isKnown
      ? sql(
          'SELECT total(count) AS count FROM counts WHERE factory_id = ? AND kind = ? AND status = ifnull(?, status)',
        ).get(factory_id, kind, status === null ? '' : status)
      : sql(`SELECT count(*) AS count ${rows}`).get(...values)
    return (result as { count: number }).count
  }

  const db = {
    /** The rows that match the conditions, oldest first. */
    find,
    /** The oldest row that matches. */
    first,
    get,
    count: <K extends Kind, W = Where<K>>(kind: K, where: Filter<K, W>) => count(kind, where),

    /** The sum of a field over the rows that match. */
    sum<K extends Kind, W = Where<K>>(kind: K, where: Filter<K, W>, field: FieldOf<K>) {
      const { rows, values } = rowsWhere(kind, where)
      const { total } = sql(`SELECT total(${column(field)}) AS total ${rows}`).get(...values) as {
        total: number
      }
      return total
    },

    /** The different values of a field in the rows that match. */
    valuesOf<K extends Kind, Field extends keyof Kinds[K] & string, W = Where<K>>(
      kind: K,
      where: Filter<K, W>,
      field: Field,
    ) {
      const { rows, values } = rowsWhere(kind, where)
      const found = sql(`SELECT DISTINCT ${column(field)} AS value ${rows}`).all(...values)
      return (found as { value: Kinds[K][Field] }[]).map(({ value }) => value)
    },

    /** A page of the rows that match, newest first, and the total number of rows. */
    page<K extends Kind, W = Where<K>>(kind: K, where: Filter<K, W>, query: PageQuery<FieldOf<K>> = {}) {
      const { newest = 'id', start = 0, size = -1 } = query
      const { rows, values } = rowsWhere(kind, where, query)
      const list = sql(`SELECT id, data ${rows} ORDER BY ${column(newest)} DESC, id DESC LIMIT ? OFFSET ?`)
        .all(...values, size, start)
        .map((row) => read<Kinds[K]>(row))
      return { list, total: count(kind, where, query) }
    },

    /**
     * Iterates over the rows that match, after the given id. Reads them in batches, so the caller can stop
     * early.
     */
    *each<K extends Kind>(kind: K, where: Where<K>, afterId = 0): Generator<Row<Kinds[K]>> {
      const { rows, values } = rowsWhere(kind, { ...where, id: above(afterId) })
      const part = sql(`SELECT id, data ${rows} ORDER BY id LIMIT ${BATCH_SIZE}`).all(...values)
      for (const row of part) yield read<Kinds[K]>(row)
      if (part.length === BATCH_SIZE) yield* db.each(kind, where, (part.at(-1) as { id: number }).id)
    },

    insert<K extends Kind, F extends NewRow<K>>(
      kind: K,
      fields: F & NoOtherFields<F, NewRow<K>>,
    ): Row<Kinds[K]> {
      const data = { created_at: now(), ...fields }
      const { lastInsertRowid } = sql('INSERT INTO rows (kind, data) VALUES (?, ?)').run(
        kind,
        JSON.stringify(data),
      )
      return { id: Number(lastInsertRowid), ...data } as unknown as Row<Kinds[K]>
    },

    /** Changes the given fields, and returns the whole row. */
    change<K extends Kind, F extends Partial<Kinds[K]>>(
      kind: K,
      id: number,
      fields: F & NoOtherFields<F, NewRow<K>>,
    ): Row<Kinds[K]> {
      const row = get(kind, id)
      if (!row) throw new Error(`no ${kind} ${id}`)
      const { id: _, ...data } = { ...row, updated_at: now(), ...fields }
      storeFormerValues(kind, id, decisivePart(kind, row, data))
      storeChangeTimes(id, row, fields)
      sql('UPDATE rows SET data = ? WHERE id = ?').run(JSON.stringify(data), id)
      return { id, ...data } as unknown as Row<Kinds[K]>
    },

    /**
     * The row with its `DECISIVE` fields as they were at that moment. A row deleted since is only found if
     * its kind is among `KINDS_USED_AFTER_DELETION`.
     */
    asOf<K extends Kind>(kind: K, id: number, moment: number): Row<Kinds[K]> | undefined {
      const former = sql(
        'SELECT was FROM former_states WHERE row_id = ? AND until >= ? AND kind = ? ORDER BY rowid DESC',
      ).all(id, moment, kind) as { was: string }[]
      const row = get(kind, id)
      if (!former.length) return row
      return Object.assign({ id }, row, ...former.map(({ was }) => JSON.parse(was) as object)) as Row<
        Kinds[K]
      >
    },

    /** The fields of a row that were changed by an entry made after that moment. */
    fieldsChangedAfter: (id: number, moment: number) =>
      (sql('SELECT field FROM said WHERE row_id = ? AND at > ?').all(id, moment) as { field: string }[]).map(
        ({ field }) => field,
      ),
    /** Deletes former values that were a mistake. Entries that arrive later then use the current value. */
    forgetFormer<K extends Kind>(kind: K, id: number, field: keyof Kinds[K] & string, since: number) {
      sql(
        'UPDATE former_states SET was = json_remove(was, ?) WHERE row_id = ? AND kind = ? AND until > ?',
      ).run(`$.${field}`, id, kind, since)
    },

    /** Deletes a row, and returns whether it existed. */
    remove(kind: Kind, id: number) {
      sql('DELETE FROM said WHERE row_id = ?').run(id)
      if (KINDS_USED_AFTER_DELETION.includes(kind)) storeFormerValues(kind, id, get(kind, id))
      else if (kind in DECISIVE) sql('DELETE FROM former_states WHERE row_id = ?').run(id)
      return sql('DELETE FROM rows WHERE id = ? AND kind = ?').run(id, kind).changes > 0
    },

    /** The changes in a factory's journal after the given sequence number, in order. */
    *changesAfter(factoryId: number, seq: number): Generator<Change> {
      // With the plus, SQLite reads the journal in order. Otherwise, it would sort all lines of the factory
      // for each batch.
      const part = sql(
        `SELECT seq, kind, row_id FROM journal WHERE +factory_id = ? AND seq > ? ORDER BY seq LIMIT ${BATCH_SIZE}`,
      ).all(factoryId, seq) as Change[]
      yield* part
      if (part.length === BATCH_SIZE) yield* db.changesAfter(factoryId, part.at(-1)!.seq)
    },

    /** The latest sequence number in a factory's journal. */
    lastChange(factoryId: number) {
      const { last } = sql('SELECT max(seq) AS last FROM journal WHERE factory_id = ?').get(factoryId) as {
        last: number | null
      }
      return last ?? 0
    },

    /** Empties the journal, because the initial data aren't changes that a device has to load. */
    forgetChanges() {
      sqlite.exec('DELETE FROM journal')
    },

    /** The user's stored write with this idempotency key, including its response. */
    acceptedWrite: (userId: number, key: string) =>
      sql('SELECT digest, answer FROM accepted_writes WHERE user_id = ? AND key = ?').get(userId, key) as
        AcceptedWrite | undefined,

    keepAcceptedWrite(userId: number, key: string, { digest, answer }: AcceptedWrite) {
      sql('INSERT INTO accepted_writes (user_id, key, digest, answer) VALUES (?, ?, ?, ?)').run(
        userId,
        key,
        digest,
        answer,
      )
    },

    /** Runs `work` in a transaction. `entryMs` is the time at which the user made the entry. */
    atomically<T>(work: () => T, entryMs?: number): T {
      enteredMs = entryMs
      try {
        return transact(work, 'keep')
      } finally {
        enteredMs = undefined
      }
    },

    /** Returns the result of `work`, and undoes everything that it wrote. */
    dryRun: <T>(work: () => T) => transact(work, 'undo'),

    /** The content of the database. `openDatabase` can open it as a new one. */
    copy: () =>
      withTemporaryFile((file) => {
        sql('VACUUM INTO ?').run(file)
        return readFileSync(file)
      }),
    close: () => sqlite.close(),
  }
  return db
}
