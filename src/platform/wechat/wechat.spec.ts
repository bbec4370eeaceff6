/*
 * Checks sharing and the mini-program functions in a simulated browser whose user agent, address
 * and script loading are set by the test. Typically a test opens a page with `openPage`, starts a
 * call without awaiting it, ends the script's loading with `scriptEnds`, and only then awaits the
 * result. Awaiting earlier would hang, since nothing else ends the loading. `window.wx`, the
 * document and session storage outlive a module reset, so they have to be cleared between tests.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { WechatScript } from './wechatScript'

const SCRIPT = 'https://scripts.example/wechat.js'
const page = window as { wx?: WechatScript }

/** Loads both modules as on a newly opened page, in the browser named by `agent`. */
async function openPage({ agent = 'MicroMessenger', address = '/home' } = {}) {
  // The modules keep state: `miniProgram` reads the address once, on import, and remembers its
  // first script load. So old instances are dropped, and agent and address are set, before the
  // imports below.
  vi.resetModules()
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(agent)
  window.history.replaceState(null, '', address)
  // Imported after the reset, so that the modules loaded next share this `build` object and see
  // the address set on it.
  const { build } = await import('../page/build')
  build.wechatScriptUrl = SCRIPT
  return { ...(await import('./wechatShare')), ...(await import('./miniProgram')) }
}

/** Ends the loading of the page's script, which provides `wx` or nothing. */
function scriptEnds(wx?: WechatScript, how = wx ? 'load' : 'error') {
  // Set before the event, as a real script defines its globals before `load` fires.
  page.wx = wx
  // Does nothing if no script element is in the document yet, so the call that adds it must come
  // first.
  document.querySelector('script')?.dispatchEvent(new Event(how))
}

const configured = () => ({
  config: vi.fn(),
  // Runs the callback at once, so configuration ends without a further step.
  ready: (act: () => void) => act(),
  updateAppMessageShareData: vi.fn(),
  updateTimelineShareData: vi.fn(),
})

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  // Nothing is downloaded: the test decides how loading ends.
  vi.spyOn(document.head, 'append').mockImplementation((element) => void document.body.append(element))
  vi.spyOn(HTMLScriptElement.prototype, 'src', 'set').mockImplementation(() => undefined)
})
afterEach(() => {
  vi.restoreAllMocks()
  // Removes leftover script elements, which would otherwise break the later checks that none was
  // added.
  document.body.innerHTML = ''
  delete page.wx
})

describe('the texts of a page shared in WeChat', () => {
  const sign = ['wx1', 'signed', 1, 'random'] as const

  it('are set once WeChat is configured, the latest ones last', async () => {
    const { initWechatJsSdk, setWechatShareData } = await openPage()
    setWechatShareData({ title: 'first' })
    // The second call starts while the first still waits for the script. Both must succeed with a
    // single `config` call.
    const both = [initWechatJsSdk(...sign), initWechatJsSdk(...sign)]
    setWechatShareData({ title: 'last', link: 'https://kelvra.example/share' })
    const wx = configured()
    scriptEnds(wx)
    expect(await Promise.all(both)).toEqual([true, true])
    expect(wx.config).toHaveBeenCalledOnce()
    expect(wx.updateAppMessageShareData.mock.calls).toEqual([
      [expect.objectContaining({ title: 'last', link: 'https://kelvra.example/share', imgUrl: '' })],
    ])
    setWechatShareData({ title: 'later' })
    expect(wx.updateTimelineShareData).toHaveBeenLastCalledWith(expect.objectContaining({ title: 'later' }))
  })

  it('are set through the older functions of an older WeChat', async () => {
    const { initWechatJsSdk, setWechatShareData } = await openPage()
    const onMenuShareTimeline = vi.fn()
    const refuse = () => {
      throw new Error('not supported')
    }
    // With `wx` already present, no loading has to be ended here. Both message functions throw,
    // yet the older timeline function must still be called.
    page.wx = {
      ...configured(),
      updateAppMessageShareData: refuse,
      onMenuShareAppMessage: refuse,
      onMenuShareTimeline,
    }
    await initWechatJsSdk(...sign)
    setWechatShareData({ title: 'wages' })
    expect(onMenuShareTimeline).toHaveBeenCalledWith(expect.objectContaining({ title: 'wages' }))
  })

  it.each(['error', 'load'])(
    'are set at the next attempt after the script ended with "%s" but without functions',
    async (end) => {
      const { initWechatJsSdk } = await openPage()
      const first = initWechatJsSdk(...sign)
      scriptEnds(undefined, end)
      expect(await first).toBe(false)
      expect(document.querySelector('script')).toBeNull()
      const second = initWechatJsSdk(...sign)
      // The new element may not be there right after the call. Ending the load too early would
      // find no element, and `second` would never settle.
      await vi.waitFor(() => expect(document.querySelector('script')).not.toBeNull())
      scriptEnds(configured())
      expect(await second).toBe(true)
    },
  )

  it.each([
    ['another browser', { agent: 'Chrome' }],
    ['the mini-program', { address: '/home?mp_env=1' }],
  ])('load no script in %s', async (_, where) => {
    const { initWechatJsSdk } = await openPage(where)
    expect(await initWechatJsSdk(...sign)).toBe(false)
    expect(document.querySelector('script')).toBeNull()
  })
})

