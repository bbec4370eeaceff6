import { usesEntryTime, serviceNow } from '@/core/clock'
import { withoutOwnConflict } from '@/core/edits'
import {
  currentToken,
  httpClient,
  type HttpClient,
  type RequestFollower,
  type WriteOptions,
} from '@/core/http/client'
import {
  ApiError,
  conflictFromError,
  errorText,
  isBusy,
  isNotFactoryUserMessage,
  isRejection,
} from '@/core/http/errors'
import { factoryOfScope, mustChangePassword } from '@/core/mirror/scope'
import { otherDecision } from './decisions'
import { isOverwritten, subjectsOf, type Change } from './facts'
import {
  withCurrentSnapshot,
  isDiscardable,
  isUnfinished,
  isSendable,
  markAcked,
  markConflict,
  markFailed,
  markRejected,
  markSyncing,
  nextMoment,
  OUTBOX_MAX_RETRIES,
  type OutboxItem,
} from './item'
import { emitOutboxPhase } from './phases'
import {
  forgetSettled,
  pauseQueue,
  isQueuePaused,
  isRetryDue,
  isRetriedLater,
  isRetryPauseOver,
  resumeQueue,
  scheduleRetry,
} from './retries'
import {
  removeReplacedChanges,
  storedItem,
  isOwn,
  listOutboxItems,
  newOutboxKey,
  unstoredKeys,
  unstoredText,
  ownScope,
  storeStatus,
  remove,
  rowsOf,
  store,
} from './rows'

export * from './item'
export * from './phases'
export { isOwn, listOutboxItems, newOutboxKey, unstoredKeys, unstoredText }

type Sender = Pick<HttpClient, 'request'>

interface OutboxOptions extends WriteOptions {
  params?: object
  /** Names what the write changes if its URL doesn't. A newer write with this subject replaces this one. */
  subject?: string
}

interface OutboxWrite extends OutboxOptions {
  domain?: string
  method?: string
  url: string
  data?: unknown
  http?: Sender
}

/** `data` is null if nothing was sent, for example because another window had already sent the write. */
interface Sent<T> {
  item: OutboxItem
  data: T
}

/** Keys of the writes that this page is sending. */
const sendingKeys = new Set<string>()

const lanes = new Map<string, Promise<unknown>>()
const lanesOf = (item: OutboxItem) => [item.idempotencyKey, ...subjectsOf(item)]

/** Sends writes with the same key or subject in order, so that a slow old price can't arrive last. */
function inLane<T>(item: OutboxItem, send: () => Promise<T>): Promise<T> {
  const ownLanes = lanesOf(item)
  const sent = Promise.all(ownLanes.map((lane) => lanes.get(lane))).then(send)
  const leave = () => ownLanes.forEach((lane) => lanes.get(lane) === done && lanes.delete(lane))
  const done: Promise<void> = sent.then(leave, leave)
  for (const lane of ownLanes) lanes.set(lane, done)
  return sent
}

interface SendOptions {
  quiet?: boolean
  /**
   * It is unknown whether the service can be reached, so a failure to connect doesn't count as an attempt.
   * Otherwise, opening the application eight times in a tunnel would end the automatic retries.
   */
  mayBeOffline?: boolean
  /** The write has waited in the queue, so its time of entry is sent along. */
  wasQueued?: boolean
}

/**
 * Sends one stored write and records the result. After a failure, throws an `ApiError` whose `outboxItem` has
 * the write's new status.
 */
