import { currentToken, httpClient, type HttpClient, type WriteOptions } from '@/core/http/client'
import { ApiError, conflictFromError, errorText, isRejection } from '@/core/http/errors'
import { localRows, OUTBOX_TABLE } from '@/core/mirror/localDatabase'
import { isStoredSignIn, storedScope, type StoreScope } from '@/core/mirror/scope'
import { uniqueKey } from '@/platform/device/keys'
import {
  comeAfter,
  isDiscardable,
  isOvertaken,
  isSendable,
  markAcked,
  markConflict,
  markFailed,
  markRejected,
  markSyncing,
  nextMoment,
  OUTBOX_MAX_RETRIES,
  subjectOf,
  type OutboxItem,
} from './item'
import { emitOutboxPhase } from './phases'

export * from './item'
export * from './phases'

type Sender = Pick<HttpClient, 'request'>

interface OutboxOptions extends WriteOptions {
  params?: object
  /** Names what a write changes where its address does not, so that a newer one makes older ones void. */
  subject?: string
}

interface OutboxWrite extends OutboxOptions {
  domain?: string
  method?: string
  url: string
  data?: unknown
  http?: Sender
}

/** `data` is null when nothing was sent: the write was settled elsewhere in the meantime. */
interface Sent<T> {
  item: OutboxItem
  data: T
}

// ---- whose writes

let own = storedScope()

/** The scope of the account whose token this page sends, also when another window has signed somebody else in. */
function ownScope(): StoreScope {
  if (isStoredSignIn(currentToken())) own = storedScope()
  return own
}

export const newOutboxKey = () => uniqueKey()

// ---- the stored rows

export async function listOutboxItems() {
  const items = await localRows(ownScope()).list<OutboxItem>(OUTBOX_TABLE)
  comeAfter(items)
  return items
}

const heldItem = ({ scope, idempotencyKey }: OutboxItem) =>
  localRows(scope).get<OutboxItem>(OUTBOX_TABLE, idempotencyKey)

const store = (item: OutboxItem) => localRows(item.scope).upsert(OUTBOX_TABLE, item.idempotencyKey, item)

const remove = (item: OutboxItem) => localRows(item.scope).delete(OUTBOX_TABLE, item.idempotencyKey)

/** Records how a send went, unless a newer entry took the row; a store that fails must not fail the send. */
async function record(item: OutboxItem) {
  try {
    const held = await heldItem(item)
    if (held && held.createdAt !== item.createdAt) return
    await (item.status === 'acked' ? remove(item) : store(item))
  } catch (error) {
    console.warn('[outbox] state not stored:', String(error))
  }
}

async function dropOvertaken(accepted: OutboxItem) {
  if (!subjectOf(accepted)) return
  const items = await localRows(accepted.scope).list<OutboxItem>(OUTBOX_TABLE)
  for (const item of items) if (isOvertaken(item, accepted)) await remove(item)
}

// ---- sending

const lanes = new Map<string, Promise<unknown>>()
const laneOf = (item: OutboxItem) => subjectOf(item) ?? item.idempotencyKey

/** One after another for the same entry and for edits of the same thing: a slow old price must not arrive last. */
function inLane<T>(item: OutboxItem, send: () => Promise<T>): Promise<T> {
  const lane = laneOf(item)
  const mine = (lanes.get(lane) ?? Promise.resolve()).then(send)
  const leave = () => void (lanes.get(lane) === done && lanes.delete(lane))
  const done: Promise<void> = mine.then(leave, leave)
  lanes.set(lane, done)
  return mine
}

/** Sends one stored write and records what became of it. */
export async function sendOutboxItem<T>(
  item: OutboxItem,
  http: Sender = httpClient,
  { quiet = false } = {},
): Promise<Sent<T>> {
  const { idempotencyKey, payload } = item
  if (!payload?.url) throw new Error('outbox payload.url required')
  if (!idempotencyKey) throw new Error('idempotencyKey required')

  const sending = markSyncing(item)
  await record(sending)
  emitOutboxPhase('syncing', sending)
  try {
    if (ownScope().copy !== item.scope.copy) throw new Error('outbox item belongs to another sign-in')
    const headers = { 'Idempotency-Key': idempotencyKey }
    const data = await http.request<T>({ ...payload, headers, idempotencyKey, quiet })
    const acked = markAcked(sending, data)
    await record(acked)
    await dropOvertaken(acked).catch(() => undefined)
    emitOutboxPhase('acked', acked)
    return { item: acked, data }
  } catch (error) {
    throw await recordFailure(sending, error)
  }
}

async function recordFailure(sending: OutboxItem, error: unknown): Promise<ApiError> {
  const failure = error instanceof ApiError ? error : new ApiError(errorText(error, ''))
  const found = conflictFromError(error)
  const phase = found ? 'conflict' : isRejection(error) ? 'rejected' : 'failed'
  const mark = phase === 'rejected' ? markRejected : markFailed
  const outboxItem = found ? markConflict(sending, found) : mark(sending, failure.message)
  await record(outboxItem)
  emitOutboxPhase(phase, outboxItem)
  const { conflict } = outboxItem
  return Object.assign(failure, { outboxItem }, conflict && { conflict, message: conflict.message })
}