describe('the result of the system’s share panel', () => {
  const abort = new DOMException('', 'AbortError')

  it.each([
    ['shared', () => Promise.resolve()],
    ['cancelled', () => Promise.reject(abort)],
    ['failed', () => Promise.reject(new Error('busy'))],
    ['unavailable', undefined],
  ])('%s', async (outcome, share) => {
    // Assigned for `unavailable` too, so that `undefined` replaces the function left by the row
    // before.
    Object.assign(navigator, { share })
    const { nativeShare } = await openPage({ agent: 'Chrome' })
    expect(await nativeShare({ title: '今日工资', url: 'https://kelvra.example/share' })).toBe(outcome)
  })
})

describe('a WeChat mini-program', () => {
  // The third row has no parameters and matches by user agent alone. In the last, an empty ticket
  // and an `mp_env` other than 1 don't count.
  it.each([
    [{ address: '/home?mp_env=1' }, true],
    [{ address: '/home?mp_ticket=t' }, true],
    [{ agent: 'MicroMessenger MiniProgramEnv miniprogram' }, true],
    [{ address: '/home?mp_ticket=&mp_env=0' }, false],
  ])('is recognised by %o: %s', async (where, inside) => {
    expect((await openPage(where)).isInMpWebView()).toBe(inside)
  })

  it('is still recognised after its parameters were removed from the address', async () => {
    const mp = await openPage({ address: '/home?mp_env=1&mp_ticket=t&tab=1' })
    expect(mp.holdMpTicket()).toBe(true)
    expect(window.location.search).toBe('?tab=1')
    expect(mp.isInMpWebView()).toBe(true)
    // Empties session storage, where the ticket would otherwise remain for later tests.
    mp.takeMpTicket()
  })

  it('receives messages and opens its own pages', async () => {
    const host = { navigateTo: vi.fn(), postMessage: vi.fn() }
    const mp = await openPage({ address: '/home?mp_env=1' })
    const posted = mp.postMpMessage({ type: 'logout' })
    scriptEnds({ miniProgram: host })
    expect(await posted).toBe(true)
    expect(host.postMessage).toHaveBeenCalledWith({ data: { type: 'logout' } })
    // Trimmed to `张 1`, then encoded as `%E5%BC%A0%201`. The blank code in the next call leaves
    // out the query altogether.
    await mp.navigateToMpInviteShare(' 张 1 ')
    await mp.navigateToMpInviteShare(' ')
    await mp.navigateToMpLogin()
    expect(host.navigateTo.mock.calls).toEqual([
      [{ url: '/pages/invite/invite?ref=%E5%BC%A0%201' }],
      [{ url: '/pages/invite/invite' }],
      [{ url: '/pages/login/login' }],
    ])
  })

  it('is not called in other browsers, and a missing function causes no error', async () => {
    expect(await (await openPage()).navigateToMpLogin()).toBe(false)
    expect(document.querySelector('script')).toBeNull()
    const mp = await openPage({ address: '/home?mp_env=1' })
    const opened = mp.navigateToMpLogin()
    scriptEnds()
    expect(await opened).toBe(false)
  })

  it('counts as unavailable when its script neither loads nor fails', async () => {
    const mp = await openPage({ address: '/home?mp_env=1' })
    // Installed before the call, so that the timer that limits the loading is a fake one.
    vi.useFakeTimers()
    const opened = mp.navigateToMpLogin()
    await vi.advanceTimersByTimeAsync(5000)
    vi.useRealTimers()
    expect(await opened).toBe(false)
  })
})
