/*
 * Drives the HarmonyOS functions with hand-made bridges in place of the shell. For the three panel
 * functions a test plays both halves of the shell's part: the direct reply that the panel is open,
 * and the window event that carries the result under the same request id. The other functions
 * settle on the reply alone. The clock is faked throughout, so the ten-minute wait passes at once
 * and leftover timers can be counted.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import {
  handleHarmonyBack,
  harmonyOpenExternal,
  harmonyPlatformInfo,
  harmonySaveBinaryFile,
  harmonyScanCode,
  harmonyShareText,
  type HarmonyBridge,
} from './harmony'

const opened = { ok: true, code: 'SCAN_PANEL_OPENED' }
/**
 * The name must match the one `runPanel` listens for, such as `kvr-harmony-scan-result`. The
 * detail is passed on as it is, so a test can send an object or JSON text.
 */
const dispatchResult = (kind: string, detail: unknown) =>
  window.dispatchEvent(new CustomEvent(`kvr-harmony-${kind}-result`, { detail }))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

describe('scanning through the HarmonyOS shell', () => {
  it('gives each scan the result of its own request, as objects and as JSON text', async () => {
    const requests: string[] = []
    const bridge = { scanCode: (requestId: string) => (requests.push(requestId), JSON.stringify(opened)) }
    // Both calls run synchronously as far as the bridge, so both listeners are registered and
    // `requests` holds both ids before the first event below.
    const scans = [harmonyScanCode(bridge), harmonyScanCode(bridge)]
    // Matches neither request. If the id were ignored, both scans would return "stray".
    dispatchResult('scan', { requestId: 'harmony-scan:other', ok: true, state: 'completed', value: 'stray' })
    // The second scan is answered first, so matching by order of arrival would swap the two
    // values.
    dispatchResult(
      'scan',
      JSON.stringify({ requestId: requests[1], ok: true, state: 'completed', value: 'second' }),
    )
    dispatchResult('scan', { requestId: requests[0], ok: true, state: 'completed', value: 'first' })
    expect(await Promise.all(scans)).toEqual(['first', 'second'])
  })

  it('accepts a result that arrives before the reply that the panel is open', async () => {
    const bridge = {
      scanCode(requestId: string) {
        // Dispatched inside the bridge call itself. This works only because `runPanel` starts
        // listening before it opens the panel.
        dispatchResult('scan', { requestId, ok: true, state: 'completed', value: 'KVR-1' })
        // Nothing advances the fake clock here, so this reply never comes and the event alone has
        // to finish the scan.
        return new Promise((resolve) => setTimeout(() => resolve(opened), 1000))
      },
    }
    expect(await harmonyScanCode(bridge)).toBe('KVR-1')
  })

  it.each([
    ['a shell that never replies', () => new Promise(() => undefined)],
    ['a panel that sends no result', () => opened],
  ])('gives up on %s after ten minutes', async (_, scanCode) => {
    // The expectation is attached before the clock moves, so the rejection has a handler when it
    // occurs. Awaiting it here would hang, because time passes only in the next step.
    const scan = expect(harmonyScanCode({ scanCode })).rejects.toThrow('系统操作结果超时，请重试')
    // Exactly the default timeout, 600,000 ms.
    await vi.advanceTimersByTimeAsync(10 * 60_000)
    await scan
    expect(vi.getTimerCount()).toBe(0)
  })

  // The shell's own message wins if there is one; otherwise the panel's general text is used. Text
  // that isn't JSON parses to an empty object, so it counts as a refusal, and so does `ok: true`
  // with another panel's code.
  it.each<[string, HarmonyBridge['scanCode'], string]>([
    ['refuses with a message', () => ({ ok: false, message: '摄像头被占用' }), '摄像头被占用'],
    ['replies with invalid JSON', () => 'no JSON', '鸿蒙扫码未完成，请手动输入码'],
    ['opens another panel', () => ({ ok: true, code: 'FILE_PANEL_OPENED' }), '鸿蒙扫码未完成，请手动输入码'],
    ['fails', () => Promise.reject(new Error('权限未开启')), '权限未开启'],
  ])('throws a message for the user when the shell %s', async (_, scanCode, text) => {
    await expect(harmonyScanCode({ scanCode })).rejects.toThrow(text)
    // The ten-minute timer starts before the panel is opened, so a refusal must clear it too.
    expect(vi.getTimerCount()).toBe(0)
  })
})

