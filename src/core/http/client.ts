import { currentInstallState } from '@/platform/hosts/installer'
import { isInMpWebView } from '@/platform/wechat/miniProgram'
import { isNativeApp } from '@/platform/hosts/native'
import { delayBackgroundLoads } from '@/platform/page/loadAhead'
import { announceWrite } from '../changes'
import { learnServiceTime } from '../clock'
import { typing } from '../typing'
import { dropPrefetched, takePrefetched } from './prefetched'
import { getApiBaseUrl } from './baseUrl'
import { currentCopyListener, copyOf } from './copies'
import { markDegraded } from './degraded'
import {
  anyMessageIn,
  ApiError,
  conflictFromBody,
  errorText,
  formatConflictMessage,
  isMembershipRefusal,
  isBusyStatus,
  isNotFactoryUserMessage,
  SIGN_IN_EXPIRED,
  messageIn,
  type ApiEnvelope,
  type FailedRequest,
} from './errors'
import { reportClientError } from './faultReports'
import { readJson } from './readJson'

/** The session as the client needs it. Start-up passes it in, because the stores are built on this client. */
export interface SessionPort {
  token(): string
  /** Ends the expired session and opens the sign-in page. Calls `showReason` last. */
  expire(showReason: () => void): void
  /** Checks which factory the user belongs to now, and opens the right page if that has changed. */
  reviewMembership?(): void
  /** The id of the factory that this device believes the user belongs to; "0" for none. */
  factory?(): string
}

/**
 * Called when a request starts. The function that it returns is called when the service has responded, with
 * whether the request succeeded. It isn't called if the service couldn't be reached, was busy or asked for a
 * new sign-in.
 */
export type RequestFollower = (config: RequestConfig) => (isAccepted: boolean) => Promise<void>

export interface WriteOptions {
  /** Use the same key for each attempt to send an entry: the service then stores it only once. */
  idempotencyKey?: string
  /** Shows no toast on failure: the caller reports it, or the request runs in the background. */
  quiet?: boolean
  /** Describes the entry in the list of unsent writes, such as "轴套精车 · 20件". */
  summary?: string
}

export interface ReadOptions {
  /** Query parameters. Those that are null or undefined are left out. */
  params?: object
  headers?: Record<string, string>
  /** Aborts the request after this time without any data, in ms. */
  timeout?: number
}

interface RequestOptions extends ReadOptions, WriteOptions {}

export interface RequestConfig extends RequestOptions {
  method?: string
  url: string
  /** The JSON body. Undefined sends no body, which is not the same as {}. */
  data?: unknown
}

const TIMEOUT_MS = 10_000
const NO_RESPONSE_TEXT = '网络错误，请检查网络后重试'
/** Message for an error response without one: it probably comes from a proxy, not from the service. */
export const NO_MESSAGE_TEXT = '网络错误'
const WRITE_METHODS = ['POST', 'PUT', 'PATCH', 'DELETE']

/** Endpoints that start a session: requests to them carry no token. */
const PUBLIC_AUTH_PATHS = [
  '/independent/login',
  '/independent/login-by-phone',
  '/independent/login-by-id',
  '/independent/login-by-sms',
  '/independent/login-by-wechat',
  '/independent/register',
  '/independent/send-sms',
]

let session: SessionPort = { token: () => '', expire: () => undefined }
let notify: ClientPorts['notify'] = () => undefined
let follow: RequestFollower = () => async () => undefined
let responseCache: ResponseCache = (_, send) => send()

interface ClientPorts {
  session: SessionPort
  /** Shows why a request failed or, with `isParting`, why another page has opened. */
  notify: (text: string, isParting?: boolean) => void
  follow?: RequestFollower
  responseCache?: ResponseCache
}

/** Connects the client with the session, the toasts and the outbox. Called once at start-up. */
export function connectClient(ports: ClientPorts) {
  session = ports.session
  notify = ports.notify
  follow = ports.follow ?? follow
  responseCache = ports.responseCache ?? responseCache
}

/** The current session token; empty when signed out. */
export const currentToken = () => session.token()

