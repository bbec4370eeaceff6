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

/** A kind for whoever treats all of them alike, as the mirror does: its rows are just fields. */
export const anyKind = (kind: string) => kind as 'any'

/** A row as it is written down. */
type New<K extends Kind> = Kinds[K] & {
  created_at?: string
  updated_at?: string
  factory_id?: number | null
}
/** No other fields than these: a slip in the name of one is found also where rows are put together of parts. */
type Only<F, T> = { [Field in Exclude<keyof F, keyof T | number>]: never }

type FieldOf<K extends Kind> = keyof Row<Kinds[K]> & string

/** Fields with the values that they must have, or a condition such as `since(day)`. */
export type Where<K extends Kind> = {
  [Field in keyof Row<Kinds[K]>]?: Row<Kinds[K]>[Field] | Condition | null
} & { user_id?: unknown; factory_id?: unknown }

/** The same, put together of parts or not. */
export type Filter<K extends Kind, W> = W & Where<K> & Only<W, Where<K>>

/** One of the fields that a growing kind is found by. */
type Way<K> = K extends keyof Histories
  ? { [Field in Histories[K][number][number] | 'id' | 'created_at']: Record<Field, unknown> }[
      Histories[K][number][number] | 'id' | 'created_at']
  : unknown
export type Question<K extends Kind, W = Where<K>> = K extends keyof Histories
  ? [where: Filter<K, W> & Way<K>]
  : [where?: Filter<K, W>]

export interface PageAsked<Field = string> {
  /** The field by which the newest come first. */
  newest?: Field
  start?: number
  /** All that follow, when absent. */
  size?: number
  /** Stands in one of the searched fields, whatever the case of its letters. */
  word?: string
  searched?: Field[]
}
/** Tells one write from another by its digest; the body itself may hold a secret. */
interface AcceptedWrite {
  digest: string
  answer: string
}

interface Change {
  seq: number
  kind: Kind
  row_id: number
}

/** Fields that most questions select by; any other field may be asked for too, it is only read more slowly. */
const INDEXED = ['user_id', 'factory_id', 'token_hash']

/** Notes a change of the given state of a row, as far as the row belongs to a factory. */
function noteChange(row: 'old' | 'new') {
  const factoryId = `${row}.data ->> '$.factory_id'`
  return `REPLACE INTO journal (factory_id, kind, row_id)
    SELECT ${factoryId}, ${row}.kind, ${row}.id WHERE ${factoryId} IS NOT NULL;`
}

/**
 * A line for the newest change of each row that belongs to a factory, written by the database itself, so that no
 * write can be forgotten. A row that moves to another factory leaves a line in both.
 */
const JOURNAL = `
  CREATE TABLE IF NOT EXISTS journal (
    seq INTEGER PRIMARY KEY AUTOINCREMENT, factory_id INTEGER, kind TEXT, row_id INTEGER, UNIQUE (factory_id, row_id));
  CREATE TRIGGER IF NOT EXISTS journal_INSERT AFTER INSERT ON rows BEGIN ${noteChange('new')} END;
  CREATE TRIGGER IF NOT EXISTS journal_UPDATE AFTER UPDATE ON rows BEGIN ${noteChange('old')} ${noteChange('new')} END;
  CREATE TRIGGER IF NOT EXISTS journal_DELETE AFTER DELETE ON rows BEGIN ${noteChange('old')} END;`

const counted = (row: 'old' | 'new', change: number) =>
  `INSERT INTO counts SELECT ${row}.data ->> '$.factory_id', ${row}.kind, ifnull(${row}.data ->> '$.status', ''), ${change}
    WHERE ${row}.data ->> '$.factory_id' IS NOT NULL
    ON CONFLICT DO UPDATE SET count = count + ${change};`

