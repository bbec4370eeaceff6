export type Row = Record<string, unknown>
export type KeyedRow = Row & { _pk: string }

/** Rows in page memory, copied to local storage under the given key so that they survive a reload. */
export interface PageTable {
  /** False when a new row was refused by local storage. */
  upsert(row: KeyedRow): boolean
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

/** Reading and writing a thousand waiting rows anew for each one that changes would cost far more than sending them. */
const SAVE_AFTER_MS = 1000
const LOOK_AFTER_MS = 50

export function pageTable(storageKey?: string): PageTable {
  let rows = new Map<string, Held>()
  let storedText: string | null = null
  /** Changed here and not yet in local storage, or refused there because it was full or forbidden. */
  const unsaved = new Set<string>()
  let saving: ReturnType<typeof setTimeout> | undefined
  let lookedAt = -Infinity

  /** Another window may have changed the stored rows since the last look. */
  function look() {
    lookedAt = performance.now()
    const text = readText()
    if (text === storedText) return
    const mine = rows
    storedText = text
    rows = parseRows(text)
    for (const key of unsaved) {
      const row = mine.get(key)
      if (row) rows.set(key, row)
      else rows.delete(key)
    }
  }

  function current() {
    if (performance.now() - lookedAt > LOOK_AFTER_MS) look()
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

  function save() {
    clearTimeout(saving)
    saving = undefined
    look()
    const text = rows.size ? `{${Array.from(rows.values(), (each) => each.text).join()}}` : null
    try {
      if (text === null) window.localStorage.removeItem(storageKey!)
      else window.localStorage.setItem(storageKey!, text)
      storedText = text
      unsaved.clear()
    } catch (error) {
      console.warn('[local-db] 浏览器持久化写入失败，回落内存:', (error as Error).message)
    }
  }

  /** A new row must outlive the page from now on; what else happens to it may be told a moment later. */
  function changed(key: string, { isNew = false } = {}) {
    if (!storageKey) return
    unsaved.add(key)
    if (isNew || !rows.size) save()
    else saving ??= setTimeout(save, SAVE_AFTER_MS)
  }

  window.addEventListener('pagehide', () => saving && save())

  return {
    upsert(row) {
      // A corrected entry takes the refused one's place, and is as new.
      const before = current().get(row._pk)?.row
      rows.set(row._pk, held(row))
      const isNew = before?.createdAt !== row.createdAt || !before
      changed(row._pk, { isNew })
      return !isNew || !unsaved.has(row._pk)
    },
    get: (key) => current().get(key)?.row,
    list: () => Array.from(current().values(), ({ row }) => row),
    delete(key) {
      const removed = current().delete(key)
      if (removed) changed(key)
      return removed
    },
  }
}
