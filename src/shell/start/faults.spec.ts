/*
 * Checks which errors count as ordinary refusals, and that the installed handlers report and
 * announce only the others. Reporting and toasts are mocked, so that their calls can be counted.
 */
import { createApp } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import { reportClientError } from '@/core/http/faultReports'
import { toast } from '@/ui/overlays/toast'
import { installFaultHandlers, isKnownBusinessError } from './faults'

vi.mock('@/core/http/faultReports', () => ({ reportClientError: vi.fn() }))
vi.mock('@/ui/overlays/toast', () => ({ toast: { fail: vi.fn() } }))

afterEach(() => vi.clearAllMocks())

// An `httpStatus` of 0 gives way to `apiCode`. Without a 4xx status the known texts decide, but
// only within the first 100 characters, which the fifth row fills before 未找到 starts.
it.each([
  [{ httpStatus: 403, message: 'x' }, true],
  [{ httpStatus: 0, apiCode: 404 }, true],
  [{ httpStatus: 500, message: '未找到该员工' }, true],
  [{ httpStatus: 500, message: '服务繁忙' }, false],
  [{ message: `${'长'.repeat(100)}未找到` }, false],
  ['登录已过期，请重新登录', true],
  [undefined, false],
])('recognises %o as an ordinary refusal: %s', (error, known) => {
  expect(isKnownBusinessError(error)).toBe(known)
})

it('reports an uncaught error and tells the user, but ignores an ordinary refusal', () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  const app = createApp({})
  installFaultHandlers(app)
  const reject = (reason: unknown) => {
    // A plain event is enough, because the handler only reads `reason` and, for a refusal, calls
    // `preventDefault`.
    const event = Object.assign(new Event('unhandledrejection', { cancelable: true }), { reason })
    window.dispatchEvent(event)
  }

  const refusal = { httpStatus: 409, message: '已存在' }
  reject(refusal)
  app.config.errorHandler?.(refusal, null, 'setup')
  expect(reportClientError).not.toHaveBeenCalled()
  expect(toast.fail).not.toHaveBeenCalled()

  const fault = new TypeError('x is undefined')
  reject(fault)
  expect(toast.fail).toHaveBeenLastCalledWith('网络请求异常，请稍后重试')
  app.config.errorHandler?.(fault, null, 'setup')
  expect(toast.fail).toHaveBeenLastCalledWith('页面渲染异常，请刷新重试')
  // One report came from the rejected promise and one from Vue's handler; the refusals added none.
  expect(reportClientError).toHaveBeenCalledTimes(2)
})
