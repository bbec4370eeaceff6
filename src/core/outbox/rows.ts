import { shallowReactive } from 'vue'
import { currentToken } from '@/core/http/client'
import { localRows, mayHoldRows, OUTBOX_TABLE } from '@/core/mirror/localDatabase'
import { isStoredSignIn, otherScopes, rememberScope, storedScope, type StoreScope } from '@/core/mirror/scope'
import { uniqueKey } from '@/platform/device/keys'
import { isStorageForbidden } from '@/platform/device/storage'
import { remainderAfter, subjectsOf, type Change } from './facts'
import { startAfter, type OutboxItem } from './item'
import { scheduleRetry } from './retries'

/** Stores writes until the service has accepted them, each in the table of the account that made it. */

let own = storedScope()

/** The scope of this page's account, even if another window has signed in another user since. */
export function ownScope(): StoreScope {
  if (isStoredSignIn(currentToken())) own = storedScope()
  return own
}

/** Whether a write, possibly of another window, belongs to the account that is signed in here. */
export const isOwn = ({ scope }: OutboxItem) => scope.copy === ownScope().copy

export const newOutboxKey = () => uniqueKey()

type StoredItem = OutboxItem & { _pk: string }

/** Reads a stored write. A damaged row is returned as refused, so that the user can discard it. */
function readItem(row: StoredItem, scope: StoreScope): OutboxItem {
  const { method, url } = Object(row.payload) as Partial<OutboxItem['payload']>
  const isWhole = [row.idempotencyKey, row.domain, method, url].every((value) => typeof value === 'string')
  if (isWhole) return { ...row, scope }
  return {
    idempotencyKey: row._pk,
    domain: '',
    payload: { method: '', url: '' },
    summary: '无法读取的单据',
    scope,
    status: 'rejected',
    retries: 0,
    serverId: null,
    lastError: '手机上存的这条内容已损坏，请丢弃后重新录入',
    createdAt: Number(row.createdAt) || 0,
    updatedAt: 0,
  }
}

/** All writes of one scope, including refused ones and those that are only in memory. */
export const rowsOf = async (scope: StoreScope) =>
  (await localRows(scope).list<OutboxItem>(OUTBOX_TABLE)).map((row) => readItem(row, scope))

/** All writes of the signed-in user, unsorted. First moves those of the user's other scopes into this one. */
export async function listOutboxItems() {
  await moveOtherScopes()
  const items = await rowsOf(ownScope())
  startAfter(items)
  return items
}

/** The stored version of a write; undefined if it has been settled. */
export async function storedItem({ scope, idempotencyKey }: OutboxItem): Promise<OutboxItem | undefined> {
  const stored = await localRows(scope).get<OutboxItem>(OUTBOX_TABLE, idempotencyKey)
  return stored && readItem(stored, scope)
}

/** Keys of writes that couldn't be stored on this device, and are lost when the page closes. */
export const unstoredKeys = shallowReactive(new Set<string>())
/** The message that says why writes couldn't be stored, and not to close the page. */
export const unstoredText = () =>
  `${isStorageForbidden() ? '浏览器不保存数据' : '手机存储已满'}，网络恢复前请不要关闭页面`

/** Stores a write on the device. Returns false if that failed; the write is then kept only in memory. */
export async function store(item: OutboxItem) {
  rememberScope(item.scope)
  const isStored = await localRows(item.scope).upsert(OUTBOX_TABLE, item.idempotencyKey, item)
  unstoredKeys[isStored ? 'delete' : 'add'](item.idempotencyKey)
  return isStored
}

/** Removes a write from this device, whatever its status. */
export function remove(item: OutboxItem) {
  unstoredKeys.delete(item.idempotencyKey)
  return localRows(item.scope).delete(OUTBOX_TABLE, item.idempotencyKey)
}

/** The scope into which `moveOtherScopes` has already moved the other writes. */
let movedInto: string | undefined

/**
 * Moves the user's waiting writes from other scopes into the current one. When a factory has added or removed
 * the user, they would otherwise be neither shown nor sent.
 */
async function moveOtherScopes() {
  const scope = ownScope()
  if (movedInto === scope.copy || !isStoredSignIn(currentToken())) return
  movedInto = scope.copy
  for (const other of otherScopes(scope))
    for (const item of mayHoldRows(other) ? await rowsOf(other) : [])
      // If the device is full, the former copy is the only one that outlives the page, so it is kept.
      if (await store({ ...item, scope })) await remove(item)
}

/**
 * Stores the new status of a write, or removes the write if it was accepted. Does nothing if it was settled
 * elsewhere meanwhile or replaced by a newer entry. A storage error is only logged, so that it doesn't make
 * the request fail.
 */
export async function storeStatus(item: OutboxItem) {
  try {
    const stored = await storedItem(item)
    if (stored ? stored.createdAt !== item.createdAt : item.status !== 'syncing') return
    await (item.status === 'acked' ? remove(item) : store(item))
  } catch (error) {
    console.warn('[outbox] state not stored:', String(error))
  }
}

/** Removes what an accepted write has changed from older waiting ones, which would undo it. */
export async function removeReplacedChanges(accepted: Change, scope: StoreScope) {
  if (!subjectsOf(accepted).length) return
  for (const item of await rowsOf(scope)) {
    const remainder = remainderAfter(item, accepted)
    if (!remainder) continue
    if (remainder.left) await storeRemainder(item, remainder.left)
    await remove(item)
  }
}

/** Stores what remains of a write under a new key, because the old one is only valid for the old data. */
async function storeRemainder(item: OutboxItem, data: unknown) {
  const status = item.status === 'syncing' ? 'pending' : item.status
  const left = { ...item, status, idempotencyKey: newOutboxKey(), payload: { ...item.payload, data } }
  await store(left)
  scheduleRetry(left)
}