/** Stores a write on the device, then sends it; the stored one goes only when the service has accepted it. */
export async function outboxRequest<T = unknown>({
  domain = 'bookkeeping',
  method = 'post',
  url,
  data,
  params,
  subject,
  idempotencyKey = newOutboxKey(),
  quiet,
  http,
}: OutboxWrite): Promise<Sent<T>> {
  if (!url) throw new Error('url required')
  // A copy: the form that the entry stands in is cleared while the write may still wait.
  const entered = JSON.parse(JSON.stringify({ data, params })) as Pick<OutboxWrite, 'data' | 'params'>
  const now = nextMoment()
  const item: OutboxItem = {
    idempotencyKey,
    domain: domain || 'generic',
    payload: { method: method.toLowerCase(), url, ...entered },
    subject,
    scope: ownScope(),
    status: 'pending',
    retries: 0,
    serverId: null,
    lastError: null,
    createdAt: now,
    updatedAt: now,
  }
  const survivesPage = await store(item)
  return inLane(item, () => sendOutboxItem<T>(item, http, { quiet })).catch((failure: ApiError) => {
    throw Object.assign(failure, { survivesPage })
  })
}

/** Sends a stored write as it stands now, if it may still be sent; it may be settled since it was listed. */
function resend(item: OutboxItem, http: Sender | undefined, mayGo: (held: OutboxItem) => boolean) {
  return inLane(item, async (): Promise<Sent<unknown>> => {
    const held = await heldItem(item)
    if (!held || !mayGo(held)) return { item, data: null }
    const fresh = held.status === 'dead' || held.conflict
    return sendOutboxItem(
      {
        ...held,
        conflict: null,
        retries: held.status === 'dead' ? 0 : held.retries,
        lastError: fresh ? null : held.lastError,
      },
      http,
      { quiet: true },
    )
  })
}

/** The send by hand, from the list of pending writes. */
export async function retryOutboxItem(item: OutboxItem, http?: Sender): Promise<Sent<unknown>> {
  if (!item) throw new Error('item required')
  if (item.status === 'acked') return { item, data: null }
  return resend(item, http, ({ status, retries }) => {
    if (status === 'rejected') throw new Error('outbox item was rejected; review the reason before retrying')
    if (status === 'failed' && retries >= OUTBOX_MAX_RETRIES) throw new Error('outbox retries exhausted')
    return true
  })
}

/** Throws a refused or conflicting write away; answers whether it could. */
export async function discardOutboxItem(item: OutboxItem): Promise<boolean> {
  const held = await heldItem(item)
  if (!held || !isDiscardable(held)) return false
  await remove(held)
  emitOutboxPhase('discarded', held)
  return true
}

/** Writes that were under way when the page closed wait to be sent again. */
export async function recoverSyncingOutboxItems(): Promise<OutboxItem[]> {
  const underWay = new Set(lanes.keys())
  const interrupted = (await listOutboxItems()).filter(
    (item) => item.status === 'syncing' && !underWay.has(laneOf(item)),
  )
  const recovered = interrupted.map((item): OutboxItem => ({
    ...item,
    status: 'pending',
    updatedAt: nextMoment(),
  }))
  for (const item of recovered) await store(item)
  return recovered
}

interface FlushResult {
  flushed: number
  failed: number
  skipped: number
  reason?: string
}

const busy = (): FlushResult => ({ flushed: 0, failed: 0, skipped: 0, reason: 'in-progress' })

let flushing = false

/** Sends what waits, oldest first, for as long as the same session lasts. */
export async function flushOutbox({ http }: { http?: Sender } = {}): Promise<FlushResult> {
  if (flushing) return busy()
  flushing = true
  try {
    // All windows hear that the connection is back; one of them sends.
    const name = `outbox:${ownScope().copy}`
    if (!navigator.locks) return await flush(http)
    return await navigator.locks.request(name, { ifAvailable: true }, (lock) => (lock ? flush(http) : busy()))
  } finally {
    flushing = false
  }
}

async function flush(http?: Sender): Promise<FlushResult> {
  const result: FlushResult = { flushed: 0, failed: 0, skipped: 0 }
  const token = currentToken()
  const items = (await listOutboxItems()).sort((a, b) => a.createdAt - b.createdAt)
  for (const item of items) {
    if (!isSendable(item) || !token || currentToken() !== token) {
      result.skipped++
      continue
    }
    try {
      const { item: after } = await resend(item, http, isSendable)
      result[after.status === 'acked' ? 'flushed' : 'skipped']++
    } catch {
      result.failed++
    }
  }
  return result
}

const write =
  (method: string) =>
  async <T = unknown>(domain: string, url: string, data?: unknown, options?: OutboxOptions): Promise<T> =>
    (await outboxRequest<T>({ domain, method, url, data, ...options })).data

/** One line an operation for the facades: the accepted answer's data. */
export const outbox = {
  post: write('post'),
  put: write('put'),
  patch: write('patch'),
  delete: write('delete'),
}