export async function sendOutboxItem<T>(
  item: OutboxItem,
  http: Sender = httpClient,
  { quiet = false, mayBeOffline = false, wasQueued = false }: SendOptions = {},
): Promise<Sent<T>> {
  const { idempotencyKey, payload } = item
  if (!payload?.url) throw new Error('outbox payload.url required')
  if (!idempotencyKey) throw new Error('idempotencyKey required')

  const sending = markSyncing(item)
  await storeStatus(sending)
  emitOutboxPhase('syncing', sending)
  sendingKeys.add(idempotencyKey)
  try {
    if (ownScope().copy !== item.scope.copy) throw new Error('outbox item belongs to another sign-in')
    // As query parameters, because a service on another origin may not allow these headers.
    const waited = wasQueued && { entered_at: item.enteredAt ?? item.createdAt, entered_for: item.factory }
    const data = await http.request<T>({
      ...payload,
      params: { ...payload.params, ...waited },
      headers: { 'Idempotency-Key': idempotencyKey },
      idempotencyKey,
      quiet,
    })
    const acked = markAcked(sending, data)
    await storeStatus(acked)
    await removeReplacedChanges(acked, acked.scope).catch(() => undefined)
    scheduleRetry(acked)
    emitOutboxPhase('acked', acked, data)
    return { item: acked, data }
  } catch (error) {
    const server = conflictFromError(error)?.server
    const ownEdits = server ? (await olderWrites(item)).map(({ payload }) => payload.data) : []
    const data = withoutOwnConflict(item.payload.data, server, ownEdits)
    if (data) {
      const adjusted = { ...sending, payload: { ...item.payload, data } }
      return await sendOutboxItem(adjusted, http, { quiet, mayBeOffline, wasQueued })
    }
    throw await recordFailure(sending, error, { mayBeOffline, wasQueued })
  } finally {
    sendingKeys.delete(idempotencyKey)
  }
}

/** Unfinished older writes of the user to the same record. */
const olderWrites = async (item: OutboxItem) =>
  (await rowsOf(item.scope)).filter(
    (other) =>
      isUnfinished(other) &&
      other.createdAt < item.createdAt &&
      subjectsOf(other).some((subject) => subjectsOf(item).includes(subject)),
  )

async function recordFailure(
  sending: OutboxItem,
  error: unknown,
  { mayBeOffline, wasQueued }: Pick<SendOptions, 'mayBeOffline' | 'wasQueued'>,
): Promise<ApiError> {
  const failure = error instanceof ApiError ? error : new ApiError(errorText(error, ''))
  const other = otherDecision(sending, failure)
  if (wasQueued && other?.isSame) {
    const outboxItem = markRejected(sending, failure.message)
    await remove(sending)
    emitOutboxPhase('needless', outboxItem)
    return Object.assign(failure, { outboxItem })
  }
  const found = other ?? conflictFromError(error)
  // The user has to sign in again or choose a new password first. The write waits until then.
  const isHeldUp = failure.httpStatus === 401 || (isRejection(error) && mustChangePassword())
  const phase = found ? 'conflict' : isRejection(error) && !isHeldUp ? 'rejected' : 'failed'
  const outboxItem = found
    ? markConflict(sending, found)
    : phase === 'rejected'
      ? markRejected(sending, failure.message)
      : markFailed(sending, failure.message, !isHeldUp && !mayBeOffline && !isBusy(failure))
  await storeStatus(outboxItem)
  scheduleRetry(outboxItem, !mayBeOffline)
  const pause = pauseQueue(failure.response?.headers)
  if (pause) setTimeout(() => void flushOutbox().catch(() => undefined), pause)
  emitOutboxPhase(phase, outboxItem)
  const { conflict } = outboxItem
  return Object.assign(failure, { outboxItem }, conflict && { conflict, message: conflict.message })
}

function newItem({
  domain = 'bookkeeping',
  method = 'post',
  url,
  data,
  params,
  subject,
  summary,
  idempotencyKey = newOutboxKey(),
}: OutboxWrite): OutboxItem {
  if (!url) throw new Error('url required')
  // A copy, because the form may be cleared while the write is still waiting.
  const entered = JSON.parse(JSON.stringify({ data, params })) as Pick<OutboxWrite, 'data' | 'params'>
  const now = nextMoment()
  const scope = ownScope()
  return {
    idempotencyKey,
    domain: domain || 'generic',
    payload: { method: method.toLowerCase(), url, ...entered },
    subject,
    summary,
    scope,
    factory: factoryOfScope(scope),
    status: 'pending',
    retries: 0,
    serverId: null,
    lastError: null,
    createdAt: now,
    enteredAt: serviceNow(),
    updatedAt: now,
  }
}

