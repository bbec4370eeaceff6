import { usesEntryTime, serviceNow } from '@/core/clock'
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
  mayRetry,
  scheduleRetry,
} from './retries'
import {
  dropOvertaken,
  heldItem,
  isOwn,
  listOutboxItems,
  newOutboxKey,
  unstoredKeys,
  unstoredText,
  ownScope,
  record,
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

/** The keys of what this page is sending. */
const underWay = new Set<string>()

const lanes = new Map<string, Promise<unknown>>()
const lanesOf = (item: OutboxItem) => [item.idempotencyKey, ...subjectsOf(item)]

/** One after another for the same entry and for writes about the same thing: a slow old price must not arrive last. */
function inLane<T>(item: OutboxItem, send: () => Promise<T>): Promise<T> {
  const taken = lanesOf(item)
  const mine = Promise.all(taken.map((lane) => lanes.get(lane))).then(send)
  const leave = () => taken.forEach((lane) => lanes.get(lane) === done && lanes.delete(lane))
  const done: Promise<void> = mine.then(leave, leave)
  for (const lane of taken) lanes.set(lane, done)
  return mine
}

interface SendOptions {
  quiet?: boolean
  /**
   * Nobody knew whether the service can be reached. No answer says nothing against the write then, or whoever looks at
   * the phone eight times in a tunnel would have to send it by hand.
   */
  unsure?: boolean
  /** It has waited: the service books it as if it had come when it was entered. */
  held?: boolean
}

/** Sends one stored write and records what became of it. */
export async function sendOutboxItem<T>(
  item: OutboxItem,
  http: Sender = httpClient,
  { quiet = false, unsure = false, held = false }: SendOptions = {},
): Promise<Sent<T>> {
  const { idempotencyKey, payload } = item
  if (!payload?.url) throw new Error('outbox payload.url required')
  if (!idempotencyKey) throw new Error('idempotencyKey required')

  const sending = markSyncing(item)
  await record(sending)
  emitOutboxPhase('syncing', sending)
  underWay.add(idempotencyKey)
  try {
    if (ownScope().copy !== item.scope.copy) throw new Error('outbox item belongs to another sign-in')
    // Told in the query: a service on another origin takes no header that it hasn't named.
    const waited = held && { entered_at: item.enteredAt ?? item.createdAt, entered_for: item.factory }
    const data = await http.request<T>({
      ...payload,
      params: { ...payload.params, ...waited },
      headers: { 'Idempotency-Key': idempotencyKey },
      idempotencyKey,
      quiet,
    })
    const acked = markAcked(sending, data)
    await record(acked)
    await dropOvertaken(acked, acked.scope).catch(() => undefined)
    scheduleRetry(acked)
    emitOutboxPhase('acked', acked, data)
    return { item: acked, data }
  } catch (error) {
    throw await recordFailure(sending, error, { unsure, held })
  } finally {
    underWay.delete(idempotencyKey)
  }
}

async function recordFailure(
  sending: OutboxItem,
  error: unknown,
  { unsure, held }: Pick<SendOptions, 'unsure' | 'held'>,
): Promise<ApiError> {
  const failure = error instanceof ApiError ? error : new ApiError(errorText(error, ''))
  const other = otherDecision(sending, failure)
  if (held && other?.isSame) {
    const outboxItem = markRejected(sending, failure.message)
    await remove(sending)
    emitOutboxPhase('needless', outboxItem)
    return Object.assign(failure, { outboxItem })
  }
  const found = other ?? conflictFromError(error)
  // Whoever has to sign in anew or choose a password first is refused as a person. What they entered waits for that.
  const isHeldUp = failure.httpStatus === 401 || (isRejection(error) && mustChangePassword())
  const phase = found ? 'conflict' : isRejection(error) && !isHeldUp ? 'rejected' : 'failed'
  const outboxItem = found
    ? markConflict(sending, found)
    : phase === 'rejected'
      ? markRejected(sending, failure.message)
      : markFailed(sending, failure.message, !isHeldUp && !unsure && !isBusy(failure))
  await record(outboxItem)
  scheduleRetry(outboxItem, !unsure)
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
  // A copy: the form that the entry stands in is cleared while the write may still wait.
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

/** Stores a write on the device, then sends it; the stored one goes only when the service has accepted it. */
export async function outboxRequest<T = unknown>(write: OutboxWrite): Promise<Sent<T>> {
  const item = newItem(write)
  const survivesPage = await store(item)
  return inLane(item, () => sendOutboxItem<T>(item, write.http, write)).catch((failure: ApiError) => {
    throw Object.assign(failure, { survivesPage })
  })
}

/** One of several; `part` tells it from the others. */
interface PartialWrite extends OutboxWrite {
  part: number | string
}

/**
 * Writes that belong together. All are stored before the first is sent, and when one gets no answer the next ones wait
 * with it, so that a lost connection costs none of them. Fails as the first that was refused, else as the one that waits.
 */
export async function outboxSeries<T = unknown>(
  writes: PartialWrite[],
  { idempotencyKey: key, quiet }: WriteOptions = {},
): Promise<T[]> {
  const items = writes.map(({ part, ...write }) =>
    newItem({ ...write, ...(key && { idempotencyKey: `${key}:${part}` }) }),
  )
  const stored = await Promise.all(items.map(store))
  const answers: T[] = []
  let refusal: ApiError | undefined
  let waiting: ApiError | undefined
  for (const item of items) {
    if (waiting) scheduleRetry(item)
    else
      await inLane(item, () => sendOutboxItem<T>(item, undefined, { quiet })).then(
        ({ data }) => answers.push(data),
        (failure: ApiError) => {
          if (isRetriedLater(failure.outboxItem)) waiting = failure
          else refusal ??= failure
        },
      )
  }
  // With some of them booked, this is no refusal of the whole: its key stays with what was sent under it.
  if (refusal && (waiting || answers.length)) {
    const { message, outboxItem, conflict } = refusal
    throw new ApiError(message, { outboxItem, conflict })
  }
  if (refusal) throw refusal
  if (waiting) throw Object.assign(waiting, { survivesPage: stored.every(Boolean) })
  return answers
}

/**
 * The factory that this person belongs to by now, as the service says; without its word as this device knows. He may have
 * moved on while his phone had no connection.
 */
async function factoryNow(): Promise<string | undefined> {
  const known = factoryOfScope(ownScope())
  try {
    const answer = await httpClient.get<MembershipReply>('/factory/permissions/effective')
    const { factory_id } = Object(answer?.capability_snapshot) as { factory_id?: unknown }
    return factory_id == null ? known : String(factory_id)
  } catch (failure) {
    if (isRejection(failure)) return isNotFactoryUserMessage(errorText(failure)) ? undefined : known
    throw failure
  }
}
interface MembershipReply {
  capability_snapshot?: object | null
}

/** What was entered for one factory never lands with the next. Only a service that looks at `entered_for` is trusted with it. */
async function needItsFactory(held: OutboxItem, unsure = false) {
  if (!held.factory || usesEntryTime()) return
  try {
    if ((await factoryNow()) !== held.factory)
      throw new ApiError('这笔是在原来的工厂记的，您已不在那里，没有入账', { httpStatus: 403 })
  } catch (failure) {
    throw await recordFailure(held, failure, { unsure })
  }
}

interface Again extends SendOptions {
  http?: Sender
  mayGo: (held: OutboxItem) => boolean
}

/** Sends a stored write as it stands now, if it may still be sent; it may be settled since it was listed. */
function sendHeld(item: OutboxItem, { http, mayGo, unsure }: Again) {
  return inLane(item, async (): Promise<Sent<unknown>> => {
    const held = await heldItem(item)
    if (!held || !mayGo(held)) return { item, data: null }
    await needItsFactory(held, unsure)
    const fresh = held.status === 'dead' || held.conflict
    return sendOutboxItem(
      {
        ...held,
        payload: withCurrentSnapshot(held),
        conflict: null,
        // An edit is made anew, since its person has read the present row by now. New work keeps its time, which its price
        // and the right to report it depend on.
        enteredAt: held.conflict && subjectsOf(held).length ? serviceNow() : held.enteredAt,
        retries: held.status === 'dead' ? 0 : held.retries,
        lastError: fresh ? null : held.lastError,
      },
      http,
      { quiet: true, unsure, held: true },
    )
  })
}

/** What was said after this write about the same and isn't settled, the newest first. */
async function newerWrites(item: OutboxItem) {
  // A new entry is about nothing that another could be about.
  if (!subjectsOf(item).length) return []
  return (await rowsOf(item.scope))
    .filter((other) => isUnfinished(other) && isOverwritten(item, other))
    .sort((a, b) => b.createdAt - a.createdAt)
}

/**
 * Sends a stored write again. Later words about the same go before it: one of them may have arrived without its answer,
 * and sent again under its known key after the older one it would change nothing any more.
 */
async function resend(item: OutboxItem, again: Again): Promise<Sent<unknown>> {
  for (const later of await newerWrites(item)) {
    await resend(later, again).catch((failure: ApiError) => {
      if (isUnfinished(failure.outboxItem)) throw failure
    })
    const held = await heldItem(later)
    if (isUnfinished(held)) return { item, data: null }
  }
  return sendHeld(item, again)
}

/** The send by hand, from the list of pending writes. */
export async function retryOutboxItem(item: OutboxItem, http?: Sender): Promise<Sent<unknown>> {
  if (!item) throw new Error('item required')
  if (item.status === 'acked') return { item, data: null }
  const mayGo = ({ status, retries }: OutboxItem) => {
    if (status === 'rejected') throw new Error('outbox item was rejected; review the reason before retrying')
    if (status === 'failed' && retries >= OUTBOX_MAX_RETRIES) throw new Error('outbox retries exhausted')
    return true
  }
  return resend(item, { http, mayGo, unsure: true })
}

/** Throws a refused or conflicting write away; answers whether it could. */
export async function discardOutboxItem(item: OutboxItem): Promise<boolean> {
  const held = await heldItem(item)
  if (!held || !isDiscardable(held)) return false
  await remove(held)
  emitOutboxPhase('discarded', held)
  return true
}

/** For an account that is gone: nobody can send its writes any more. */
export async function forgetOutbox(): Promise<void> {
  for (const item of await listOutboxItems()) await remove(item)
}

/** Writes that were under way when the page closed wait to be sent again. */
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

const busy = (): FlushResult => ({ flushed: 0, failed: 0, skipped: 0, reason: 'in-progress' })

let flushing = false

interface FlushOptions {
  http?: Sender
  /** The service has just answered: leaves out what was tried a short while ago. */
  renewing?: boolean
}

/** Sends what waits, oldest first, for as long as the same session lasts. */
export async function flushOutbox(options: FlushOptions = {}): Promise<FlushResult> {
  if (flushing) return busy()
  flushing = true
  try {
    // All windows hear that the connection is back; one of them sends.
    const name = `outbox:${ownScope().copy}`
    if (!navigator.locks) return await flush(options)
    return await navigator.locks.request(name, { ifAvailable: true }, (lock) =>
      lock ? flush(options) : busy(),
    )
  } finally {
    flushing = false
  }
}

/** The same for whoever must not go on before all has been tried, also by another window. */
export async function flushOutboxWhole() {
  while ((await flushOutbox()).reason) await new Promise((resolve) => setTimeout(resolve, 200))
}

async function flush({ http, renewing }: FlushOptions): Promise<FlushResult> {
  const result: FlushResult = { flushed: 0, failed: 0, skipped: 0 }
  const token = currentToken()
  const mayGo = (item: OutboxItem) => isSendable(item) && (!renewing || mayRetry(item))
  const tried = new Set<string>()
  /** The newest word goes before each older one about the same, and one failure is enough. */
  const goesOnce = (item: OutboxItem) =>
    mayGo(item) && !tried.has(item.idempotencyKey) && Boolean(tried.add(item.idempotencyKey))
  const seen = new Set<string>()
  /** What an accepted edit left of an older one stands there anew. */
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
      if (isQueuePaused() || !mayGo(item) || !token || currentToken() !== token) {
        result.skipped++
        continue
      }
      try {
        const { item: after } = await resend(item, { http, mayGo: goesOnce, unsure: !renewing })
        result[after.status === 'acked' ? 'flushed' : 'skipped']++
      } catch {
        result.failed++
      }
    }
  return result
}

/** What every request tells the outbox: which edits were accepted past it, and that the service can be reached again. */
export const followRequest: RequestFollower = ({ method = 'get', url, params, data, idempotencyKey }) => {
  const change: Change = {
    payload: { method: method.toLowerCase(), url, params, data },
    createdAt: nextMoment(),
  }
  const scope = subjectsOf(change).length ? ownScope() : undefined

  const complain = (error: unknown) => console.warn('[outbox] request not followed:', String(error))
  return async (isAccepted) => {
    if (isAccepted && scope && !underWay.has(idempotencyKey ?? ''))
      await dropOvertaken(change, scope).catch(complain)
    if (isRetryDue()) flushOutbox({ renewing: true }).catch(complain)
  }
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
