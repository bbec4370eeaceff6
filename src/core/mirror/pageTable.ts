export type Row = Record<string, unknown>
export type KeyedRow = Row & { _pk: string }

/** Rows in page memory, copied to local storage under the given key so that they survive a reload. */
export interface PageTable {
  upsert(row: KeyedRow): void
  get(key: string): KeyedRow | undefined
  list(): KeyedRow[]
  delete(key: string): boolean
}

interface Held {
  row: KeyedRow
  /** The row as it stands in the stored text: writing one row must not mean spelling out a thousand others again. */
  text: string
}

const held = (row: KeyedRow): Held => ({ row, text: `${JSON.stringify(row._pk)}:${JSON.stringify(row)}` })

function parseRows(text: string | null): Map<string, Held> {
  try {
    const rows = Object.values(JSON.parse(text ?? '{}') as Record<string, KeyedRow>)
    return new Map(rows.filter((row) => row?._pk).map((row) => [row._pk, held(row)]))
  } catch {
    return new Map()
  }
}

export function pageTable(storageKey?: string): PageTable {
  let rows = new Map<string, Held>()
  let storedText: string | null = null
  /** Changed here while local storage was full or forbidden. */
  const unsaved = new Set<string>()

  /** Another window may have changed the stored rows since the last look. */
  function current() {
    const text = readText()
    if (text !== storedText) {
      const mine = [...unsaved].flatMap((key) => rows.get(key) ?? [])
      storedText = text
      rows = parseRows(text)
      for (const each of mine) rows.set(each.row._pk, each)
    }
    return rows
  }

  function readText() {
    if (!storageKey) return null
    try {
      return window.localStorage.getItem(storageKey)
    } catch {
      return storedText
    }
  }

  function save(changedKey: string) {
    if (!storageKey) return
    const text = rows.size ? `{${Array.from(rows.values(), (each) => each.text).join()}}` : null
    try {
      if (text === null) window.localStorage.removeItem(storageKey)
      else window.localStorage.setItem(storageKey, text)
      storedText = text
      unsaved.clear()
    } catch (error) {
      unsaved.add(changedKey)
      console.warn('[local-db] 浏览器持久化写入失败，回落内存:', (error as Error).message)
    }
  }

  return {
    upsert(row) {
      current().set(row._pk, held(row))
      save(row._pk)
    },
    get: (key) => current().get(key)?.row,
    list: () => Array.from(current().values(), ({ row }) => row),
    delete(key) {
      const removed = current().delete(key)
      if (removed) save(key)
      return removed
    },
  }
}