/**
 * Stores a write on the device, then sends it. It is removed once the service has accepted it. After a
 * failure, throws an `ApiError`; the write then stays in the outbox, to be sent again or discarded.
 */
export async function outboxRequest<T = unknown>(write: OutboxWrite): Promise<Sent<T>> {
  const item = newItem(write)
  const survivesPage = await store(item)
  return inLane(item, () => sendOutboxItem<T>(item, write.http, write)).catch((failure: ApiError) => {
    throw Object.assign(failure, { survivesPage })
  })
}

/** One write of a series; `part` must be unique in it. */
interface PartialWrite extends OutboxWrite {
  part: number | string
}

/**
 * Sends writes that belong together. All are stored first. If one gets no response, the following ones stay
 * in the queue as well, so that none is lost with the connection. Throws the error of the first refused
 * write, otherwise that of the waiting one.
 */
export async function outboxSeries<T = unknown>(
  writes: PartialWrite[],
  { idempotencyKey: key, quiet }: WriteOptions = {},
): Promise<T[]> {
  const items = writes.map(({ part, ...write }) =>
    newItem({ ...write, ...(key && { idempotencyKey: `${key}:${part}` }) }),
  )
  const stored = await Promise.all(items.map(store))
  const responses: T[] = []
  let refusal: ApiError | undefined
  let waiting: ApiError | undefined
  for (const item of items) {
    if (waiting) scheduleRetry(item)
    else
      await inLane(item, () => sendOutboxItem<T>(item, undefined, { quiet })).then(
        ({ data }) => responses.push(data),
        (failure: ApiError) => {
          if (isRetriedLater(failure.outboxItem)) waiting = failure
          else refusal ??= failure
        },
      )
  }
  // Without an HTTP status, this doesn't count as a refusal of the whole series. Some of it is booked or
  // waiting under this key, so the corrected form must use a new key.
  if (refusal && (waiting || responses.length)) {
    const { message, outboxItem, conflict } = refusal
    throw new ApiError(message, { outboxItem, conflict })
  }
  if (refusal) throw refusal
  if (waiting) throw Object.assign(waiting, { survivesPage: stored.every(Boolean) })
  return responses
}

/**
 * The id of the user's current factory as the service says, or as this device knows it if the service doesn't
 * say. The user may have changed factories while offline.
 */
async function currentFactory(): Promise<string | undefined> {
  const known = factoryOfScope(ownScope())
  try {
    const response = await httpClient.get<MembershipReply>('/factory/permissions/effective')
    const { factory_id } = Object(response?.capability_snapshot) as { factory_id?: unknown }
    return factory_id == null ? known : String(factory_id)
  } catch (failure) {
    if (isRejection(failure)) return isNotFactoryUserMessage(errorText(failure)) ? undefined : known
    throw failure
  }
}
interface MembershipReply {
  capability_snapshot?: object | null
}

/**
 * Refuses a write if the user no longer belongs to the factory that it was made for. A service that uses the
 * time of entry checks this itself, by `entered_for`.
 */
async function needSameFactory(stored: OutboxItem, mayBeOffline = false) {
  if (!stored.factory || usesEntryTime()) return
  try {
    if ((await currentFactory()) !== stored.factory)
      throw new ApiError('这笔是在原来的工厂记的，您已不在那里，没有入账', { httpStatus: 403 })
  } catch (failure) {
    throw await recordFailure(stored, failure, { mayBeOffline })
  }
}

interface ResendOptions extends SendOptions {
  http?: Sender
  maySend: (item: OutboxItem) => boolean
}

