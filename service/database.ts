import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import Sqlite from 'better-sqlite3'
import { now } from './clock'

export type Fields = Record<string, unknown>
export type Row<T = Fields> = T & { id: number; created_at: string; updated_at?: string }

/** Tells one write from another by its digest; the body itself may hold a secret. */
interface AcceptedWrite {
  digest: string
  answer: string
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

/** 1 and 0 stand for true and false in SQLite, inside JSON too. */
const bound = (value: unknown) => (typeof value === 'boolean' ? Number(value) : (value ?? null))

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
  const sqlite = new Sqlite(file)
  sqlite.pragma('journal_mode = WAL')
  sqlite.exec(`
    CREATE TABLE IF NOT EXISTS rows (id INTEGER PRIMARY KEY AUTOINCREMENT, kind TEXT NOT NULL, data TEXT NOT NULL);
    CREATE INDEX IF NOT EXISTS rows_by_kind ON rows (kind);
    ${INDEXED.map((field) => `CREATE INDEX IF NOT EXISTS rows_by_${field} ON rows (kind, data ->> '$.${field}');`).join('\n')}
    CREATE TABLE IF NOT EXISTS accepted_writes (
      user_id INTEGER, key TEXT, digest TEXT, answer TEXT, PRIMARY KEY (user_id, key)) WITHOUT ROWID;
    INSERT INTO sqlite_sequence (name, seq)
      SELECT 'rows', 100000 WHERE NOT EXISTS (SELECT 1 FROM sqlite_sequence WHERE name = 'rows');
    ${JOURNAL}
  `)

  const statements = new Map<string, Sqlite.Statement>()
  function sql(text: string) {
    let statement = statements.get(text)
    if (!statement) statements.set(text, (statement = sqlite.prepare(text)))
    return statement
  }
  const read = <T>(row: unknown) => {
    const { id, data } = row as { id: number; data: string }
    return { id, ...JSON.parse(data) } as Row<T>
  }

  const db = {
    /** The rows whose fields equal the given ones, oldest first. */
    find<T = Fields>(kind: string, where: Fields = {}): Row<T>[] {
      const fields = Object.keys(where)
      if (!fields.every((field) => /^\w+$/.test(field))) throw new Error(`no field names: ${fields}`)
      const tests = fields.map((field) =>
        field === 'id' ? ' AND id = ?' : ` AND data ->> '$.${field}' IS ?`,
      )
      return sql(`SELECT id, data FROM rows WHERE kind = ?${tests.join('')} ORDER BY id`)
        .all(kind, ...fields.map((field) => bound(where[field])))
        .map((row) => read<T>(row))
    },

    first<T = Fields>(kind: string, where: Fields = {}): Row<T> | undefined {
      return db.find<T>(kind, where)[0]
    },

    get<T = Fields>(kind: string, id: number): Row<T> | undefined {
      const row = sql('SELECT id, data FROM rows WHERE id = ? AND kind = ?').get(id, kind)
      return row ? read<T>(row) : undefined
    },

    insert<T extends object = Fields>(kind: string, fields: T): Row<T> {
      const data = { created_at: now(), ...fields }
      const { lastInsertRowid } = sql('INSERT INTO rows (kind, data) VALUES (?, ?)').run(
        kind,
        JSON.stringify(data),
      )
      return { id: Number(lastInsertRowid), ...data } as Row<T>
    },

    /** Lays the given fields over the row and answers it whole. */
    change<T = Fields>(kind: string, id: number, fields: Partial<T>): Row<T> {
      const row = db.get<T>(kind, id)
      if (!row) throw new Error(`no ${kind} ${id}`)
      const { id: _, ...data } = { ...row, updated_at: now(), ...fields }
      sql('UPDATE rows SET data = ? WHERE id = ?').run(JSON.stringify(data), id)
      return { id, ...data } as unknown as Row<T>
    },

    remove(kind: string, id: number) {
      return sql('DELETE FROM rows WHERE id = ? AND kind = ?').run(id, kind).changes > 0
    },

    /** Which rows of a factory have changed since the given line of its journal, in order. */
    changesAfter(factoryId: number, seq: number) {
      return sql('SELECT seq, kind, row_id FROM journal WHERE factory_id = ? AND seq > ? ORDER BY seq').all(
        factoryId,
        seq,
      ) as { seq: number; kind: string; row_id: number }[]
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

    /** Everything in `work` is stored, or nothing of it. */
    atomically: <T>(work: () => T): T => sqlite.transaction(work).immediate(),

    /** All it holds; opened like a file, it is a database of its own. */
    copy: () => sqlite.serialize(),
    close: () => sqlite.close(),
  }
  return db
}