/** How many rows of each kind and status a factory has: a list of all of them tells it with every page. */
const COUNTS = `
  CREATE TABLE IF NOT EXISTS counts (
    factory_id INTEGER, kind TEXT, status, count INTEGER, PRIMARY KEY (factory_id, kind, status)) WITHOUT ROWID;
  INSERT INTO counts
    SELECT data ->> '$.factory_id' AS factory, kind, ifnull(data ->> '$.status', '') AS state, count(*) FROM rows
    WHERE factory IS NOT NULL AND NOT EXISTS (SELECT 1 FROM counts) GROUP BY factory, kind, state;
  CREATE TRIGGER IF NOT EXISTS count_INSERT AFTER INSERT ON rows BEGIN ${counted('new', 1)} END;
  CREATE TRIGGER IF NOT EXISTS count_DELETE AFTER DELETE ON rows BEGIN ${counted('old', -1)} END;
  CREATE TRIGGER IF NOT EXISTS count_UPDATE AFTER UPDATE ON rows
    WHEN old.data ->> '$.factory_id' IS NOT new.data ->> '$.factory_id'
      OR old.data ->> '$.status' IS NOT new.data ->> '$.status'
    BEGIN ${counted('old', -1)} ${counted('new', 1)} END;`

/** 1 and 0 stand for true and false in SQLite, inside JSON too. */
const bound = (value: unknown) => (typeof value === 'boolean' ? Number(value) : (value ?? null))

/** How many rows are read at a time where all may be needed, or only some. */
const PART = 250

const named = (name: string) => (/^\w+$/.test(name) ? name : refuseName(name))
function refuseName(name: string): never {
  throw new Error(`no name of a kind or field: ${name}`)
}
const column = (field: string) => (field === 'id' ? 'id' : `data ->> '$.${named(field)}'`)

/** The rows that are asked for, as "FROM … WHERE …" with the values that belong to it. */
function rowsWhere(kind: string, where: Fields, { newest, word = '', searched = [] }: PageAsked = {}) {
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
    rows: `FROM rows${index} WHERE ${[`kind = '${named(kind)}'`, ...tests].join(' AND ')}`,
    values: [...values, ...words.map(() => wanted)],
  }
}

/** A copy leaves or enters a database as a file, which is deleted at once. */
function withTemporaryFile<T>(use: (file: string) => T): T {
  const file = join(tmpdir(), `kelvra-copy-${randomUUID()}.db`)
  try {
    return use(file)
  } finally {
    rmSync(file, { force: true })
  }
}

