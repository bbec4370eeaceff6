import { isInMpWebView } from './miniProgram'
import { loadWechatScript, wechatScript } from './wechatScript'

/** What WeChat shows when the user shares the page, and a function to call afterwards. */
export interface ShareData {
  title?: string
  desc?: string
  link?: string
  imgUrl?: string
  success?: () => void
}

const SHARE_OPERATIONS = [
  'updateAppMessageShareData',
  'updateTimelineShareData',
  'onMenuShareAppMessage',
  'onMenuShareTimeline',
]

/** The page's address without the part after "#", as WeChat's signature needs it. */
export const pageAddress = () => window.location.href.split('#')[0]!

/** Whether the page runs in WeChat's own browser, and not in a mini-program. */
export const isWechatBrowser = () =>
  typeof navigator !== 'undefined' && !isInMpWebView() && /MicroMessenger/i.test(navigator.userAgent)

/** Loads WeChat's page script if needed. Returns whether it is available. */
export const loadWxSdk = async () => Boolean(wechatScript() ?? (await loadWechatScript()))

let configuredAddress = ''
let configuring: Promise<boolean> | undefined
let pendingShare: ShareData | undefined

/**
 * Configures WeChat's page script with the service's signature, once for each address. Returns whether it is
 * configured; always false outside WeChat's own browser.
 */
export async function initWechatJsSdk(
  appId?: string,
  signature?: string,
  timestamp?: number | string,
  nonceStr?: string,
  address = pageAddress(),
) {
  if (!isWechatBrowser()) return false
  while (configuring && configuredAddress !== address) await configuring.catch(() => false)
  if (configuredAddress === address) {
    applyPendingShare()
    return true
  }
  configuring = configure(address, { appId, signature, timestamp, nonceStr }).finally(
    () => (configuring = undefined),
  )
  return configuring
}

async function configure(address: string, signature: object): Promise<boolean> {
  const wx = (await loadWxSdk()) ? wechatScript() : undefined
  if (!wx?.config) {
    console.warn('[WxShare] loadWxSdk 失败:', address)
    return false
  }
  const accepted = await new Promise<boolean>((resolve) => {
    wx.config?.({ debug: false, ...signature, jsApiList: SHARE_OPERATIONS })
    wx.ready?.(() => resolve(true))
    wx.error?.((failure) => {
      console.warn('[WxShare] JS-SDK初始化失败', failure)
      resolve(false)
    })
  })
  configuredAddress = accepted ? address : ''
  if (accepted) applyPendingShare()
  return accepted
}

/**
 * Passes the share texts to WeChat, at once or as soon as it is configured. The latest ones replace earlier
 * ones.
 */
export function setWechatShareData(data: ShareData) {
  pendingShare = data
  if (configuredAddress) applyPendingShare()
}

function applyPendingShare() {
  const wx = wechatScript()
  if (!pendingShare || !wx) return
  const { title, desc, link = window.location.href, imgUrl = '', success: shared } = pendingShare
  pendingShare = undefined
  const success = () => {
    console.info('[WxShare] 分享成功')
    shared?.()
  }
  try {
    if (!wx.updateAppMessageShareData || !wx.updateTimelineShareData) throw new Error('older WeChat')
    wx.updateAppMessageShareData({ title, desc, link, imgUrl, success })
    wx.updateTimelineShareData({ title, link, imgUrl, success })
  } catch {
    for (const share of ['onMenuShareAppMessage', 'onMenuShareTimeline'] as const) {
      try {
        wx[share]?.({ title, desc, link, imgUrl, success })
      } catch {
        // The other one may still work.
      }
    }
  }
}

type ShareOutcome = 'shared' | 'cancelled' | 'failed' | 'unavailable'

/** Shares through the HarmonyOS shell. Returns null elsewhere, without loading the shell's code. */
async function shareInHarmony(title: string, text: string) {
  if (!('KvrHarmonyBridge' in window)) return null
  return (await import('../hosts/harmony')).harmonyShareText(title, text)
}

/**
 * Opens the share panel of HarmonyOS, else the browser's. Returns the outcome, but throws if HarmonyOS fails.
 */
export async function nativeShare({ title = '', desc = '', url = '' }): Promise<ShareOutcome> {
  const shared = await shareInHarmony(title, [desc, url].filter(Boolean).join('\n'))
  if (shared !== null) return shared ? 'shared' : 'cancelled'
  if (!navigator.share) return 'unavailable'
  try {
    await navigator.share({ title, text: desc, url: url || window.location.href })
    return 'shared'
  } catch (failure) {
    if (failure instanceof DOMException && failure.name === 'AbortError') return 'cancelled'
    console.warn('[Share] nativeShare失败:', failure)
    return 'failed'
  }
}

/**
 * Opens the share panel like `nativeShare`, but returns only whether the user has shared. Also throws if
 * HarmonyOS fails.
 */
export const nativeShareOk = async (data: { title?: string; desc?: string; url?: string }) =>
  (await nativeShare(data)) === 'shared'
