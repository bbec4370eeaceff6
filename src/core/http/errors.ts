/** The body of every answer of the service. */
export interface ApiEnvelope {
  code?: number | string
  message?: string
  success?: unknown
  data?: unknown
  meta?: { degraded?: unknown; [fact: string]: unknown }
  /** The answer was built while some of its sources were missing. */
  degraded?: unknown
  error?: string
  server?: unknown
  client?: unknown
}

type Row = Record<string, unknown>

/** A write that met a newer state of its record. */
export interface ConflictInfo {
  server: Row | null
  client: Row | null
  message: string
}

/** What a failure tells of its request. The body stays out: it may hold a password, and failures get logged. */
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

/** What the outbox says of the write it keeps after a failed send. */
interface KeptWrite {
  idempotencyKey: string
  status: string
  conflict?: ConflictInfo | null
}

/** The one kind of failure of a service call. */
export class ApiError extends Error {
  /** The status of the answer, or the envelope's code where the answer itself succeeded; 0 without an answer. */
  declare httpStatus?: number
  declare apiCode?: number | string
  declare conflict?: ConflictInfo
  /** No answer of the service arrived, so nobody knows whether it did what was asked. */
  declare isTransportError?: boolean
  declare response?: ApiResponse
  /** The switched-off feature that was asked for. */
  declare capability?: unknown
  declare config?: FailedRequest
  declare outboxItem?: KeptWrite
  /** False when the storage of this device took no more, and the write waits in the page's memory only. */
  declare survivesPage?: boolean

  constructor(message: string, facts: Omit<Partial<ApiError>, keyof Error> = {}) {
    super(message)
    // As a field it would need a kilobyte more for older browsers.
    this.name = 'ApiError'
    Object.assign(this, facts)
  }
}

/** All that a failure says when the session ended under a request; the client has told the person by then. */
export const SIGN_IN_EXPIRED = '登录已过期，请重新登录'

/** A code for programs, such as "FEATURE_DISABLED", which nobody should have to read. */
const MACHINE_CODE = /^[A-Z]+(_[A-Z]+)+$/

/** Why the service refused, in its own words, from whichever field of the response has them. */
export function messageIn(body: unknown): string | undefined {
  const { message, msg, detail, error } = Object(body) as Row
  return [message, msg, detail, error]
    .flat()
    .map((words) => rowOf(words)?.message ?? rowOf(words)?.msg ?? words)
    .find((words): words is string => typeof words === 'string' && words !== '' && !MACHINE_CODE.test(words))
}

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

/** The service was reached, but couldn't take the request at the moment. */
export const isBusy = (error: unknown) => isBusyStatus(statusOf(error))

/** The service understood and refused. An expired sign-in refuses the session, not the write. */
export function isRejection(error: unknown): boolean {
  const status = statusOf(error)
  const { isTransportError } = Object(error) as Partial<ApiError>
  return !isTransportError && status > 0 && status !== 401 && !isBusyStatus(status)
}

/** The service itself has said nothing: there is no line, or something on the way has answered in its place. */
export function hasNoResponse(error: unknown): boolean {
  const { httpStatus = 0, isTransportError, response } = Object(error) as Partial<ApiError>
  return Boolean(isTransportError) || (httpStatus >= 500 && !rowOf(response?.data))
}

/** The service's word to whoever belongs to no factory. People know that, so it is never shown. */
export const isNotFactoryUserMessage = (message: string) => message.trim() === '非工厂用户'

/** Refused for who the person is, which this device may not know yet: let go, taken in, or given a new password. */
export const isMembershipRefusal = (message: string) =>
  /^(非工厂用户|您已加入工厂|请先修改默认密码)/.test(message.trim())

const quantityOf = (row: Row | null) => row?.quantity ?? row?.qty

export function formatConflictMessage(conflict?: ConflictInfo | null): string {
  const message = conflict?.message || CONFLICT_TEXT
  const server = quantityOf(conflict?.server ?? null)
  const client = quantityOf(conflict?.client ?? null)
  if (server == null && client == null) return message
  return `${message} · 服务器数量=${server ?? '—'} / 本地=${client ?? '—'}`
}

const saidBy = (error: unknown) => messageIn(rowOf(rowOf(error)?.response)?.data)

/** Why a home page lacks its figures: in the service's words, such as when its maintenance ends, or the weak signal. */
export function missingReason(error: unknown): string {
  const said = saidBy(error)?.replace(/[\s。！.!]+$/, '')
  return said && !isNotFactoryUserMessage(said) ? said : '网络不稳'
}

/** What to tell a person about a failure: the service's own words first. Those of a conflict name both quantities. */
export function errorText(error: unknown, fallback = '操作失败，请稍后重试'): string {
  const failure = rowOf(error)
  const said = !failure?.conflict && saidBy(error)
  return String(said || failure?.message || fallback)
}
