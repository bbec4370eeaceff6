import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { connectClient } from '../../http/client'
import { downloadPayslipPdf } from './pay'

const saveBlobFile = vi.hoisted(() => vi.fn<(content: Blob, name: string) => Promise<boolean>>())
vi.mock('@/platform/device/files', async (original) => ({ ...(await original<object>()), saveBlobFile }))

const fetched = vi.fn<typeof fetch>()
const told = vi.fn()

beforeEach(() => {
  connectClient({ session: { token: () => 'my-token', expire: () => undefined }, notify: () => undefined })
  vi.stubGlobal('fetch', fetched)
  vi.stubGlobal('alert', told)
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  saveBlobFile.mockResolvedValue(true)
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  for (const mock of [fetched, told, saveBlobFile]) mock.mockReset()
})

it('requests a payslip with the session token and names the file by month and worker', async () => {
  fetched.mockResolvedValue(new Response('%PDF-1.3 …'))
  await downloadPayslipPdf(7, '2025-11')
  expect(fetched.mock.lastCall![0]).toBe('/api/salary/payslip/by-user-pdf?user_id=7&month=2025-11')
  expect(new Headers(fetched.mock.lastCall![1]!.headers).get('authorization')).toBe('Bearer my-token')
  expect(saveBlobFile.mock.lastCall![1]).toBe('工资条-2025-11-7.pdf')
  expect(told).not.toHaveBeenCalled()
})

it.each<[string, () => void]>([
  ['a lost connection', () => fetched.mockRejectedValue(new TypeError('Failed to fetch'))],
  ['a refusal', () => fetched.mockResolvedValue(new Response('{"code":403}', { status: 403 }))],
  [
    'a response with the application’s own page',
    () => fetched.mockResolvedValue(new Response('<!doctype html>')),
  ],
])('saves nothing and shows an error after %s', async (_, response) => {
  response()
  await downloadPayslipPdf(7, '2025-11')
  expect(saveBlobFile).not.toHaveBeenCalled()
  expect(told).toHaveBeenCalledExactlyOnceWith('工资条下载失败，请重试')
})