/** Sends a stored write as it is now, if `maySend` allows it: it may have changed since it was listed. */
function sendStored(item: OutboxItem, { http, maySend, mayBeOffline }: ResendOptions) {
  return inLane(item, async (): Promise<Sent<unknown>> => {
    const stored = await storedItem(item)
    if (!stored || !maySend(stored)) return { item, data: null }
    await needSameFactory(stored, mayBeOffline)
    const fresh = stored.status === 'dead' || stored.conflict
    return sendOutboxItem(
      {
        ...stored,
        payload: withCurrentSnapshot(stored),
        conflict: null,
        // A retried edit counts from now, because the user has just seen the current row. New work keeps its
        // time of entry, which determines its price and whether it may still be reported.
        enteredAt: stored.conflict && subjectsOf(stored).length ? serviceNow() : stored.enteredAt,
        retries: stored.status === 'dead' ? 0 : stored.retries,
        lastError: fresh ? null : stored.lastError,
      },
      http,
      { quiet: true, mayBeOffline, wasQueued: true },
    )
  })
}

/** Unfinished newer writes that replace values of this one, newest first. */
async function newerWrites(item: OutboxItem) {
  // A new entry has no subject, so no other write can replace its values.
  if (!subjectsOf(item).length) return []
  return (await rowsOf(item.scope))
    .filter((other) => isUnfinished(other) && isOverwritten(item, other))
    .sort((a, b) => b.createdAt - a.createdAt)
}

/**
 * Sends a stored write again, but first the newer writes that replace its values. One of them may have
 * arrived although its response was lost. If it were sent after the older write, the service would recognise
 * its key and ignore it, and the old value would remain.
 */
async function resend(item: OutboxItem, options: ResendOptions): Promise<Sent<unknown>> {
  for (const later of await newerWrites(item)) {
    await resend(later, options).catch((failure: ApiError) => {
      if (isUnfinished(failure.outboxItem)) throw failure
    })
    const stored = await storedItem(later)
    if (isUnfinished(stored)) return { item, data: null }
  }
  return sendStored(item, options)
}

/**
 * Sends a write again when the user asks for it in the list of unsent writes. Throws if it fails. If
 * the service has already refused the write, throws without sending it.
 */
export async function retryOutboxItem(item: OutboxItem, http?: Sender): Promise<Sent<unknown>> {
  if (!item) throw new Error('item required')
  if (item.status === 'acked') return { item, data: null }
  const maySend = ({ status, retries }: OutboxItem) => {
    if (status === 'rejected') throw new Error('outbox item was rejected; review the reason before retrying')
    if (status === 'failed' && retries >= OUTBOX_MAX_RETRIES) throw new Error('outbox retries exhausted')
    return true
  }
  return resend(item, { http, maySend, mayBeOffline: true })
}

/**
 * Discards a refused or conflicting write. Returns false if the write may not be discarded or is no longer
 * stored.
 */
export async function discardOutboxItem(item: OutboxItem): Promise<boolean> {
  const stored = await storedItem(item)
  if (!stored || !isDiscardable(stored)) return false
  await remove(stored)
  emitOutboxPhase('discarded', stored)
  return true
}

/** Removes all writes of a deleted account, because they can't be sent any more. */
export async function forgetOutbox(): Promise<void> {
  for (const item of await listOutboxItems()) await remove(item)
}

