import { NO_MESSAGE_TEXT } from '@/core/http/client'
import { isBusyStatus } from '@/core/http/errors'
import type { SignInReply, UserInfo } from '@/core/model/user'

export interface Session {
  token: string
  user: UserInfo
}

type Wrapped = SignInReply & UserInfo & { userInfo?: UserInfo; userId?: number; data?: Wrapped }

/**
 * Reads the session from a sign-in response, in all forms that the service uses. Its user is empty if the
 * response has only a token. If the response is itself a user record, the session keeps `currentToken`.
 */
export function normalizeLoginReply(reply: unknown, currentToken = ''): Session | undefined {
  if (reply === null || typeof reply !== 'object') return undefined
  const { token, user, userInfo, data, ...rest } = reply as Wrapped
  if (token && user) return { token, user }
  if (data?.token) return { token: data.token, user: data.user ?? {} }
  if (token) return { token, user: userInfo ?? data?.user ?? data?.userInfo ?? {} }
  if (currentToken && (rest.id || rest.userId)) return { token: currentToken, user: reply as UserInfo }
  return undefined
}

interface Failure {
  message?: unknown
  httpStatus?: number
  apiCode?: unknown
  response?: { status?: number }
}

const failureOf = (error: unknown) => (error ?? {}) as Failure
const statusOf = ({ httpStatus, response }: Failure) => httpStatus || response?.status || 0

const TECHNICAL_MESSAGE = /request failed|cannot read|undefined/i
const NO_CONNECTION = /network|timeout|failed to fetch|cors|econnrefused|网络/i

/**
 * Returns the message for a failed sign-in: the service's own if users can understand it, else one about the
 * connection, or `fallback`.
 */
export function loginErrorText(error: unknown, fallback = '登录失败，请检查账号密码'): string {
  const failure = failureOf(error)
  const message = String(failure.message ?? '')
  const status = statusOf(failure)
  if (status >= 400 && status < 500) {
    if (message && message !== NO_MESSAGE_TEXT && !TECHNICAL_MESSAGE.test(message)) return message
    // A rate limit doesn't mean that the password is wrong.
    return isBusyStatus(status) ? '操作太频繁，请稍后再试' : fallback
  }
  if (status === 0 || NO_CONNECTION.test(message)) {
    return message && !/request failed/i.test(message) ? message : '网络连接失败，请检查网络后重试'
  }
  return message || fallback
}

/** Logs a failed sign-in without the error itself, which may contain the password. */
export function logLoginFailure(tag: string, error: unknown) {
  const failure = failureOf(error)
  const { message, apiCode } = failure
  console.warn(tag, { message, status: statusOf(failure), apiCode })
}
