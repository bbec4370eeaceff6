/*
 * Checks sharing from a screen, adding an invitation to a poster, and the summary text of a share
 * card. The clipboard and the native share panel are replaced by mocks and the API methods by
 * spies, while the composable, the link building and the toasts run for real. Results are
 * therefore read from the arguments passed to the mocks and from the toast in the document.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { shareApi } from '@/core/api/share'
import { staffApi } from '@/core/api/factory/people'
import { forgetStores } from '@/core/stores/defineStore'
import { useUserStore } from '@/core/stores/user'
import { withInvitation } from './posterInvitation'
import { sceneText } from './sceneTexts'
import { buildShareCardData } from './shareCardData'
import { useSceneShare } from './useSceneShare'

/**
 * Vitest moves vi.mock above the imports, so the functions its factories use must be created by
 * vi.hoisted.
 */
const copyText = vi.hoisted(() => vi.fn<(text: string) => Promise<boolean>>())
const nativeShare = vi.hoisted(() => vi.fn<(data: { url?: string }) => Promise<string>>())
vi.mock('@/platform/device/clipboard', () => ({ copyText }))
vi.mock('@/platform/wechat/wechatShare', () => ({ nativeShare }))

/**
 * Undefined if no toast is shown.
 */
const toasted = () => document.querySelector('.toast')?.textContent

beforeEach(() => {
  document.body.replaceChildren()
  forgetStores()
  // Set after the stores are forgotten. The space in the code shows whether links encode it.
  useUserStore().setUserInfo({ id: 1, share_code: 'A B' })
  copyText.mockReset().mockResolvedValue(true)
  nativeShare.mockReset().mockResolvedValue('shared')
})

describe('recommending the application from a screen', () => {
  let tokens = 0
  const intent = vi.spyOn(shareApi, 'createShareIntent')
  beforeEach(() => {
    tokens = 0
    // Each request yields a new token, t1, t2 and so on, so a test can tell a reused token from a
    // new one.
    intent.mockReset().mockImplementation(async () => ({ token: `t${++tokens}` }))
  })

  it("shares a link with the user's code and one token, even if the button is pressed twice", async () => {
    const { share } = useSceneShare(() => 'record')
    // Both calls start before either finishes. The first sets the busy flag before it waits for
    // anything, so the second returns at once.
    await Promise.all([share(), share()])
    expect(nativeShare).toHaveBeenCalledOnce()
    const { url } = nativeShare.mock.lastCall![0]
    expect(url).toBe(`${location.origin}/share?scene=record&ref=A+B&share_token=t1`)
    expect(toasted()).toBeUndefined()
  })

  // Only an unavailable panel leads to copying. Cancelling stays silent, and a failure is reported
  // although the clipboard works.
  it.each([
    ['cancelled', true, undefined],
    ['unavailable', true, '分享内容已复制'],
    ['failed', true, '分享失败，请重试'],
    ['unavailable', false, 'share unavailable'],
  ])('when the share panel is %s (clipboard works: %s), shows %s', async (end, copies, message) => {
    nativeShare.mockResolvedValue(end)
    copyText.mockResolvedValue(copies)
    await useSceneShare(() => 'home').share()
    expect(toasted()).toBe(message)
  })

  it('keeps the token until sharing succeeds', async () => {
    const { share } = useSceneShare(() => 'home')
    // Only the first press fails. The second reuses t1 and succeeds, which drops the token, so the
    // third has to request t2.
    nativeShare.mockResolvedValueOnce('failed')
    for (let press = 0; press < 3; press++) await share()
    const sent = nativeShare.mock.calls.map(([{ url }]) => new URL(url!).searchParams.get('share_token'))
    expect(sent).toEqual(['t1', 't1', 't2'])
  })

  it('chooses another text each day', () => {
    expect(sceneText('record', 4)).toBe(
      '今天的工作已经用Kelvra记好了，数量、单价、工资都清清楚楚，分享给你看看。',
    )
    // 31 % 4 is 3, the last of the four texts, while day 4 gives index 0. Neither "elsewhere" nor
    // "home" has texts of its own, so both use the home page's.
    expect(sceneText('record', 31)).toContain('报完工就能查清')
    expect(sceneText('elsewhere', 1)).toBe(sceneText('home', 1))
  })
})

describe('a poster', () => {
  const getInviteCode = vi.spyOn(staffApi, 'getInviteCode')
  // Vitest runs a function returned from beforeEach as cleanup. mockReset returns the mock itself,
  // so void keeps it from being called after each test.
  beforeEach(() => void getInviteCode.mockReset())

  it("contains the factory's code and a link to join it", async () => {
    // The response has only the second spelling of the field, and the & must be escaped in the
    // link.
    getInviteCode.mockResolvedValue({ invite_code: 'F&1' })
    expect(await withInvitation({ amount: '5' }, false)).toEqual({
      amount: '5',
      inviteCode: 'F&1',
      inviteUrl: `${location.origin}/register?invite_code=F%261`,
    })
  })

  it('has no code for users without a factory, and keeps a personal one', async () => {
    getInviteCode.mockRejectedValue(new Error('非工厂用户'))
    expect(await withInvitation({}, false)).toEqual({
      inviteCode: '',
      inviteUrl: `${location.origin}/register`,
    })
    const own = { inviteCode: 'ME', inviteUrl: 'https://kelvra.example/share?ref=ME' }
    expect(await withInvitation(own, true)).toEqual(own)
    // The one call comes from the first half of the test; a personal recommendation is returned
    // without asking for the factory's code.
    expect(getInviteCode).toHaveBeenCalledOnce()
  })

  // The unit 个 comes from the defaults. Without a product the text falls back to the day's income,
  // and the minus sign stands before the currency sign.
  it.each([
    [{ productName: '螺丝', quantity: '20', amount: '35.00' }, '螺丝 × 20个 = ¥35.00元'],
    [{ amount: '-5.00' }, '今日收入 -¥5.00元'],
  ])('summarizes %j as "%s"', (report, text) => expect(buildShareCardData(report).displayText).toBe(text))
})