/** The id under which the service logged a request; undefined if the response has none. */
export function requestIdOf(response?: { headers?: Headers }): string | undefined {
  return response?.headers?.get('x-request-id')?.slice(0, 128) || undefined
}

function addressOf(url: string, params: object = {}): string {
  const query = new URLSearchParams()
  for (const [key, value] of Object.entries(params)) {
    for (const each of Array.isArray(value) ? value : [value])
      if (each != null) query.append(key, String(each))
  }
  const text = query.toString()
  return getApiBaseUrl() + url + (text && (url.includes('?') ? '&' : '?') + text)
}

function clientPlatform(): string {
  if (isInMpWebView()) return 'mp-webview'
  if (!isNativeApp()) return 'web'
  return currentInstallState().isStore ? 'app-store' : 'app'
}

function headersOf(
  method: string,
  { url, data, headers, idempotencyKey }: RequestConfig,
  token: string,
): Headers {
  const sent = new Headers(headers)
  if (data !== undefined) sent.set('Content-Type', 'application/json')
  if (isInMpWebView()) sent.set('X-Client-Target', 'miniprogram')
  sent.set('X-Client-Platform', clientPlatform())
  if (token && !PUBLIC_AUTH_PATHS.includes(url.split('?', 1)[0]!))
    sent.set('Authorization', `Bearer ${token}`)
  const key = (sent.get('Idempotency-Key') || idempotencyKey || '').trim()
  sent.delete('Idempotency-Key')
  if (key && WRITE_METHODS.includes(method)) sent.set('Idempotency-Key', key)
  return sent
}

/** Sends the request with `send`. May return a stored copy of an earlier response if there is none soon. */
export type ResponseCache = (
  request: { method: string; address: string; token: string },
  send: () => Promise<HttpResult>,
) => Promise<HttpResult>

/** The result of a request. Without a response, the status is 0 and `networkError` gives the reason. */
export interface HttpResult {
  status: number
  headers?: Headers
  data?: unknown
  networkError?: string
}

/** Calls `onChunk` for each chunk that arrives. Takes a clone, because reading uses up the body. */
async function watchChunks({ body }: Response, onChunk: () => void) {
  const reader = body?.getReader()
  while ((await reader?.read())?.value) onChunk()
}

/**
 * Sends a request and reads the response. Aborts it only after `timeout` ms without data: long lists load
 * slowly.
 */
export async function receive<T>(
  send: (signal: AbortSignal) => Promise<Response>,
  read: (response: Response) => Promise<T>,
  timeout: number,
  controller = new AbortController(),
): Promise<T> {
  let timer = 0
  const restartTimeout = () => {
    clearTimeout(timer)
    timer = window.setTimeout(() => controller.abort(), timeout)
  }
  restartTimeout()
  try {
    const response = await send(controller.signal)
    restartTimeout()
    const finished = watchChunks(response.clone(), restartTimeout)
    const [content] = await Promise.all([read(response), finished])
    return content
  } finally {
    clearTimeout(timer)
  }
}

async function exchange(
  address: string,
  init: RequestInit & { headers: Headers },
  timeout: number,
): Promise<HttpResult> {
  if (init.method !== 'GET') dropPrefetched()
  const prefetched = takePrefetched(address, init.headers)
  try {
    return await receive(
      (signal) => {
        const send = () => fetch(address, { ...init, signal })
        return prefetched ? prefetched.response.catch(send) : send()
      },
      async (response) => {
        const data = readJson(await response.text())
        return { status: response.status, headers: response.headers, data }
      },
      timeout,
      prefetched?.controller,
    )
  } catch (failure) {
    return { status: 0, networkError: errorText(failure, '') }
  }
}

const envelopeOf = ({ data }: HttpResult) => Object(data) as ApiEnvelope
const isAccepted = ({ status }: HttpResult) => status >= 200 && status < 300

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null

/**
 * Whether a response comes from the service, not from a proxy or a captive portal. An error response must be
 * JSON; a 2xx response must also say in its envelope whether the request succeeded. Otherwise the outbox
 * sends the entry again under the same key.
 */
export function isFromService(response: HttpResult) {
  const { code, success } = envelopeOf(response)
  return isObject(response.data) && (!isAccepted(response) || code != null || success === false)
}

