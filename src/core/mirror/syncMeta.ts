import { localRows, type LocalRows } from './localDatabase'

const META_TABLE = '_sync_meta'

/**
 * A stored value about the state of the sync, such as the cursor of the change feed; undefined if there is
 * none.
 */
export async function readSyncMeta(name: string, db: LocalRows = localRows()): Promise<unknown> {
  const row = await db.get(META_TABLE, name)
  return row && 'value' in row ? row.value : row
}

export const writeSyncMeta = (name: string, value: unknown, db: LocalRows = localRows()) =>
  db.upsert(META_TABLE, name, { value, updated_at: Date.now() })

const isSet = (value: unknown) => value === true || value === 1 || value === '1'

/** Whether a stored value is true, 1 or "1". */
export const readSyncFlag = async (name: string, db?: LocalRows) => isSet(await readSyncMeta(name, db))

/** Whether a mirrored table has been loaded. From then on, the change feed keeps it up to date. */
export const isSeeded = (table: string, db?: LocalRows) => readSyncFlag(`snapshot_seeded_${table}`, db)
export const markSeeded = (table: string, value: boolean, db: LocalRows) =>
  writeSyncMeta(`snapshot_seeded_${table}`, value ? '1' : '0', db)

/** Whether the service has confirmed that the mirror is complete. Only then may wages be paid here. */
export const isSettlementUnlocked = ({ db }: { db?: LocalRows } = {}) =>
  readSyncFlag('settlement_unlocked', db)

export const markSettlementUnlocked = (value: unknown, { db }: { db?: LocalRows } = {}) =>
  writeSyncMeta('settlement_unlocked', isSet(value) ? '1' : '0', db)
