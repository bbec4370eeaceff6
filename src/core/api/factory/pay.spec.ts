/*
 * Tests the download of a payslip from the request to the saved file. `fetch`, `alert` and the
 * function that saves files are mocked, while the HTTP client is real and gets a session token.
 * One test follows a success, the others three kinds of failure.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { connectClient } from '../../http/client'
import { downloadPayslipPdf } from './pay'

/**
 * Vitest moves `vi.mock` above the imports, so the mock it uses has to be created there too.
 */
const saveBlobFile = vi.hoisted(() => vi.fn<(content: Blob, name: string) => Promise<boolean>>())
// Replaces one function and keeps the module's other exports.
vi.mock('@/platform/device/files', async (original) => ({ ...(await original<object>()), saveBlobFile }))

const fetchMock = vi.fn<typeof fetch>()
const showAlert = vi.fn()

beforeEach(() => {
  connectClient({ session: { token: () => 'my-token', expire: () => undefined }, notify: () => undefined })
  vi.stubGlobal('fetch', fetchMock)
  vi.stubGlobal('alert', showAlert)
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  saveBlobFile.mockResolvedValue(true)
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  // Also removes the answers set by a test, so that none carries over to the next.
  for (const mock of [fetchMock, showAlert, saveBlobFile]) mock.mockReset()
})

it('requests a payslip with the session token and names the file by month and worker', async () => {
  fetchMock.mockResolvedValue(new Response('%PDF-1.3 …'))
  await downloadPayslipPdf(7, '2025-11')
  expect(fetchMock.mock.lastCall![0]).toBe('/api/salary/payslip/by-user-pdf?user_id=7&month=2025-11')
  expect(new Headers(fetchMock.mock.lastCall![1]!.headers).get('authorization')).toBe('Bearer my-token')
  expect(saveBlobFile.mock.lastCall![1]).toBe('工资条-2025-11-7.pdf')
  expect(showAlert).not.toHaveBeenCalled()
})

it.each<[string, () => void]>([
  ['a lost connection', () => fetchMock.mockRejectedValue(new TypeError('Failed to fetch'))],
  ['a refusal', () => fetchMock.mockResolvedValue(new Response('{"code":403}', { status: 403 }))],
  [
    'a response with the application’s own page',
    () => fetchMock.mockResolvedValue(new Response('<!doctype html>')),
  ],
])('saves nothing and shows an error after %s', async (_, response) => {
  response()
  // The call must not reject: the failure is reported by the alert alone, and exactly once.
  await downloadPayslipPdf(7, '2025-11')
  expect(saveBlobFile).not.toHaveBeenCalled()
  expect(showAlert).toHaveBeenCalledExactlyOnceWith('工资条下载失败，请重试')
})