/** Puts writes that were being sent when the page closed back into the queue, and returns them. */
export async function recoverSyncingOutboxItems(): Promise<OutboxItem[]> {
  const interrupted = (await listOutboxItems()).filter(
    (item) => item.status === 'syncing' && !lanes.has(item.idempotencyKey),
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

const alreadyRunning = (): FlushResult => ({ flushed: 0, failed: 0, skipped: 0, reason: 'in-progress' })

let flushing = false

interface FlushOptions {
  http?: Sender
  /** The service has just responded to another request. Writes that failed a short while ago are skipped. */
  isServiceUp?: boolean
}

/**
 * Sends all waiting writes, oldest first, until the session ends. Returns how many were sent, failed or
 * weren't tried. If a flush is already running, here or in another window, it only returns a `reason`.
 */
export async function flushOutbox(options: FlushOptions = {}): Promise<FlushResult> {
  if (flushing) return alreadyRunning()
  flushing = true
  try {
    // Every window notices when the connection is back, but only one of them may send.
    const name = `outbox:${ownScope().copy}`
    if (!navigator.locks) return await flush(options)
    return await navigator.locks.request(name, { ifAvailable: true }, (lock) =>
      lock ? flush(options) : alreadyRunning(),
    )
  } finally {
    flushing = false
  }
}

/** Waits for any flush that is already running, here or in another window, then sends all waiting writes. */
export async function flushOutboxWhole() {
  while ((await flushOutbox()).reason) await new Promise((resolve) => setTimeout(resolve, 200))
}

async function flush({ http, isServiceUp }: FlushOptions): Promise<FlushResult> {
  const result: FlushResult = { flushed: 0, failed: 0, skipped: 0 }
  const token = currentToken()
  const maySend = (item: OutboxItem) => isSendable(item) && (!isServiceUp || isRetryPauseOver(item))
  const tried = new Set<string>()
  /** Newer writes are sent before each older one that they replace, so each is tried only once in a flush. */
  const maySendOnce = (item: OutboxItem) =>
    maySend(item) && !tried.has(item.idempotencyKey) && Boolean(tried.add(item.idempotencyKey))
  const seen = new Set<string>()
  /** Read again after each round, because what remains of a partly replaced edit is stored as a new item. */
  const unseen = async () => {
    const items = await listOutboxItems()
    forgetSettled(items)
    return items
      .filter(({ idempotencyKey }) => !seen.has(idempotencyKey))
      .sort((a, b) => a.createdAt - b.createdAt)
  }
  for (let items = await unseen(); items.length; items = await unseen())
    for (const item of items) {
      seen.add(item.idempotencyKey)
      if (isQueuePaused() || !maySend(item) || !token || currentToken() !== token) {
        result.skipped++
        continue
      }
      try {
        const { item: after } = await resend(item, { http, maySend: maySendOnce, mayBeOffline: !isServiceUp })
        result[after.status === 'acked' ? 'flushed' : 'skipped']++
      } catch {
        result.failed++
      }
    }
  return result
}

/**
 * Called for every request. If the service accepts an edit that bypassed the outbox, the same fields are
 * removed from older waiting edits, which would undo it. Once the service has responded, due writes are sent.
 */
export const followRequest: RequestFollower = ({ method = 'get', url, params, data, idempotencyKey }) => {
  const change: Change = {
    payload: { method: method.toLowerCase(), url, params, data },
    createdAt: nextMoment(),
  }
  const scope = subjectsOf(change).length ? ownScope() : undefined

  const logError = (error: unknown) => console.warn('[outbox] request not followed:', String(error))
  return async (isAccepted) => {
    if (isAccepted && change.payload.method !== 'get' && isQueuePaused()) {
      resumeQueue()
      flushOutbox().catch(logError)
    }
    if (isAccepted && scope && !sendingKeys.has(idempotencyKey ?? ''))
      await removeReplacedChanges(change, scope).catch(logError)
    if (isRetryDue()) flushOutbox({ isServiceUp: true }).catch(logError)
  }
}

const write =
  (method: string) =>
  async <T = unknown>(domain: string, url: string, data?: unknown, options?: OutboxOptions): Promise<T> =>
    (await outboxRequest<T>({ domain, method, url, data, ...options })).data

/** Writes for the facades in `src/core/api`: sends them with `outboxRequest` and returns the data. */
export const outbox = {
  post: write('post'),
  put: write('put'),
  patch: write('patch'),
  delete: write('delete'),
}