/** The HTTP status. For a 2xx response with an error code, that code, or 400 if it is no number. */
export function statusOf(response: HttpResult) {
  const { code } = envelopeOf(response)
  if (!isAccepted(response) || code === 0) return response.status
  return Number(code) > 0 ? Number(code) : 400
}

/** Whether the service itself responded, can take writes and knows the session. */
const isReached = (response: HttpResult) =>
  isFromService(response) &&
  statusOf(response) !== 401 &&
  !isBusyStatus(statusOf(response)) &&
  !response.headers?.has('X-Kept-Copy')

/** Fields that hold a list wherever they occur in a response. */
const LIST_FIELDS = ['list', 'rows', 'items', 'records', 'days', 'trend', 'trend14', 'checks', 'issues']

/** Replaces null in these fields by an empty list, because pages expect a list. */
function fillLists(data: unknown) {
  const fields = Object(data) as Record<string, unknown>
  for (const name of LIST_FIELDS) if (fields[name] === null) fields[name] = []
}

const ENVELOPE_FIELDS = ['code', 'message', 'success', 'data', 'meta', 'degraded']

/** Whether a record is only a second envelope around the data. */
const isEnvelope = (record: unknown): record is ApiEnvelope =>
  isObject(record) &&
  isObject((record as ApiEnvelope).data) &&
  Object.keys(record).every((name) => ENVELOPE_FIELDS.includes(name))

/** The data of a response; if it is incomplete or a copy from this device, it is marked as degraded. */
function dataOf(response: HttpResult): unknown {
  const envelope = envelopeOf(response)
  const inner = isEnvelope(envelope.data) ? envelope.data : undefined
  const { data, meta, degraded, message } = { ...envelope, ...inner }
  fillLists(data)
  if (!isObject(data)) return data
  const isIncomplete = meta?.degraded || degraded || response.headers?.has('X-Kept-Copy')
  if (Array.isArray(data)) {
    if (isIncomplete) markDegraded(data)
    return data
  }
  if (isIncomplete) return { ...data, meta, degraded: true, message }
  return inner?.meta ? { ...data, meta } : data
}

const isFeatureOff = (response: HttpResult) =>
  !isAccepted(response) && envelopeOf(response).error === 'FEATURE_DISABLED'

function featureDisabledError({ data }: ApiEnvelope, facts: Partial<ApiError>): ApiError {
  const { capability } = Object(data) as { capability?: unknown }
  return new ApiError('该功能暂未开放', { ...facts, apiCode: 'FEATURE_DISABLED', capability })
}

function failureOf(result: HttpResult, config: FailedRequest): ApiError {
  const { status, headers, data } = result
  const envelope = envelopeOf(result)
  const { code } = envelope
  const message = messageIn(envelope)
  const response = status ? { status, headers, data, config } : undefined
  const fail = (text: string, facts: Partial<ApiError>) =>
    new ApiError(text, { httpStatus: status, apiCode: code, response, ...facts })

  if (status === 401) return fail(message || NO_MESSAGE_TEXT, { config })
  if (isFeatureOff(result)) return featureDisabledError(envelope, { httpStatus: status, response })
  const conflict = conflictFromBody(envelope)
  if (conflict) {
    const httpStatus = isAccepted(result) ? 409 : status
    return fail(formatConflictMessage(conflict), { httpStatus, apiCode: 'CONFLICT', conflict })
  }
  if (isAccepted(result)) {
    const facts = { httpStatus: statusOf(result), isTransportError: !isFromService(result) }
    return fail(message || '请求失败', facts)
  }
  const isTransportError = status < 500 && !isFromService(result)
  return fail(message || (status ? NO_MESSAGE_TEXT : NO_RESPONSE_TEXT), { isTransportError })
}

/** Reports lost responses and server errors to the operators, but no refusals. */
function reportFault(response: HttpResult, endpoint: string) {
  const { status, networkError } = response
  const { code } = envelopeOf(response)
  const message = anyMessageIn(response.data)
  const httpStatus = statusOf(response)
  if (status && !(httpStatus >= 500)) return
  const error = isAccepted(response)
    ? { name: 'ApiBusinessError', message: `[${code}] ${message || '请求失败'}` }
    : { name: `HttpError:${status}`, message: message || networkError || NO_MESSAGE_TEXT }
  reportClientError(error, endpoint, { requestId: requestIdOf(response), endpoint, httpStatus })
}