/** A database in memory that holds what the copy holds. */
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
 * Keeps records as JSON rows by kind:
 *
 *     const place = db.insert('place', { user_id: 7, name: '东城工地' })
 *     db.find('place', { user_id: 7, status: 'active' })
 *
 * All kinds take their ids from one sequence, so an id never means two things.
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

  /** libsql needs the values as one array, since it fails on a single `null`; on a boolean it aborts the process. */
  function prepare(text: string) {
    const statement = sqlite.prepare<[unknown[]]>(text)
    return {
      all: (...values: unknown[]) => statement.all(values.map(bound)),
      get: (...values: unknown[]) => statement.get(values.map(bound)),
      run: (...values: unknown[]) => statement.run(values.map(bound)),
    }
  }
  const statements = new Map<string, ReturnType<typeof prepare>>()
  function sql(text: string) {
    let statement = statements.get(text)
    if (!statement) statements.set(text, (statement = prepare(text)))
    return statement
  }
  /** Runs `work` in a transaction, or in a part of the one that is open, and keeps or undoes what it writes. */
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

  function find<K extends Kind, W = Where<K>>(kind: K, ...[where]: Question<K, W>): Row<Kinds[K]>[] {
    const { rows, values } = rowsWhere(kind, where ?? {})
    return sql(`SELECT id, data ${rows} ORDER BY id`)
      .all(...values)
      .map((row) => read<Kinds[K]>(row))
  }
  function first<K extends Kind, W = Where<K>>(
    kind: K,
    ...[where]: Question<K, W>
  ): Row<Kinds[K]> | undefined {
    const { rows, values } = rowsWhere(kind, where ?? {})
    const row = sql(`SELECT id, data ${rows} ORDER BY id LIMIT 1`).get(...values)
    return row ? read<Kinds[K]>(row) : undefined
  }
  function get<K extends Kind>(kind: K, id: number): Row<Kinds[K]> | undefined {
    const row = sql('SELECT id, data FROM rows WHERE id = ? AND kind = ?').get(id, kind)
    return row ? read<Kinds[K]>(row) : undefined
  }
  /** What a change or a removal takes away of a row, as far as it decides anything about work. */
  const keepFormer = (kind: Kind, id: number, was?: object) =>
    was && sql('INSERT INTO former_states VALUES (?, ?, ?, ?)').run(id, kind, Date.now(), JSON.stringify(was))
  /** When what is being written was entered. */
  let enteredMs: number | undefined
  /** Notes which fields a request gives another value. */
  function noteSaid(id: number, before: object, after: object) {
    if (!enteredMs) return
    for (const [field, value] of Object.entries(after))
      if (field !== 'updated_at' && JSON.stringify(value) !== JSON.stringify(Reflect.get(before, field)))
        sql('INSERT INTO said VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET at = max(at, excluded.at)').run(
          id,
          field,
          enteredMs,
        )
  }
  function count<K extends Kind>(kind: K, where: Where<K>, asked?: PageAsked<FieldOf<K>>) {
    const { factory_id, status, ...others } = where as Fields
    const isKnown =
      factory_id && !Object.keys(others).length && !asked?.word && !(status instanceof Condition)
    const { rows, values } = rowsWhere(kind, where, asked)
    const answer = isKnown
      ? sql(
          'SELECT total(count) AS count FROM counts WHERE factory_id = ? AND kind = ? AND status = ifnull(?, status)',
        ).get(factory_id, kind, status === null ? '' : status)
      : sql(`SELECT count(*) AS count ${rows}`).get(...values)
    return (answer as { count: number }).count
  }

  const db = {
    /** The rows whose fields are as asked, oldest first. */
    find,
    /** The oldest of them. */
    first,
    get,
    count: <K extends Kind, W = Where<K>>(kind: K, where: Filter<K, W>) => count(kind, where),

    /** The sum of a field over them. */
    sum<K extends Kind, W = Where<K>>(kind: K, where: Filter<K, W>, field: FieldOf<K>) {
      const { rows, values } = rowsWhere(kind, where)
      const { total } = sql(`SELECT total(${column(field)}) AS total ${rows}`).get(...values) as {
        total: number
      }
      return total
    },

    /** Which values of a field they have. */
    valuesOf<K extends Kind, Field extends keyof Kinds[K] & string, W = Where<K>>(
      kind: K,
      where: Filter<K, W>,
      field: Field,
    ) {
      const { rows, values } = rowsWhere(kind, where)
      const found = sql(`SELECT DISTINCT ${column(field)} AS value ${rows}`).all(...values)
      return (found as { value: Kinds[K][Field] }[]).map(({ value }) => value)
    },

    /** One page of them, newest first, and how many there are in all. */
    page<K extends Kind, W = Where<K>>(kind: K, where: Filter<K, W>, asked: PageAsked<FieldOf<K>> = {}) {
      const { newest = 'id', start = 0, size = -1 } = asked
      const { rows, values } = rowsWhere(kind, where, asked)
      const list = sql(`SELECT id, data ${rows} ORDER BY ${column(newest)} DESC, id DESC LIMIT ? OFFSET ?`)
        .all(...values, size, start)
        .map((row) => read<Kinds[K]>(row))
      return { list, total: count(kind, where, asked) }
    },

    /** All of them from an id on, for whoever may stop half-way; read part by part. */
    *each<K extends Kind>(kind: K, where: Where<K>, afterId = 0): Generator<Row<Kinds[K]>> {
      const { rows, values } = rowsWhere(kind, { ...where, id: above(afterId) })
      const part = sql(`SELECT id, data ${rows} ORDER BY id LIMIT ${PART}`).all(...values)
      for (const row of part) yield read<Kinds[K]>(row)
      if (part.length === PART) yield* db.each(kind, where, (part.at(-1) as { id: number }).id)
    },

    insert<K extends Kind, F extends New<K>>(kind: K, fields: F & Only<F, New<K>>): Row<Kinds[K]> {
      const data = { created_at: now(), ...fields }
      const { lastInsertRowid } = sql('INSERT INTO rows (kind, data) VALUES (?, ?)').run(
        kind,
        JSON.stringify(data),
      )
      return { id: Number(lastInsertRowid), ...data } as unknown as Row<Kinds[K]>
    },

    /** Lays the given fields over the row and answers it whole. */
    change<K extends Kind, F extends Partial<Kinds[K]>>(
      kind: K,
      id: number,
      fields: F & Only<F, New<K>>,
    ): Row<Kinds[K]> {
      const row = get(kind, id)
      if (!row) throw new Error(`no ${kind} ${id}`)
      const { id: _, ...data } = { ...row, updated_at: now(), ...fields }
      keepFormer(kind, id, decisivePart(kind, row, data))
      noteSaid(id, row, fields)
      sql('UPDATE rows SET data = ? WHERE id = ?').run(JSON.stringify(data), id)
      return { id, ...data } as unknown as Row<Kinds[K]>
    },

    /** The row as it decided about work at that moment, also when it has been removed since. */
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

    /** The fields of a row that were given another value by something entered after that moment. */
    saidAfter: (id: number, moment: number) =>
      (sql('SELECT field FROM said WHERE row_id = ? AND at > ?').all(id, moment) as { field: string }[]).map(
        ({ field }) => field,
      ),
    /** What a row was by mistake is forgotten: whatever still arrives from since then counts by what it is now. */
    forgetFormer<K extends Kind>(kind: K, id: number, field: keyof Kinds[K] & string, since: number) {
      sql(
        'UPDATE former_states SET was = json_remove(was, ?) WHERE row_id = ? AND kind = ? AND until > ?',
      ).run(`$.${field}`, id, kind, since)
    },

    remove(kind: Kind, id: number) {
      sql('DELETE FROM said WHERE row_id = ?').run(id)
      if (KINDS_USED_AFTER_DELETION.includes(kind)) keepFormer(kind, id, get(kind, id))
      else if (kind in DECISIVE) sql('DELETE FROM former_states WHERE row_id = ?').run(id)
      return sql('DELETE FROM rows WHERE id = ? AND kind = ?').run(id, kind).changes > 0
    },

    /** Which rows of a factory have changed since the given line of its journal, in order, read part by part. */
    *changesAfter(factoryId: number, seq: number): Generator<Change> {
      // The plus keeps SQLite from sorting all lines of the factory for the first few.
      const part = sql(
        `SELECT seq, kind, row_id FROM journal WHERE +factory_id = ? AND seq > ? ORDER BY seq LIMIT ${PART}`,
      ).all(factoryId, seq) as Change[]
      yield* part
      if (part.length === PART) yield* db.changesAfter(factoryId, part.at(-1)!.seq)
    },

    /** The last line of a factory's journal. */
    lastChange(factoryId: number) {
      const { last } = sql('SELECT max(seq) AS last FROM journal WHERE factory_id = ?').get(factoryId) as {
        last: number | null
      }
      return last ?? 0
    },

    /** What stands in the database before the first device asks needs no telling. */
    forgetChanges() {
      sqlite.exec('DELETE FROM journal')
    },

    /** What this user has already written under this key, and the answer it got. */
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

    /** Everything in `work` is stored, or nothing of it. A request tells when it was entered. */
    atomically<T>(work: () => T, entered?: number): T {
      enteredMs = entered
      try {
        return transact(work, 'keep')
      } finally {
        enteredMs = undefined
      }
    },

    /** What would come of something that isn't to be done. */
    tentatively: <T>(work: () => T) => transact(work, 'undo'),

    /** All it holds; opened like a file, it is a database of its own. */
    copy: () =>
      withTemporaryFile((file) => {
        sql('VACUUM INTO ?').run(file)
        return readFileSync(file)
      }),
    close: () => sqlite.close(),
  }
  return db
}
