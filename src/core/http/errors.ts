/** The body of every answer of the service. */
export interface ApiEnvelope {
  code?: number | string
  message?: string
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
    message: String(envelope.message || CONFLICT_TEXT),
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

/** The service understood and refused. An expired sign-in refuses the session, not the write. */
export function isRejection(error: unknown): boolean {
  const { httpStatus, isTransportError, response } = Object(error) as Partial<ApiError>
  const status = httpStatus || response?.status || 0
  return !isTransportError && status >= 400 && status < 500 && ![401, 408, 425, 429].includes(status)
}

/** The service itself has said nothing: there is no line, or something on the way has answered in its place. */
export function isUnheard(error: unknown): boolean {
  const { httpStatus = 0, isTransportError, response } = Object(error) as Partial<ApiError>
  return Boolean(isTransportError) || (httpStatus >= 500 && rowOf(response?.data)?.code === undefined)
}

/** The service's word to whoever belongs to no factory. People know that, so it is never shown. */
export const isNotFactoryUserMessage = (message: string) => message.trim() === '非工厂用户'

/** Refused for who the person is, which this device may not know yet: let go, taken in, or given a new password. */
export const isAboutStanding = (message: string) =>
  /^(非工厂用户|您已加入工厂|请先修改默认密码)/.test(message.trim())

const quantityOf = (row: Row | null) => row?.quantity ?? row?.qty

export function formatConflictMessage(conflict?: ConflictInfo | null): string {
  const message = conflict?.message || CONFLICT_TEXT
  const server = quantityOf(conflict?.server ?? null)
  const client = quantityOf(conflict?.client ?? null)
  if (server == null && client == null) return message
  return `${message} · 服务器数量=${server ?? '—'} / 本地=${client ?? '—'}`
}

/** What to tell a person about a failure: the service's own words first. Those of a conflict name both quantities. */
export function errorText(error: unknown, fallback = '操作失败，请稍后重试'): string {
  const failure = rowOf(error)
  const said = !failure?.conflict && rowOf(rowOf(failure?.response)?.data)?.message
  return String(said || failure?.message || fallback)
}
