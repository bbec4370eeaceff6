import { currentInstallState } from '@/platform/hosts/installer'
import { isInMpWebView } from '@/platform/wechat/miniProgram'
import { isNativeApp } from '@/platform/hosts/native'
import { withLine } from '@/platform/page/loadAhead'
import { announceWrite } from '../changes'
import { learnServiceTime } from '../clock'
import { typing } from '../typing'
import { dropPrefetched, takePrefetched } from './prefetched'
import { getApiBaseUrl } from './baseUrl'
import { copyFollower, copyOf } from './copies'
import { markDegraded } from './degraded'
import {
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

/** What the client needs of the signed-in session; start-up fills it, since the stores are built on this client. */
export interface SessionPort {
  token(): string
  /** The service no longer knows the session: sign out here and go to the sign-in page, telling why as the last thing. */
  expire(tell: () => void): void
  /** The service refuses for who this person is: ask it, and lead them where they belong now. */
  reviewMembership?(): void
  /** The factory that this device takes the person for a member of; "0" for none. */
  factory?(): string
}

/**
 * Follows a request from its start. What it answers is called once the service has spoken, and told whether it did what
 * was asked; a page that a proxy put in the service's place says nothing.
 */
export type RequestFollower = (config: RequestConfig) => (isAccepted: boolean) => Promise<void>

export interface WriteOptions {
  /** The same key for the same entry: the service stores it once, however often it is sent. */
  idempotencyKey?: string
  /** No toast of the client's own: the caller tells of a failure, or nobody waits for the answer. */
  quiet?: boolean
  /** What was entered, in a person's words, for the list of writes that wait: "轴套精车 · 20件". */
  summary?: string
}

export interface ReadOptions {
  /** Query keys; an absent value leaves its key out. */
  params?: object
  headers?: Record<string, string>
  /** How long the line may be silent, in ms. */
  timeout?: number
}

interface RequestOptions extends ReadOptions, WriteOptions {}

export interface RequestConfig extends RequestOptions {
  method?: string
  url: string
  /** The JSON body; without it the request has none, which is not the same as {}. */
  data?: unknown
}

const TIMEOUT_MS = 10_000
const NO_ANSWER_TEXT = '网络错误，请检查网络后重试'
/** For an answer that failed without a word of the service: something between here and there gave it. */
export const NO_WORDS_TEXT = '网络错误'
const WRITE_METHODS = ['POST', 'PUT', 'PATCH', 'DELETE']

/** Paths that open a session, and so never carry one. */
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
let keeper: ResponseCache = (_, ask) => ask()

interface ClientPorts {
  session: SessionPort
  /** Shows why something failed, or why there is another page now. */
  notify: (text: string, isParting?: boolean) => void
  follow?: RequestFollower
  keeper?: ResponseCache
}

/** Start-up connects the client with the session, with the toast that shows a failure, and with the outbox. */
export function connectClient(ports: ClientPorts) {
  session = ports.session
  notify = ports.notify
  follow = ports.follow ?? follow
  keeper = ports.keeper ?? keeper
}

/** The token that requests carry now; empty when signed out. */
export const currentToken = () => session.token()

/** The id under which the service logged a request. */
export function requestIdOf(answer?: { headers?: Headers }): string | undefined {
  return answer?.headers?.get('x-request-id')?.slice(0, 128) || undefined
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

/** Gives what a request is answered, or a copy of former times where no answer comes and no page cache has one. */
export type ResponseCache = (
  question: { method: string; address: string; token: string },
  ask: () => Promise<Answer>,
) => Promise<Answer>

/** What became of a request: no answer has status 0, and tells why it was lost. */
export interface Answer {
  status: number
  headers?: Headers
  data?: unknown
  lost?: string
}

/** Tells of each piece of an answer, while somebody else reads it. */
async function hear({ body }: Response, tell: () => void) {
  const reader = body?.getReader()
  while ((await reader?.read())?.value) tell()
}

/** Given up after a silence: a long list on a weak signal takes its time, and comes. */
async function exchange(
  address: string,
  init: RequestInit & { headers: Headers },
  timeout: number,
): Promise<Answer> {
  if (init.method !== 'GET') dropPrefetched()
  const ahead = takePrefetched(address, init.headers)
  const patience = ahead?.patience ?? new AbortController()
  let timer = 0
  const wait = () => {
    clearTimeout(timer)
    timer = window.setTimeout(() => patience.abort(), timeout)
  }
  wait()
  try {
    const ask = () => fetch(address, { ...init, signal: patience.signal })
    const answer = await (ahead ? ahead.answer.catch(ask) : ask())
    wait()
    const heard = hear(answer.clone(), wait)
    const [text] = await Promise.all([answer.text(), heard])
    return { status: answer.status, headers: answer.headers, data: readJson(text) }
  } catch (failure) {
    return { status: 0, lost: errorText(failure, '') }
  } finally {
    clearTimeout(timer)
  }
}

const envelopeOf = ({ data }: Answer) => Object(data) as ApiEnvelope
const isAccepted = ({ status }: Answer) => status >= 200 && status < 300

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null

/**
 * False for the response of a proxy or a portal between here and there, which knows nothing of what was asked. The service
 * may refuse without a code. A 2xx without one doesn't tell whether an entry was booked, so the entry is sent again under
 * its key.
 */
export function isFromService(answer: Answer) {
  const { code, success } = envelopeOf(answer)
  return isObject(answer.data) && (!isAccepted(answer) || code != null || success === false)
}

/** The HTTP status; where the HTTP request succeeded, the envelope's error code, or 400 for one that is no number. */
export function statusOf(answer: Answer) {
  const { code } = envelopeOf(answer)
  if (!isAccepted(answer) || code === 0) return answer.status
  return Number(code) > 0 ? Number(code) : 400
}

/** The service itself has spoken, not a copy on this device, and would take what waits here. */
const isReached = (answer: Answer) =>
  isFromService(answer) &&
  statusOf(answer) !== 401 &&
  !isBusyStatus(statusOf(answer)) &&
  !answer.headers?.has('X-Kept-Copy')

/** What is a list wherever an answer has it. */
const LISTS = ['list', 'rows', 'items', 'records', 'days', 'trend', 'trend14', 'checks', 'issues']

/** An empty one may come as null, and would take away the page that shows it. */
function fillLists(data: unknown) {
  const fields = Object(data) as Record<string, unknown>
  for (const name of LISTS) if (fields[name] === null) fields[name] = []
}

const ENVELOPE_FIELDS = ['code', 'message', 'success', 'data', 'meta', 'degraded']

/** Whether a record is only a second envelope around the data. */
const isEnvelope = (record: unknown): record is ApiEnvelope =>
  isObject(record) &&
  isObject((record as ApiEnvelope).data) &&
  Object.keys(record).every((name) => ENVELOPE_FIELDS.includes(name))

/** The data of a response; if it is incomplete or a copy from this device, it is marked as degraded. */
function dataOf(answer: Answer): unknown {
  const envelope = envelopeOf(answer)
  const inner = isEnvelope(envelope.data) ? envelope.data : undefined
  const { data, meta, degraded, message } = { ...envelope, ...inner }
  fillLists(data)
  if (!isObject(data)) return data
  const isIncomplete = meta?.degraded || degraded || answer.headers?.has('X-Kept-Copy')
  if (Array.isArray(data)) {
    if (isIncomplete) markDegraded(data)
    return data
  }
  if (isIncomplete) return { ...data, meta, degraded: true, message }
  return inner?.meta ? { ...data, meta } : data
}

const isFeatureOff = (answer: Answer) =>
  !isAccepted(answer) && envelopeOf(answer).error === 'FEATURE_DISABLED'

function featureDisabledError({ data }: ApiEnvelope, facts: Partial<ApiError>): ApiError {
  const { capability } = Object(data) as { capability?: unknown }
  return new ApiError('该功能暂未开放', { ...facts, apiCode: 'FEATURE_DISABLED', capability })
}

function failureOf(answer: Answer, config: FailedRequest): ApiError {
  const { status, headers, data } = answer
  const envelope = envelopeOf(answer)
  const { code } = envelope
  const message = messageIn(envelope)
  const response = status ? { status, headers, data, config } : undefined
  const fail = (text: string, facts: Partial<ApiError>) =>
    new ApiError(text, { httpStatus: status, apiCode: code, response, ...facts })

  if (status === 401) return fail(message || NO_WORDS_TEXT, { config })
  if (isFeatureOff(answer)) return featureDisabledError(envelope, { httpStatus: status, response })
  const conflict = conflictFromBody(envelope)
  if (conflict) {
    const httpStatus = isAccepted(answer) ? 409 : status
    return fail(formatConflictMessage(conflict), { httpStatus, apiCode: 'CONFLICT', conflict })
  }
  if (isAccepted(answer)) {
    const facts = { httpStatus: statusOf(answer), isTransportError: !isFromService(answer) }
    return fail(message || '请求失败', facts)
  }
  const isTransportError = status < 500 && !isFromService(answer)
  return fail(message || (status ? NO_WORDS_TEXT : NO_ANSWER_TEXT), { isTransportError })
}

/** The operators hear of lost answers and of the service's own faults, not of refusals. */
function reportFault(answer: Answer, endpoint: string) {
  const { status, lost } = answer
  const { code } = envelopeOf(answer)
  const message = messageIn(answer.data)
  const httpStatus = statusOf(answer)
  if (status && !(httpStatus >= 500)) return
  const error = isAccepted(answer)
    ? { name: 'ApiBusinessError', message: `[${code}] ${message || '请求失败'}` }
    : { name: `HttpError:${status}`, message: message || lost || NO_WORDS_TEXT }
  reportClientError(error, endpoint, { requestId: requestIdOf(answer), endpoint, httpStatus })
}

/** Writes that got no answer. They may have been done: as soon as the service is heard again, pages look. */
const unansweredWrites = new Set<string>()
const [FIRST_PAUSE_MS, LONGEST_PAUSE_MS] = [1000, 60_000]

/** Whoever waits in front of a list asks for nothing by himself, so the service is listened for. */
function pollService(pause = FIRST_PAUSE_MS) {
  setTimeout(async () => {
    if (!unansweredWrites.size) return
    const question = { method: 'GET', headers: new Headers(), cache: 'no-store' } as const
    if (isReached(await exchange(addressOf('/health'), question, TIMEOUT_MS))) reloadUnanswered()
    else pollService(Math.min(pause * 2, LONGEST_PAUSE_MS))
  }, pause)
}

function reloadUnanswered() {
  const urls = [...unansweredWrites]
  unansweredWrites.clear()
  urls.forEach(announceWrite)
}

/** How a service marks what was taken back or put out of use, and keeps. */
const GONE = /^(deleted|reversed|void(ed)?|cancel(l)?ed|archived|inactive|disabled)$/

/** What a 404 says of a missing record, if anything; other words refuse the deletion. */
const SAYS_GONE = /^$|不存在|未找到|已(被)?删除/

/**
 * What is to go and is gone already has been deleted: by somebody else, or by the try before, whose answer was lost. A
 * service that keeps such rows finds that they are no longer as they were seen.
 */
function isGone(method: string, answer: Answer) {
  if (method !== 'DELETE' || !isFromService(answer) || isFeatureOff(answer)) return false
  const conflict = conflictFromBody(answer.data)
  if (conflict) return GONE.test(String(conflict.server?.status))
  return statusOf(answer) === 404 && SAYS_GONE.test(messageIn(answer.data) ?? '')
}

const MEMBERSHIP_URL = '/independent/auth-status'
const REVIEW_PAUSE_MS = 30_000
let reviewedAt = -Infinity

/** Has the person's standing checked, but never because of the check's own response, and not again for a while. */
function requestMembershipReview(url: string) {
  if (url === MEMBERSHIP_URL || performance.now() - reviewedAt < REVIEW_PAUSE_MS) return
  reviewedAt = performance.now()
  session.reviewMembership?.()
}

/** A service that doesn't tell whose member the asker is gets asked now and then. */
const ASK_AGAIN_MS = 600_000
let askedAt = -Infinity

/** Joined, left or let go elsewhere: whoever enters his work here then would enter it into the wrong book. */
function followMembership(url: string, { headers }: Answer, isDone: boolean) {
  const told = headers?.get('x-factory-id')
  if (told) {
    if (told !== session.factory?.()) typing.afterwards(() => requestMembershipReview(url))
  } else if (isDone && performance.now() - askedAt >= ASK_AGAIN_MS) {
    askedAt = performance.now()
    // No reason for doubt yet: the first refusal afterwards doesn't have to wait.
    typing.afterwards(() => session.reviewMembership?.())
  }
}

/** A refusal may come from a factory, position or right that this device doesn't know of yet. */
function followRefusal(url: string, isWrite: boolean, { httpStatus, message }: ApiError) {
  const isTold = isMembershipRefusal(message)
  // What was entered can't be booked before the person is where they belong now.
  if (isTold && isWrite) requestMembershipReview(url)
  // The check may lead to another page, so it waits until nothing typed is lost.
  else if (isTold || httpStatus === 403) typing.afterwards(() => requestMembershipReview(url))
}

/** When the service answered, unless the answer may have lain in a cache since. */
const dateOf = (method: string, { headers }: Answer) =>
  method !== 'GET' || headers?.get('cache-control')?.includes('no-store') ? headers?.get('date') : undefined

async function request<T = unknown>(config: RequestConfig): Promise<T> {
  const { url, params, data, quiet, timeout = TIMEOUT_MS } = config
  const method = (config.method ?? 'get').toUpperCase()
  const headers = headersOf(method, config, session.token())
  const body = data === undefined ? undefined : JSON.stringify(data)
  /** False also where somebody else has signed in since. */
  const isSignedIn = () => headers.get('Authorization') === `Bearer ${session.token()}`
  const answered = follow(config)
  const tellCopy = copyFollower()
  const address = addressOf(url, params)
  const answer = await withLine(
    keeper({ method, address, token: session.token() }, () =>
      exchange(address, { method, headers, body }, timeout),
    ),
  )
  const { code } = envelopeOf(answer)
  const isDone = (isAccepted(answer) && (code === 0 || code === 200)) || isGone(method, answer)
  const isWrite = WRITE_METHODS.includes(method)
  if (isReached(answer)) {
    learnServiceTime(answer.headers?.get('x-service-time'), dateOf(method, answer))
    if (isDone) unansweredWrites.delete(url)
    await answered(isDone)
    reloadUnanswered()
    if (isSignedIn()) followMembership(url, answer, isDone)
  } else if (isWrite) {
    if (!unansweredWrites.size) pollService()
    unansweredWrites.add(url)
  }
  if (isDone) {
    if (isWrite) announceWrite(url)
    const copy = copyOf(answer.headers)
    if (copy) tellCopy(copy)
    return dataOf(answer) as T
  }

  // A portal's own 401 page ends no session.
  const isExpired = answer.status === 401 && typeof answer.data === 'object' && isSignedIn()
  if (isExpired) {
    session.expire(() => notify(SIGN_IN_EXPIRED, true))
    notify(SIGN_IN_EXPIRED)
    throw new ApiError(SIGN_IN_EXPIRED)
  }
  const failure = failureOf(answer, { method, url, params })
  // Somebody else has changed it: whoever shows it has to look again.
  if (isWrite && failure.httpStatus === 409) announceWrite(url)
  // The page itself tells of a wrong password and of a feature that is off.
  if (answer.status === 401 || failure.apiCode === 'FEATURE_DISABLED') throw failure
  if (answer.status && isSignedIn()) followRefusal(url, isWrite, failure)
  reportFault(answer, `${method} ${url.split('?', 1)[0]}`)
  if (!quiet && !isNotFactoryUserMessage(failure.message)) notify(failure.message)
  throw failure
}

/**
 * Every request to the service: answers the envelope's data, or fails with an `ApiError`, a write after one toast.
 *
 * What is read has no toast. Its page says in its place that it didn't come; over an entry that has just been accepted, "no
 * connection" would read as if that had been lost, and it would be made again.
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

/** An address with its values written so that none of them can leave its place in the path. */
export const path = (parts: TemplateStringsArray, ...values: Array<string | number>) =>
  String.raw({ raw: parts }, ...values.map(encodeURIComponent))
