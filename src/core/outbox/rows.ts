import { shallowReactive } from 'vue'
import { currentToken } from '@/core/http/client'
import { localRows, mayHoldRows, OUTBOX_TABLE } from '@/core/mirror/localDatabase'
import { isStoredSignIn, otherScopes, rememberScope, storedScope, type StoreScope } from '@/core/mirror/scope'
import { uniqueKey } from '@/platform/device/keys'
import { isStorageForbidden } from '@/platform/device/storage'
import { withoutOvertaken, subjectsOf, type Change } from './facts'
import { startAfter, type OutboxItem } from './item'
import { scheduleRetry } from './retries'

/** Where the writes stand until the service has accepted them: each in the table of whoever made it. */

let own = storedScope()

/** The scope of the account whose token this page sends, also when another window has signed somebody else in. */
export function ownScope(): StoreScope {
  if (isStoredSignIn(currentToken())) own = storedScope()
  return own
}

/** Whether an item, of another window perhaps, belongs to whoever is signed in here. */
export const isOwn = ({ scope }: OutboxItem) => scope.copy === ownScope().copy

export const newOutboxKey = () => uniqueKey()

type StoredItem = OutboxItem & { _pk: string }

/** A row that was damaged on this device holds up nobody: it is shown as what it is, and can be thrown away. */
function readItem(row: StoredItem, scope: StoreScope): OutboxItem {
  const { method, url } = Object(row.payload) as Partial<OutboxItem['payload']>
  const isWhole = [row.idempotencyKey, row.domain, method, url].every((word) => typeof word === 'string')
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

export const rowsOf = async (scope: StoreScope) =>
  (await localRows(scope).list<OutboxItem>(OUTBOX_TABLE)).map((row) => readItem(row, scope))

export async function listOutboxItems() {
  await bringOtherBooks()
  const items = await rowsOf(ownScope())
  startAfter(items)
  return items
}

export async function heldItem({ scope, idempotencyKey }: OutboxItem): Promise<OutboxItem | undefined> {
  const held = await localRows(scope).get<OutboxItem>(OUTBOX_TABLE, idempotencyKey)
  return held && readItem(held, scope)
}

/** The keys of what this device took no copy of: it ends with the page. */
export const unstoredKeys = shallowReactive(new Set<string>())
/** Why that is so, and what it asks of the person. */
export const unstoredText = () =>
  `${isStorageForbidden() ? '浏览器不保存数据' : '手机存储已满'}，网络恢复前请不要关闭页面`

export async function store(item: OutboxItem) {
  rememberScope(item.scope)
  const isStored = await localRows(item.scope).upsert(OUTBOX_TABLE, item.idempotencyKey, item)
  unstoredKeys[isStored ? 'delete' : 'add'](item.idempotencyKey)
  return isStored
}

export function remove(item: OutboxItem) {
  unstoredKeys.delete(item.idempotencyKey)
  return localRows(item.scope).delete(OUTBOX_TABLE, item.idempotencyKey)
}

/** Where the other books were looked for already. */
let broughtTo: string | undefined

/**
 * Somebody whom a factory has taken in, or let go, from its own side still has entries in the book that he had until
 * then: nobody would find or send them any more.
 */
async function bringOtherBooks() {
  const scope = ownScope()
  if (broughtTo === scope.copy || !isStoredSignIn(currentToken())) return
  broughtTo = scope.copy
  for (const book of otherScopes(scope))
    for (const item of mayHoldRows(book) ? await rowsOf(book) : [])
      // On a full phone the former copy is the only one that outlives the page.
      if (await store({ ...item, scope })) await remove(item)
}

/**
 * Records how a send went, unless the write was settled elsewhere meanwhile or a newer entry took its place. A store that
 * fails must not fail the send.
 */
export async function record(item: OutboxItem) {
  try {
    const held = await heldItem(item)
    if (held ? held.createdAt !== item.createdAt : item.status !== 'syncing') return
    await (item.status === 'acked' ? remove(item) : store(item))
  } catch (error) {
    console.warn('[outbox] state not stored:', String(error))
  }
}

/** Takes what an accepted write has changed out of older ones, so that none of them brings it back. */
export async function dropOvertaken(accepted: Change, scope: StoreScope) {
  if (!subjectsOf(accepted).length) return
  for (const item of await rowsOf(scope)) {
    const overtaken = withoutOvertaken(item, accepted)
    if (!overtaken) continue
    if (overtaken.left) await storeAnew(item, overtaken.left)
    await remove(item)
  }
}

/** The service may know the key by what was sent under it, and would refuse anything else. */
async function storeAnew(item: OutboxItem, data: unknown) {
  const status = item.status === 'syncing' ? 'pending' : item.status
  const left = { ...item, status, idempotencyKey: newOutboxKey(), payload: { ...item.payload, data } }
  await store(left)
  scheduleRetry(left)
}