/** URLs of writes that got no response. They may have succeeded, so pages reload at the next response. */
const writesWithoutResponse = new Set<string>()
const [FIRST_PAUSE_MS, LONGEST_PAUSE_MS] = [1000, 60_000]

/**
 * Checks, with growing pauses, whether the service can be reached again. A user who only looks at a list
 * sends no requests that would show it.
 */
function pollService(pause = FIRST_PAUSE_MS) {
  setTimeout(async () => {
    if (!writesWithoutResponse.size) return
    const init = { method: 'GET', headers: new Headers(), cache: 'no-store' } as const
    if (isReached(await exchange(addressOf('/health'), init, TIMEOUT_MS))) reloadWritesWithoutResponse()
    else pollService(Math.min(pause * 2, LONGEST_PAUSE_MS))
  }, pause)
}

function reloadWritesWithoutResponse() {
  const urls = [...writesWithoutResponse]
  writesWithoutResponse.clear()
  urls.forEach(announceWrite)
}

/** States of records that count as deleted although the service keeps them. */
const DELETED_STATUS = /^(deleted|reversed|void(ed)?|cancel(l)?ed|archived|inactive|disabled)$/

/** Messages of a 404 that mean "no such record". Any other message means that the deletion was refused. */
const NOT_FOUND_MESSAGE = /^$|不存在|未找到|已(被)?删除/

/**
 * Whether a deletion failed only because the record is already deleted: by another user, or by an earlier
 * attempt whose response was lost. A service that keeps deleted records reports a conflict instead of a 404.
 */
function isAlreadyDeleted(method: string, response: HttpResult) {
  if (method !== 'DELETE' || !isFromService(response) || isFeatureOff(response)) return false
  const conflict = conflictFromBody(response.data)
  if (conflict) return DELETED_STATUS.test(String(conflict.server?.status))
  return statusOf(response) === 404 && NOT_FOUND_MESSAGE.test(anyMessageIn(response.data) ?? '')
}

const MEMBERSHIP_URL = '/independent/auth-status'
const REVIEW_PAUSE_MS = 30_000
let reviewedAt = -Infinity

/** Checks the user's factory, at most every 30 seconds and never because of the check's own response. */
function requestMembershipReview(url: string) {
  if (url === MEMBERSHIP_URL || performance.now() - reviewedAt < REVIEW_PAUSE_MS) return
  reviewedAt = performance.now()
  session.reviewMembership?.()
}

/** How often membership is checked if responses don't name the user's factory. */
const ROUTINE_CHECK_MS = 600_000
let routineCheckAt = -Infinity

/**
 * Checks membership if a response names another factory than this device knows. The user may have joined or
 * left one elsewhere, and new entries would be booked in the wrong ledger.
 */
function followMembership(url: string, { headers }: HttpResult, isDone: boolean) {
  const factoryId = headers?.get('x-factory-id')
  if (factoryId) {
    if (factoryId !== session.factory?.()) typing.whenNothingTyped(() => requestMembershipReview(url))
  } else if (isDone && performance.now() - routineCheckAt >= ROUTINE_CHECK_MS) {
    routineCheckAt = performance.now()
    // Not through `requestMembershipReview`: a routine check must not delay the one after a refusal.
    typing.whenNothingTyped(() => session.reviewMembership?.())
  }
}

/** Checks membership after a refusal: the user's factory, position or rights may have changed elsewhere. */
function followRefusal(url: string, isWrite: boolean, { httpStatus, message }: ApiError) {
  const isMembershipIssue = isMembershipRefusal(message)
  // At once, because the entry can't be booked until the user is in the right factory.
  if (isMembershipIssue && isWrite) requestMembershipReview(url)
  // The check may open another page, so it waits until no typed text would be lost.
  else if (isMembershipIssue || httpStatus === 403)
    typing.whenNothingTyped(() => requestMembershipReview(url))
}

