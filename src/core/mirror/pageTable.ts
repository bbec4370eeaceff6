import { deleteStoredResponses, RESPONSE_KEY_PREFIX } from '@/platform/device/storage'

export type Row = Record<string, unknown>
/** A row with its key in the table. */
export type KeyedRow = Row & { _pk: string }

export interface PageTable {
  /** Returns false if local storage refused the row, so that it is lost when the page closes. */
  upsert(row: KeyedRow): boolean
  get(key: string): KeyedRow | undefined
  list(): KeyedRow[]
  delete(key: string): boolean
}

/** A table in page memory or, with a storage key, in local storage, where its rows outlive the page. */
export const pageTable = (storageKey?: string) => (storageKey ? storedTable(storageKey) : memoryTable())

function memoryTable(): PageTable {
  const rows = new Map<string, KeyedRow>()
  return {
    upsert: (row) => Boolean(rows.set(row._pk, row)),
    get: (key) => rows.get(key),
    list: () => [...rows.values()],
    delete: (key) => rows.delete(key),
  }
}

/** Returns undefined if local storage can't be used, which may change while the page is open. */
function attempt<T>(step: (storage: Storage) => T): T | undefined {
  try {
    return step(window.localStorage)
  } catch {
    return undefined
  }
}

function parse<T>(text?: string | null): T | undefined {
  try {
    return (JSON.parse(text ?? 'null') as T) ?? undefined
  } catch {
    return undefined
  }
}

/** Stores each row under its own key, so that windows don't overwrite each other's rows. */
function storedTable(table: string): PageTable {
  /** Rows that local storage refused because it was full or forbidden. */
  const refused = new Map<string, KeyedRow>()
  const storageKeyOf = (key: string) => `${table}:${key}`
  const stored = (key: string) => parse<KeyedRow>(attempt((storage) => storage.getItem(storageKeyOf(key))))

  function write(row: KeyedRow): boolean {
    try {
      window.localStorage.setItem(storageKeyOf(row._pk), JSON.stringify(row))
      return true
    } catch (error) {
      if (!table.startsWith(RESPONSE_KEY_PREFIX) && deleteStoredResponses()) return write(row)
      console.warn('[local-db] 浏览器持久化写入失败，回落内存:', (error as Error).message)
      return false
    }
  }

  /**
   * Earlier versions stored all rows in one text. Moves each row to its own key. Rows for which there is no
   * room stay in that text, except for the one with `deletedKey`.
   */
  function moveOldRows(deletedKey?: string) {
    const text = attempt((storage) => storage.getItem(table))
    if (!text) return
    const left = Object.values(parse<Record<string, KeyedRow>>(text) ?? {}).filter(
      (row) => row?._pk && row._pk !== deletedKey && !stored(row._pk) && !write(row),
    )
    for (const row of left) if (!refused.has(row._pk)) refused.set(row._pk, row)
    const rows = Object.fromEntries(left.map((row) => [row._pk, row]))
    attempt((storage) =>
      left.length ? storage.setItem(table, JSON.stringify(rows)) : storage.removeItem(table),
    )
  }

  function get(key: string) {
    moveOldRows()
    return refused.get(key) ?? stored(key)
  }

  return {
    get,
    upsert(row) {
      if (write(row)) {
        refused.delete(row._pk)
        return true
      }
      refused.set(row._pk, row)
      return stored(row._pk)?.createdAt === row.createdAt
    },
    list() {
      moveOldRows()
      const storageKeys = attempt((storage) => Object.keys(storage)) ?? []
      const keys = storageKeys
        .filter((key) => key.startsWith(storageKeyOf('')))
        .map((key) => key.slice(storageKeyOf('').length))
      return [...new Set([...keys, ...refused.keys()])].flatMap(
        (key) => refused.get(key) ?? stored(key) ?? [],
      )
    },
    delete(key) {
      const existed = Boolean(get(key))
      moveOldRows(key)
      refused.delete(key)
      attempt((storage) => storage.removeItem(storageKeyOf(key)))
      return existed
    },
  }
}
