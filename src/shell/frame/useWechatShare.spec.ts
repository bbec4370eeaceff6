/*
 * Tests the composable inside a real mounted component, with the service and the WeChat module
 * mocked. Fake timers skip the delay before its setup, and consent comes from local storage as in
 * the application. Each test changes one input, such as consent, texts, credentials or the share
 * result, and checks which mocks were called.
 */
import { createApp, defineComponent, h, nextTick, ref, type App } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { wechatApi } from '@/core/api/wechat'
import {
  initWechatJsSdk,
  nativeShareOk,
  setWechatShareData,
  type ShareData,
} from '@/platform/wechat/wechatShare'
import { CONSENT_EVENT } from '../start/consent'
import { useWechatShare } from './useWechatShare'

vi.mock('@/core/api/wechat', () => ({ wechatApi: { getSignature: vi.fn(), recordShare: vi.fn() } }))
vi.mock('@/platform/wechat/wechatShare', () => ({
  initWechatJsSdk: vi.fn(async () => true),
  isWechatBrowser: () => true,
  nativeShareOk: vi.fn(),
  pageAddress: () => 'https://kelvra.example/home',
  setWechatShareData: vi.fn(),
}))

/**
 * Shared by all tests, so it is reset before each one; the screen watches it.
 */
const shared = ref<ShareData>()
let screen: App
let share: ReturnType<typeof useWechatShare>['share']

/** Mounts a screen and waits until it has set its share texts. */
async function showScreen() {
  const Screen = defineComponent(() => {
    share = useWechatShare(shared, { shareCode: 'K7' }).share
    return () => h('main')
  })
  screen = createApp(Screen)
  screen.mount(document.createElement('div'))
  // Matches the composable's 500 ms delay after mounting; the async variant also lets the promises
  // started by the timer settle.
  await vi.advanceTimersByTimeAsync(500)
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  localStorage.setItem('privacy_agreed', 'true')
  shared.value = undefined
  vi.mocked(wechatApi.getSignature).mockResolvedValue({ configured: true, appId: 'wx1' })
})
afterEach(() => {
  // Removes the consent listener, so a later test's event can't wake this screen.
  screen.unmount()
  vi.useRealTimers()
})

it('sends no request before the user has agreed to the privacy policy, and starts afterwards', async () => {
  // Undoes the consent given in `beforeEach`, so the timed setup returns early and only the event
  // starts it.
  localStorage.clear()
  await showScreen()
  expect(wechatApi.getSignature).not.toHaveBeenCalled()
  localStorage.setItem('privacy_agreed', 'true')
  window.dispatchEvent(new Event(CONSENT_EVENT))
  await vi.waitFor(() => expect(setWechatShareData).toHaveBeenCalled())
})

it('passes the screen’s texts and their later changes to WeChat with one signature', async () => {
  await showScreen()
  expect(setWechatShareData).toHaveBeenLastCalledWith({
    title: 'Kelvra — 记工管理好帮手',
    desc: '记录产量、计算工资、管理项目，一个就够了',
    link: 'https://kelvra.example/home',
    imgUrl: `${window.location.origin}/logo.png`,
    success: expect.any(Function),
  })
  shared.value = { title: '今日工资', link: 'https://kelvra.example/share?ref=K7' }
  await nextTick()
  await vi.waitFor(() =>
    expect(setWechatShareData).toHaveBeenLastCalledWith(expect.objectContaining(shared.value)),
  )
  // The page address stays the same, so the second run skips signing and only sets the texts
  // again.
  expect(wechatApi.getSignature).toHaveBeenCalledOnce()
})

it('loads no WeChat script when the service has no credentials', async () => {
  vi.mocked(wechatApi.getSignature).mockResolvedValue({ configured: false })
  await showScreen()
  expect(initWechatJsSdk).not.toHaveBeenCalled()
})

// The second value is the whole call list: one call with one argument after a completed share, no
// calls otherwise.
it.each([
  [true, [[{ action: 'share', share_code: 'K7' }]]],
  [false, []],
])('records a share with the result %s as %o', async (done, recorded) => {
  vi.mocked(nativeShareOk).mockResolvedValue(done)
  await showScreen()
  await share({ title: '今日工资' })
  expect(vi.mocked(wechatApi.recordShare).mock.calls).toEqual(recorded)
})
