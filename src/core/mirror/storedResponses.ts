import { localStore } from '@/platform/device/storage'
import { isNativeApp } from '@/platform/hosts/native'
import { type HttpResult, type ResponseCache, isFromService, statusOf } from '../http/client'
import { isBusyStatus } from '../http/errors'
import { RESPONSES_TABLE as TABLE, type LocalRows, localRows } from './localDatabase'
import { isStoredSignIn, storedScope } from './scope'
import { isSeeded } from './syncMeta'

/**
 * Without a service worker, the last response to each request is kept here, and returned when no new one
 * arrives. The native app stores all responses in its encrypted database. Elsewhere they are in local storage,
 * which only has room for these requests, the ones that a worker needs every day.
 */
const WORKDAY = new RegExp(
  [
    'worker/products',
    'factory/(config|permissions|records|salaries|group|dispatch-orders/my|borrowing-requests/my|shift-handovers)',
    'independent/(stats|products|places|records|attendance|daily-wages)',
    'bookkeeping/(balance|list|stats|trend)|/borrowing\\?',
    'salary/(my-salary|other-income)|salary-rate/bindings',
    'attendance/(today|rules|records)',
  ].join('|'),
)
/** Longest response kept in local storage, which has room for about five million characters. */
const MAX_LENGTH = 250_000

interface StoredResponse {
  askedAt: number
  updatedAt: number
  data: unknown
}

/** Never kept: the mirror stores its own data, and a health check must reach the service. */
const NOT_KEPT = /\/(sync|health|logs)(\/|\?|$)/

/** How long to wait before showing the copy; longer if it lacks the user's latest entry. */
const PATIENCE_MS = 3000
const LONGER_PATIENCE_MS = 5000

const LAST_WRITE = 'tlx_last_write'
const isOutdated = ({ askedAt }: Pick<StoredResponse, 'askedAt'>) =>
  askedAt <= (Number(localStore.get(LAST_WRITE)) || 0)

function noteWrite() {
  localStore.set(LAST_WRITE, String(Date.now()))
  lateResponses.clear()
}

const codeOf = ({ data }: HttpResult) => (Object(data) as { code?: unknown }).code

/** Whether a response is worth more than a copy: the service itself responded, and wasn't busy. */
const isBetter = (response: HttpResult) => isFromService(response) && !isBusyStatus(statusOf(response))
const isWorthKeeping = (response: HttpResult) =>
  response.status === 200 && [0, 200].includes(codeOf(response) as number)
/** Whether the user may no longer see this data, so that the copy must be deleted. */
const isWithdrawn = (response: HttpResult) => isBetter(response) && [403, 404].includes(statusOf(response))

const after = (ms: number) => new Promise<undefined>((resolve) => setTimeout(resolve, ms))

/** Responses that arrived after a copy had been shown. The next identical request gets them at once. */
const lateResponses = new Map<string, HttpResult>()
const LATE_LIFE_MS = 20_000

/**
 * Keeps a late response and makes the page reload. A response from before the latest write isn't kept,
 * because it would hide that write.
 */
function keepLateResponse(requestKey: string, response: HttpResult, isOld: boolean) {
  if (!isBetter(response)) return
  if (!isOld) {
    lateResponses.set(requestKey, response)
    setTimeout(() => lateResponses.delete(requestKey), LATE_LIFE_MS)
  }
  window.dispatchEvent(new Event('late-answer'))
}

/**
 * For reads, returns the service's response. If none arrives within seconds, returns the stored last response
 * to this request or, if there is none, keeps waiting. Writes always wait for the service, and put the row
 * that it accepted into the mirror.
 */
export const responseOrCopy: ResponseCache = async ({ method, address, token }, send) => {
  if (NOT_KEPT.test(address) || !token) return send()
  if (method !== 'GET') {
    noteWrite()
    const response = await send()
    // Again, because reads that were sent during the write may lack it as well.
    noteWrite()
    if (isWorthKeeping(response)) await addToMirror(address, response).catch(() => undefined)
    return response
  }
  const requestKey = `${token} ${address}`
  const lateResponse = lateResponses.get(requestKey)
  lateResponses.delete(requestKey)
  if (lateResponse) return lateResponse

  const db = localRows()
  const askedAt = Date.now()
  const pending = send()
  void pending.then((response) => {
    if (isWorthKeeping(response))
      void storeResponse(db, address, token, { askedAt, updatedAt: askedAt, data: response.data })
    else if (isWithdrawn(response)) void db.delete(TABLE, address).catch(() => undefined)
  })
  const earlyResponse = await Promise.race([pending, after(PATIENCE_MS)])
  if (earlyResponse && isBetter(earlyResponse)) return earlyResponse
  const copy = await db.get<StoredResponse>(TABLE, address).catch(() => undefined)
  if (!copy) return pending
  const responseInTime =
    earlyResponse ?? (isOutdated(copy) ? await Promise.race([pending, after(LONGER_PATIENCE_MS)]) : undefined)
  if (responseInTime && isBetter(responseInTime)) return responseInTime
  if (!responseInTime)
    void pending.then((response) => keepLateResponse(requestKey, response, isOutdated({ askedAt })))
  return copyAsResponse(copy)
}

function copyAsResponse(copy: StoredResponse): HttpResult {
  const headers = new Headers({ 'X-Kept-Copy': String(copy.askedAt) })
  if (isOutdated(copy)) headers.set('X-Kept-Overtaken', '1')
  return { status: 200, headers, data: copy.data }
}

let cleanup: Promise<unknown> | undefined

/** Stores a response, unless the user has signed out meanwhile. */
async function storeResponse(db: LocalRows, address: string, token: string, response: StoredResponse) {
  if (!isNativeApp()) {
    if (!WORKDAY.test(address) || JSON.stringify(response.data).length > MAX_LENGTH) return
    await (cleanup ??= deleteOldResponses(db))
  }
  if (isStoredSignIn(token) && storedScope().database === db.scope.database)
    await db.upsert(TABLE, address, response).catch(() => undefined)
}

/** The mirrored table that a write to each URL changes. */
const TABLES: Record<string, string> = {
  '/factory/records': 'factory_records',
  '/factory/products': 'factory_products',
  '/factory/purchases': 'factory_purchases',
  '/factory/sales': 'factory_sales',
  '/factory/borrowing-requests': 'factory_borrowing_requests',
}

/**
 * Puts a row that the service has just accepted into the mirror, so that lists show it at once, even without
 * a connection. Otherwise the user might enter it again. The change feed updates the row later.
 */
async function addToMirror(address: string, { data }: HttpResult) {
  const [, path = '', id] = /(\/factory\/[a-z-]+)(?:\/(\d+))?(?:\?|$)/.exec(address) ?? []
  const table = TABLES[path]
  const row = Object((data as { data?: unknown }).data) as { id?: number | string }
  const db = localRows()
  if (!table || row.id == null || !(await isSeeded(table, db))) return
  // The response to a deletion holds nothing but the id.
  if (id && Object.keys(row).length === 1) await db.delete(table, id)
  else await db.upsert(table, row.id, { ...(await db.get(table, row.id)), ...row })
}

const LIFE_MS = 40 * 86_400_000

/** Deletes responses older than 40 days. Most requests contain a date, so old ones aren't repeated. */
export const deleteOldResponses = (db = localRows()) => db.clear(TABLE, Date.now() - LIFE_MS)
