import { copyText } from '@/platform/device/clipboard'
import { PluginError } from '@/platform/hosts/pluginError'
import { isInMpWebView, navigateToMpInviteShare } from '@/platform/wechat/miniProgram'
import { isWechatNativeAvailable, wechatNativeShare } from '@/platform/wechat/wechatLogin'
import { isWechatBrowser, nativeShare } from '@/platform/wechat/wechatShare'

export interface Invitation {
  title: string
  desc: string
  url: string
  /** The referral code, from which a mini-program creates the link. */
  ref?: string
}

/** Appends the link to the text, unless the text contains it. */
export function joinTextAndLink(text: string, link: string): string {
  const [trimmedText, address] = [text.trim(), link.trim()]
  return trimmedText.includes(address) ? trimmedText : [trimmedText, address].filter(Boolean).join('\n')
}

/** Copies the text with the link. Returns false if copying fails. */
export const copyTextWithLink = (text: string, link: string) => copyText(joinTextAndLink(text, link))

/** True if shared, false if the user cancelled, undefined if WeChat can't be used here. */
async function shareToWechat(invitation: Invitation): Promise<boolean | undefined> {
  if (!isWechatNativeAvailable()) return undefined
  try {
    await wechatNativeShare(invitation)
    return true
  } catch (failure) {
    const { code } = failure as PluginError
    if (code === 'WECHAT_CANCELED') return false
    if (code === 'WECHAT_NOT_INSTALLED' || code === 'WECHAT_NOT_CONFIGURED') return undefined
    throw failure
  }
}

/**
 * Shares an invitation through WeChat or the system's share panel, or else copies it. Returns which of these
 * happened ("wechat-guide": copied, and the user can share the page from WeChat's menu), or "cancelled" or
 * "failed". Throws if WeChat reports an error or, outside a mini-program, the link is missing.
 */
export async function shareInviteLink(invitation: Invitation) {
  const { desc, url, ref = '' } = invitation
  if (isInMpWebView()) {
    if (await navigateToMpInviteShare(ref)) return 'mini-share'
    throw new Error('无法打开小程序分享页，请重试')
  }
  if (!url) throw new Error('邀请链接尚未生成')

  const sent = await shareToWechat(invitation)
  if (sent !== undefined) return sent ? 'shared' : 'cancelled'
  if (isWechatBrowser()) return (await copyTextWithLink(desc, url)) ? 'wechat-guide' : 'failed'

  const end = await nativeShare(invitation)
  if (end === 'shared' || end === 'cancelled') return end
  return (await copyTextWithLink(desc, url)) ? 'copied' : 'failed'
}