describe('the result of a system panel', () => {
  // Builds a bridge function that reports an open panel and sends the result in a microtask, after
  // it has returned. The request id is the last argument of all three panel functions, so one
  // helper serves them all.
  const end =
    (kind: string, code: string, result: object) =>
    (...args: string[]) => {
      queueMicrotask(() => dispatchResult(kind, { requestId: args.at(-1), ...result }))
      return { ok: true, code }
    }
  const scan = (result: object) => harmonyScanCode({ scanCode: end('scan', 'SCAN_PANEL_OPENED', result) })
  const share = (result: object) =>
    harmonyShareText('', 'text', { shareText: end('share', 'SHARE_PANEL_OPENED', result) })
  const save = (result: object) =>
    harmonySaveBinaryFile('a.pdf', 'AA==', { saveBinaryFile: end('file', 'FILE_PANEL_OPENED', result) })

  // A cancelled panel gives null inside, which scanning turns into an empty string and the other
  // two into false. `SHARE_DISMISSED` counts as cancelled even with `ok: true`, because success
  // also needs the state "completed".
  it.each([
    ['scan cancelled', () => scan({ ok: false, code: '1000500002' }), ''],
    ['shared', () => share({ ok: true, state: 'completed' }), true],
    ['share dismissed by code', () => share({ ok: true, code: 'SHARE_DISMISSED' }), false],
    ['share dismissed by state', () => share({ ok: false, state: 'dismissed' }), false],
    ['saved', () => save({ ok: true, state: 'completed' }), true],
    ['save cancelled', () => save({ ok: false, code: 'FILE_SAVE_CANCELLED' }), false],
    ['no bridge', () => harmonyShareText('a', 'b'), null],
  ])('%s', async (_, run, expected) => expect(await run()).toBe(expected))

  // The state "failed" isn't among the panel's cancel codes, and without a message the general
  // text is thrown.
  it('throws when it is neither success nor cancellation', async () => {
    await expect(save({ ok: false, state: 'failed' })).rejects.toThrow('文件保存失败，请重试')
  })
})

it.each([
  [{ ok: true, code: 'EXTERNAL_OPEN_REQUESTED' }, true],
  [{ ok: true, code: 'OTHER' }, false],
])(
  'reports an external address as opened only when the shell confirms it: %o',
  async (response, expected) => {
    expect(await harmonyOpenExternal('https://kelvra.example', { openExternal: () => response })).toBe(
      expected,
    )
  },
)

it('ignores platform information that is not from a HarmonyOS shell', () => {
  expect(
    harmonyPlatformInfo({ getPlatformInfo: () => '{"target":"harmony","deviceModel":"P1"}' }),
  ).toMatchObject({
    deviceModel: 'P1',
  })
  expect(harmonyPlatformInfo({ getPlatformInfo: () => ({ target: 'android' }) })).toBeUndefined()
})

describe('the back key', () => {
  const shell = (navigated: boolean) => ({
    ackBack: vi.fn(() => ({ ok: true })),
    navigateBack: vi.fn(() => ({ ok: true, navigated })),
    exitApp: vi.fn(),
  })

  it('hides the keyboard first, then closes the overlay', async () => {
    const bridge = shell(true)
    const field = document.body.appendChild(document.createElement('input'))
    // Once this field is blurred it is no longer the active element, so the second press gets past
    // the keyboard step and reaches the overlay.
    field.focus()
    const closeOverlay = vi.fn(() => true)
    expect(await handleHarmonyBack({ bridge, closeOverlay })).toBe('keyboard')
    expect(closeOverlay).not.toHaveBeenCalled()
    expect(await handleHarmonyBack({ bridge, closeOverlay })).toBe('overlay')
    // One acknowledgement for each press that the page handled itself.
    expect(bridge.ackBack).toHaveBeenCalledTimes(2)
    expect(bridge.navigateBack).not.toHaveBeenCalled()
  })

  it('goes back, and exits the application when there is no previous page', async () => {
    expect(await handleHarmonyBack({ bridge: shell(true), closeOverlay: () => false })).toBe('navigated')
    const last = shell(false)
    // Without `closeOverlay` the overlay step is skipped. The shell accepts the request but
    // reports that it didn't navigate, which leads to the exit.
    expect(await handleHarmonyBack({ bridge: last })).toBe('exited')
    expect(last.exitApp).toHaveBeenCalled()
    expect(await handleHarmonyBack()).toBe('no-bridge')
  })
})
