/*
 * Checks which way of sharing an invitation is chosen, how it ends, and what the user is told. The
 * platform modules are replaced by mocks that read one shared `environment` object, so a test
 * describes a device by changing a few of its fields. The first tests call `shareInviteLink`
 * directly; the last two go through `useInvitation`, from loading the code to the toast.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { independentApi } from '@/core/api/independent'
import { staffApi } from '@/core/api/factory/people'
import { forgetStores } from '@/core/stores/defineStore'
import { useUserStore } from '@/core/stores/user'
import { PluginError } from '@/platform/hosts/pluginError'
import { joinTextAndLink, shareInviteLink } from './shareInviteLink'
import { useInvitation } from './useInvitation'

/** Where the page runs, and the result of each way of sharing there. */
const environment = vi.hoisted(() => ({
  miniProgram: false,
  hostOpens: true,
  plugin: undefined as undefined | (() => Promise<void>),
  wechat: false,
  panel: 'unavailable',
  copies: true,
  copied: '',
}))
// Vitest moves `vi.mock` above the imports, which is why `environment` comes from `vi.hoisted`.
// The mocks read it when they are called, so later changes take effect.
vi.mock('@/platform/wechat/miniProgram', () => ({
  isInMpWebView: () => environment.miniProgram,
  navigateToMpInviteShare: async () => environment.hostOpens,
}))
vi.mock('@/platform/wechat/wechatLogin', () => ({
  isWechatNativeAvailable: () => Boolean(environment.plugin),
  wechatNativeShare: () => environment.plugin?.(),
}))
vi.mock('@/platform/wechat/wechatShare', () => ({
  isWechatBrowser: () => environment.wechat,
  nativeShare: async () => environment.panel,
  nativeShareOk: async () => environment.panel === 'shared',
}))
vi.mock('@/platform/device/clipboard', () => ({
  copyText: async (text: string) => {
    // The text is recorded even when copying is set to fail.
    environment.copied = text
    return environment.copies
  },
}))

/**
 * Copied before any test runs, so it holds the initial values.
 */
const defaults = { ...environment }
beforeEach(() => {
  // The mocks refer to this very object, so it is refilled, not replaced. `plugin` is listed as
  // undefined in the defaults and is therefore cleared too.
  Object.assign(environment, defaults)
  // Removes toasts of earlier tests, which `toasted` would find first.
  document.body.replaceChildren()
  forgetStores()
  useUserStore().setUserInfo({ id: 1, share_code: 'ME' })
})

/**
 * Returns a function, so that the rejected promise arises only when the plugin is called and not
 * while the table is built.
 */
const fails = (code: string) => () => Promise.reject(new PluginError(code, code))
const link = 'https://kelvra.example/share?ref=ME'

describe('sharing an invitation uses the best way available', () => {
  // Only the mini-program's row has no link; the next table shows that an empty link is an error
  // elsewhere. A missing WeChat leads on to the system's panel, but a cancelled one ends the
  // attempt.
  it.each([
    ["the mini-program's own page, which needs no link", { miniProgram: true }, 'mini-share', ''],
    ['the installed WeChat', { plugin: async () => undefined }, 'shared', link],
    ['WeChat, where the user cancels', { plugin: fails('WECHAT_CANCELED') }, 'cancelled', link],
    [
      'the system where WeChat is missing',
      { plugin: fails('WECHAT_NOT_INSTALLED'), panel: 'shared' },
      'shared',
      link,
    ],
    ["WeChat's menu", { wechat: true }, 'wechat-guide', link],
    ['the clipboard', { panel: 'failed' }, 'copied', link],
    ['none at all', { copies: false }, 'failed', link],
  ])('%s', async (_, changes, end, url) => {
    Object.assign(environment, changes)
    expect(await shareInviteLink({ title: 'Kelvra', desc: '来记工', url })).toBe(end)
  })

  // In the last row the message also serves as the code. Unlike WECHAT_NOT_INSTALLED, such a code
  // must reach the caller as an error and not lead to another way of sharing.
  it.each([
    ['without a link', {}, '', '邀请链接尚未生成'],
    [
      "when the mini-program's page won't open",
      { miniProgram: true, hostOpens: false },
      '',
      '无法打开小程序分享页，请重试',
    ],
    ['when WeChat refuses', { plugin: fails('微信分享失败，请重试') }, link, '微信分享失败，请重试'],
  ])('shows an error %s', async (_, changes, url, message) => {
    Object.assign(environment, changes)
    await expect(shareInviteLink({ title: 'Kelvra', desc: '来记工', url })).rejects.toThrow(message)
  })

  it('adds the link to the text only once', () => {
    expect(joinTextAndLink(' 来记工 ', link)).toBe(`来记工\n${link}`)
    expect(joinTextAndLink(`来 ${link}`, link)).toBe(`来 ${link}`)
    expect([joinTextAndLink('', link), joinTextAndLink('来记工', '')]).toEqual([link, '来记工'])
  })
})

const toasted = () => document.querySelector('.toast')?.textContent

it('creates a missing invitation code, and copies the text when the user closes the share panel', async () => {
  // The empty code stands for a factory that has none yet, which makes `useInvitation` generate
  // one.
  vi.spyOn(staffApi, 'getInviteCode').mockResolvedValue({ code: '' })
  const codes = [{ code: 'F1', expires_at: '2027-01-22T10:57:00' }]
  const generate = vi.spyOn(staffApi, 'generateInviteCode').mockResolvedValue({ codes })
  const { invitation, send } = useInvitation('factory')
  // `useInvitation` returns before its data is loaded, so the test has to wait before it sends.
  await vi.waitFor(() => expect(invitation.data).toMatchObject({ code: 'F1', until: '2027-01-22 10:57' }))
  expect(generate).toHaveBeenCalledOnce()
  environment.panel = 'cancelled'
  await send()
  expect(toasted()).toBe('已复制到剪贴板')
  // The expected words are the end of the first factory message in inviteTexts.ts, followed by the
  // registration link. Rewording that message breaks this test.
  expect(environment.copied).toContain(`入厂邀请码：F1。\n${location.origin}/register?invite_code=F1`)
})

it('shows an error when a recommendation can be neither shared nor copied', async () => {
  vi.spyOn(independentApi, 'getMiniInviteLink').mockResolvedValue({ url: link })
  const { invitation, send } = useInvitation('personal')
  // The code is the user's own `share_code`, set before each test.
  await vi.waitFor(() => expect(invitation.data).toEqual({ code: 'ME', link }))
  environment.copies = false
  await send()
  expect(toasted()).toBe('分享未完成，请稍后重试')
})