/** The response's `Date` header; undefined if the response may come from a cache. */
const dateOf = (method: string, { headers }: HttpResult) =>
  method !== 'GET' || headers?.get('cache-control')?.includes('no-store') ? headers?.get('date') : undefined

async function request<T = unknown>(config: RequestConfig): Promise<T> {
  const { url, params, data, quiet, timeout = TIMEOUT_MS } = config
  const method = (config.method ?? 'get').toUpperCase()
  const headers = headersOf(method, config, session.token())
  const body = data === undefined ? undefined : JSON.stringify(data)
  /** False as well if another user has signed in since the request was sent. */
  const isSignedIn = () => headers.get('Authorization') === `Bearer ${session.token()}`
  const onResponse = follow(config)
  const reportCopy = currentCopyListener()
  const address = addressOf(url, params)
  const response = await delayBackgroundLoads(
    responseCache({ method, address, token: session.token() }, () =>
      exchange(address, { method, headers, body }, timeout),
    ),
  )
  const { code } = envelopeOf(response)
  const isDone = (isAccepted(response) && (code === 0 || code === 200)) || isAlreadyDeleted(method, response)
  const isWrite = WRITE_METHODS.includes(method)
  if (isReached(response)) {
    learnServiceTime(response.headers?.get('x-service-time'), dateOf(method, response))
    if (isDone) writesWithoutResponse.delete(url)
    await onResponse(isDone)
    reloadWritesWithoutResponse()
    if (isSignedIn()) followMembership(url, response, isDone)
  } else if (isWrite && statusOf(response) !== 429) {
    if (!writesWithoutResponse.size) pollService()
    writesWithoutResponse.add(url)
  }
  if (isDone) {
    if (isWrite) announceWrite(url)
    const copy = copyOf(response.headers)
    if (copy) reportCopy(copy)
    return dataOf(response) as T
  }

  // A captive portal's 401 page doesn't end the session.
  const isExpired = response.status === 401 && typeof response.data === 'object' && isSignedIn()
  if (isExpired) {
    session.expire(() => notify(SIGN_IN_EXPIRED, true))
    notify(SIGN_IN_EXPIRED)
    throw new ApiError(SIGN_IN_EXPIRED)
  }
  const failure = failureOf(response, { method, url, params })
  // Another user has changed the record, so pages that show it must reload.
  if (isWrite && failure.httpStatus === 409) announceWrite(url)
  // Pages show their own message for a wrong password and for a disabled feature.
  if (response.status === 401 || failure.apiCode === 'FEATURE_DISABLED') throw failure
  if (response.status && isSignedIn()) followRefusal(url, isWrite, failure)
  reportFault(response, `${method} ${url.split('?', 1)[0]}`)
  if (!quiet && !isNotFactoryUserMessage(failure.message)) notify(failure.message)
  throw failure
}

/**
 * Sends requests to the service. Returns the data of the envelope, or throws an `ApiError`. An accepted write
 * makes pages reload what it has changed; a failed one shows a toast, and isn't queued (see `outbox`).
 *
 * A failed read shows none: the page reports it in place. After an entry that was just accepted, a toast "no
 * connection" would look as if the entry had been lost, and the user would enter it again.
 */
export const httpClient = {
  request,
  get: <T = unknown>(url: string, options?: ReadOptions) => request<T>({ ...options, url, quiet: true }),
  delete: <T = unknown>(url: string, options?: RequestOptions) =>
    request<T>({ ...options, method: 'delete', url }),
  post: <T = unknown>(url: string, data?: unknown, options?: RequestOptions) =>
    request<T>({ ...options, method: 'post', url, data }),
  put: <T = unknown>(url: string, data?: unknown, options?: RequestOptions) =>
    request<T>({ ...options, method: 'put', url, data }),
  patch: <T = unknown>(url: string, data?: unknown, options?: RequestOptions) =>
    request<T>({ ...options, method: 'patch', url, data }),
}

export type HttpClient = typeof httpClient

/** Builds a URL path with each value encoded, so that no value can change the path: path`/records/${id}`. */
export const path = (parts: TemplateStringsArray, ...values: Array<string | number>) =>
  String.raw({ raw: parts }, ...values.map(encodeURIComponent))
