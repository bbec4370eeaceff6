/*
 * Checks the masking functions alone, then a whole report, and finally the sending through
 * `reportClientError` with a stubbed `fetch`. The keys of sent reports are module state that no
 * hook clears, and a faked timer that is still pending never removes its key. The tests that send
 * therefore need different error messages, or the later one could be dropped as a repeat.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  buildErrorReport,
  maskPersonalData,
  pageOfLocation,
  redactSensitive,
  redactText,
  sanitizeRequestId,
} from './faultReport'
import { holdFaultReports, reportClientError } from './faultReports'

const fetched = vi.fn<typeof fetch>(async () => new Response())

beforeEach(() => void vi.stubGlobal('fetch', fetched))
afterEach(() => {
  vi.useRealTimers()
  vi.clearAllMocks()
  localStorage.clear()
})

// Names match at the end of longer words too, so "barcode" is masked because of "code". An
// unquoted authorization value is masked up to "&", ";" or the line's end, which takes " and more"
// with it, while a quoted value ends at its first unescaped quote.
it.each([
  ['/a?token=abc&page=2', '/a?token=***&page=2'],
  ['Authorization: Bearer a.b.c and more', 'Authorization: ***'],
  ['proxy-authorization=Basic xyz&next=1', 'proxy-authorization=***&next=1'],
  ['{"password":"a \\" b","name":"李"}', '{"password":"***","name":"李"}'],
  ["{'open-id': 'x y'}", "{'open-id': '***'}"],
  ['{"Authorization":"Bearer abc","x":1}', '{"Authorization":"***","x":1}'],
  ['barcode: 69012, next', 'barcode: ***, next'],
  ['refreshToken=abc;x', 'refreshToken=***;x'],
  [undefined, ''],
])('masks secrets: %s', (text, masked) => {
  expect(redactSensitive(text)).toBe(masked)
})

// Twelve digits are no phone number, so the second text stays whole. In the first, the comma ends
// one number and also introduces the next.
it.each([
  ['打给13812345678,13987654321', '打给138****5678,139****4321'],
  ['单号138123456789', '单号138123456789'],
  ['身份证11010519491231002X。', '身份证110105********002X。'],
  ['写信 li.lei@example.com 吧', '写信 l***@example.com 吧'],
])('masks personal data: %s', (text, masked) => {
  expect(maskPersonalData(text)).toBe(masked)
})

// Three parts count as a signed token only above 40 characters: the long id has 20 + 1 + 20 + 1 +
// 1 = 43, "a.b.c" just 5.
it.each([
  ['req-1:2_3', 'req-1:2_3'],
  ['a b/c', 'abc'],
  ['123456789012', ''],
  ['my-Token-1', ''],
  [`${'a'.repeat(20)}.${'b'.repeat(20)}.c`, ''],
  ['a.b.c', 'a.b.c'],
])('keeps a request id unless it could be a secret or a phone number: %s', (id, kept) => {
  expect(sanitizeRequestId(id)).toBe(kept)
})

it('reports only the request, build, device and page', () => {
  // No field name precedes this token, so only the separate Bearer pattern of `redactText` masks
  // it.
  expect(redactText('sent Bearer abc.def on')).toBe('sent Bearer *** on')
  expect(pageOfLocation({ hash: '#/factory/records?id=9', pathname: '/index.html' })).toBe('/factory/records')
  // `typed` is no diagnostic field and must vanish. The empty build id is replaced by target, mode
  // and the first 12 characters of the digest. The missing `sdkApiVersion` becomes 0 and stays,
  // because only empty strings are left out.
  const report = buildErrorReport(
    { name: 'HttpError:500', message: '电话13812345678' },
    'POST /factory/records?page=2',
    { requestId: 'r-1', endpoint: '/factory/records?phone=1', httpStatus: 500, typed: 'secret' },
    {
      env: { target: 'harmony', mode: 'release', id: '', sourceDigest: 'f'.repeat(64) },
      runtime: {
        location: { pathname: '/home' },
        navigator: { userAgent: 'X ArkWeb/4.1.6' },
        KvrHarmonyBridge: {
          getPlatformInfo: () => '{"target":"harmony","deviceModel":"M1","bridgeVersion":"3"}',
        },
      },
    },
  )
  expect(report).toEqual({
    error: { name: 'HttpError:500', message: '电话138****5678' },
    component: 'POST /factory/records',
    extra: {
      source: 'frontend',
      level: 'error',
      url: '/home',
      userAgent: 'X ArkWeb/4.1.6',
      requestId: 'r-1',
      diagnostic: {
        target: 'harmony',
        buildMode: 'release',
        buildId: 'harmony-release-ffffffffffff',
        sourceDigest: 'f'.repeat(64),
        page: '/home',
        arkWebVersion: '4.1.6',
        deviceModel: 'M1',
        requestId: 'r-1',
        endpoint: '/factory/records',
        httpStatus: 500,
        bridgeVersion: 3,
        sdkApiVersion: 0,
      },
    },
  })
})

it('sends the same error once in five seconds, signed in or not', async () => {
  vi.useFakeTimers()
  const fail = async () => {
    reportClientError(new Error('broken'), 'render')
    // The report is built after a dynamic import, so `fetch` can't have been called before that
    // settles.
    await vi.dynamicImportSettled()
  }
  await fail()
  await fail()
  expect(fetched).toHaveBeenCalledTimes(1)
  expect(fetched.mock.calls[0]![1]!.headers).not.toHaveProperty('Authorization')
  vi.advanceTimersByTime(5000)
  localStorage.setItem('token', 'T')
  await fail()
  expect(fetched).toHaveBeenCalledTimes(2)
  expect(fetched.mock.calls[1]![1]!.headers).toHaveProperty('Authorization', 'Bearer T')
})

it('sends no report before the user has agreed', async () => {
  let agree: () => void = () => undefined
  holdFaultReports(new Promise((resolve) => (agree = resolve)))
  reportClientError(new Error('early'), 'render')
  // Without this wait, the next check would pass even if nothing held the report back.
  await vi.dynamicImportSettled()
  expect(fetched).not.toHaveBeenCalled()
  agree()
  await vi.waitFor(() => expect(fetched).toHaveBeenCalledTimes(1))
})
