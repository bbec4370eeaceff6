/** The body of every response. */
export interface ApiEnvelope {
  code?: number | string
  message?: string
  success?: unknown
  data?: unknown
  meta?: { degraded?: unknown; [fact: string]: unknown }
  /** The data is incomplete, because some of the service's sources were unavailable. */
  degraded?: unknown
  error?: string
  server?: unknown
  client?: unknown
}

type Row = Record<string, unknown>

/** A write that was refused because its record had changed meanwhile, with both versions. */
export interface ConflictInfo {
  server: Row | null
  client: Row | null
  message: string
}

/** The request that failed, without its body: that may hold a password, and errors get logged. */
export interface FailedRequest {
  method: string
  url: string
  params?: object
}

interface ApiResponse {
  status: number
  data: unknown
  headers?: Headers
  config?: FailedRequest
}

/** The failed write as the outbox keeps it. */
interface FailedWrite {
  idempotencyKey: string
  status: string
  conflict?: ConflictInfo | null
}

/** The error that every failed request throws. */
export class ApiError extends Error {
  /** The HTTP status, or the envelope's error code if that status was 2xx; 0 without a response. */
  declare httpStatus?: number
  declare apiCode?: number | string
  declare conflict?: ConflictInfo
  /** The service's response didn't arrive, so it is unknown whether the request was carried out. */
  declare isTransportError?: boolean
  declare response?: ApiResponse
  /** The disabled feature that the request needs. */
  declare capability?: unknown
  declare config?: FailedRequest
  declare outboxItem?: FailedWrite
  /** False if the device's storage is full, so that the unsent write is lost when the page closes. */
  declare survivesPage?: boolean

  constructor(message: string, facts: Omit<Partial<ApiError>, keyof Error> = {}) {
    super(message)
    // Assigned here, because a class field would add a kilobyte of code for older browsers.
    this.name = 'ApiError'
    Object.assign(this, facts)
  }
}

/** Message of the error for an expired session. The client has already shown it to the user. */
export const SIGN_IN_EXPIRED = '登录已过期，请重新登录'

/** A code for programs, such as "FEATURE_DISABLED", which users shouldn't see. */
const MACHINE_CODE = /^[A-Z]+(_[A-Z]+)+$/

function messagesIn(body: unknown): string[] {
  const { message, msg, detail, error } = Object(body) as Row
  return [message, msg, detail, error]
    .flat()
    .map((text) => rowOf(text)?.message ?? rowOf(text)?.msg ?? text)
    .filter((text): text is string => typeof text === 'string' && text !== '' && !MACHINE_CODE.test(text))
}

/** The error message in a response body, whichever field holds it, even if it isn't meant for users. */
export const anyMessageIn = (body: unknown): string | undefined => messagesIn(body)[0]

/** Whether a message is meant for users, unlike "Internal Server Error" and the browser's own errors. */
export const isForUsers = (text: string) => /[\u4e00-\u9fff]/.test(text)

/** The error message for users; undefined if there is none. */
export const messageIn = (body: unknown) => messagesIn(body).find(isForUsers)

const CONFLICT_TEXT = '数据冲突，请确认后重试'

const rowOf = (value: unknown): Row | null =>
  value !== null && typeof value === 'object' ? (value as Row) : null

export function conflictFromBody(body: unknown): ConflictInfo | undefined {
  const envelope = rowOf(body)
  const data = rowOf(envelope?.data)
  if (!envelope || (data?.code ?? envelope.code) !== 'CONFLICT') return undefined
  return {
    server: rowOf(data?.server ?? envelope.server),
    client: rowOf(data?.client ?? envelope.client),
    message: messageIn(envelope) ?? CONFLICT_TEXT,
  }
}

export function conflictFromError(error: unknown): ConflictInfo | undefined {
  const failure = rowOf(error)
  const own = rowOf(failure?.conflict)
  if (!own) return conflictFromBody(rowOf(failure?.response)?.data) ?? conflictFromBody(failure?.body)
  return {
    server: rowOf(own.server),
    client: rowOf(own.client),
    message: String(own.message || failure?.message || CONFLICT_TEXT),
  }
}

/** Timeouts, rate limits and server faults: the same request may succeed later. */
export const isBusyStatus = (status: number) =>
  [408, 425, 429].includes(status) || (status >= 500 && status < 600)

const statusOf = (error: unknown) => {
  const { httpStatus, response } = Object(error) as Partial<ApiError>
  return httpStatus || response?.status || 0
}

/** Whether the service or a proxy responded, but can't take the request at the moment. */
export const isBusy = (error: unknown) => isBusyStatus(statusOf(error))

/**
 * Whether the service refused the request itself, so that a retry would fail too. False for expired sessions,
 * which say nothing about the request.
 */
export function isRejection(error: unknown): boolean {
  const status = statusOf(error)
  const { isTransportError } = Object(error) as Partial<ApiError>
  return !isTransportError && status > 0 && status !== 401 && !isBusyStatus(status)
}

/** Whether the service itself didn't respond: there was no connection, or a proxy responded instead. */
export function hasNoResponse(error: unknown): boolean {
  const { httpStatus = 0, isTransportError, response } = Object(error) as Partial<ApiError>
  return Boolean(isTransportError) || (httpStatus >= 500 && !rowOf(response?.data))
}

/** Whether this is the service's message for users without a factory, which is never shown. */
export const isNotFactoryUserMessage = (message: string) => message.trim() === '非工厂用户'

/**
 * Whether an error message reports a change to the user's account that this device may not know yet: the user
 * has left or joined a factory, or must choose a new password.
 */
export const isMembershipRefusal = (message: string) =>
  /^(非工厂用户|您已加入工厂|请先修改默认密码)/.test(message.trim())

const quantityOf = (row: Row | null) => row?.quantity ?? row?.qty

/** The message of a conflict, with the quantities of both versions if there are any. */
export function formatConflictMessage(conflict?: ConflictInfo | null): string {
  const message = conflict?.message || CONFLICT_TEXT
  const server = quantityOf(conflict?.server ?? null)
  const client = quantityOf(conflict?.client ?? null)
  if (server == null && client == null) return message
  return `${message} · 服务器数量=${server ?? '—'} / 本地=${client ?? '—'}`
}

const responseMessage = (error: unknown) => messageIn(rowOf(rowOf(error)?.response)?.data)

/** Why a home page can't show its figures: the service's own message, or else a weak signal. */
export function missingReason(error: unknown): string {
  const message = responseMessage(error)?.replace(/[\s。！.!]+$/, '')
  return message && !isNotFactoryUserMessage(message) ? message : '网络不稳'
}

/**
 * The message to show for an error: the service's own if possible, then the error's, then `fallback`. A
 * conflict names both quantities.
 */
export function errorText(error: unknown, fallback = '操作失败，请稍后重试'): string {
  const failure = rowOf(error)
  const message = !failure?.conflict && responseMessage(error)
  return String(message || failure?.message || fallback)
}
