import type { App } from 'vue'
import { reportClientError } from '@/core/http/faultReports'
import { toast } from '@/ui/overlays/toast'
import { staleChunkReloadGuard } from './staleChunk'

/** Parts of the messages with which the service refuses an ordinary request. */
export const KNOWN_BUSINESS_ERROR_TEXTS = [
  '无权访问',
  '仅限管理员',
  '管理员访问',
  '权限不足',
  '密码错误',
  '请输入',
  '未找到',
  '已存在',
  '登录已过期',
]

interface Failure {
  httpStatus?: unknown
  apiCode?: unknown
  message?: unknown
}

const messageOf = (error: unknown) => String((error as Failure).message || error)

/**
 * Whether an error is an ordinary refusal by the service, such as a missing permission, and not a fault. That
 * is any 4xx status or known text.
 */
export function isKnownBusinessError(error: unknown): boolean {
  if (!error) return false
  const { httpStatus, apiCode } = error as Failure
  const status = httpStatus || apiCode
  if (typeof status === 'number' && status >= 400 && status <= 499) return true
  const text = messageOf(error).slice(0, 100)
  return KNOWN_BUSINESS_ERROR_TEXTS.some((known) => text.includes(known))
}

/** Logs an ordinary refusal and returns true. Returns false for faults. */
function logBusinessError(error: unknown, tag: string): boolean {
  const known = isKnownBusinessError(error)
  if (known) console.warn(tag, '已知业务错误，不报:', messageOf(error))
  return known
}

/**
 * Logs and reports errors that nothing else has caught. If a page couldn't be drawn or a promise was
 * rejected, a message appears too. Ordinary refusals by the service are only logged.
 */
export function installFaultHandlers(app: App) {
  app.config.errorHandler = (error, _component, place) => {
    if (staleChunkReloadGuard(error) !== 'ignored' || logBusinessError(error, '[render]')) return
    console.error('[render]', error, place)
    reportClientError(error, 'render')
    toast.fail('页面渲染异常，请刷新重试')
  }
  window.addEventListener('error', ({ message, filename, lineno, colno, error }) => {
    if (!message || logBusinessError(error ?? message, '[window]')) return
    console.error('[window]', message, filename, lineno, colno)
    reportClientError(error ?? message, filename || 'global')
  })
  window.addEventListener('unhandledrejection', (event) => {
    if (logBusinessError(event.reason, '[promise]')) return event.preventDefault()
    console.error('[promise]', event.reason)
    reportClientError(event.reason, 'promise')
    toast.fail('网络请求异常，请稍后重试')
  })
}
