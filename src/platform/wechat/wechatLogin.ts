import { callNativePlugin, isNativePlatform, isNativePluginAvailable } from '../hosts/native'
import { PluginError, readFailure } from '../hosts/pluginError'
import { wechatScript } from './wechatScript'

const SEND_FAILED = '拉起微信失败，请重试'

const LOGIN_TEXTS: Record<string, string> = {
  WECHAT_CANCELED: '',
  WECHAT_NOT_INSTALLED: '未安装微信，请用手机号或账号登录',
  WECHAT_NOT_CONFIGURED: '当前版本暂未接入微信登录',
  WECHAT_SEND_FAILED: SEND_FAILED,
  WECHAT_EMPTY_CODE: '微信未返回授权码，请重试',
}

const SHARE_TEXTS: Record<string, string> = {
  WECHAT_CANCELED: '',
  WECHAT_NOT_INSTALLED: '未安装微信，暂时无法直接分享到微信',
  WECHAT_NOT_CONFIGURED: '当前版本暂未接入微信分享',
  WECHAT_SEND_FAILED: SEND_FAILED,
  WECHAT_SHARE_PARAMS_INVALID: '分享内容不完整，请稍后重试',
  WECHAT_SHARE_BUSY: '微信分享正在处理中，请稍候',
  WECHAT_SHARE_FAILED: '微信分享失败，请重试',
}

const errorOf = (texts: Record<string, string>, code: string) =>
  new PluginError(code, texts[code] ?? '', code === 'WECHAT_CANCELED')

export const isNativeShell = isNativePlatform
/** Whether the native app contains the WeChat plugin. WeChat itself may still be missing on the device. */
export const isWechatNativeAvailable = () => isNativeShell() && isNativePluginAvailable('WechatLogin')

/**
 * Asks the installed WeChat for an authorisation code. Throws a `PluginError` if this fails or the user
 * cancels.
 */
export async function wechatNativeLogin(): Promise<string> {
  let response: { code?: string } | undefined
  try {
    response = await callNativePlugin('WechatLogin', 'login')
  } catch (failure) {
    const { name, message } = readFailure(failure)
    if (name in LOGIN_TEXTS) throw errorOf(LOGIN_TEXTS, name)
    throw new PluginError('WECHAT_AUTH_FAILED', message || '微信登录失败')
  }
  const code = String(response?.code ?? '').trim()
  if (!code) throw errorOf(LOGIN_TEXTS, 'WECHAT_EMPTY_CODE')
  return code
}

/**
 * Shares a link card, which needs a title and a URL. Throws a `PluginError` if this fails or the user
 * cancels.
 */
export async function wechatNativeShare(card: {
  title?: string
  desc?: string
  url?: string
}): Promise<void> {
  if (!isWechatNativeAvailable()) throw errorOf(SHARE_TEXTS, 'WECHAT_NOT_CONFIGURED')
  const [title, desc, url] = [card.title, card.desc, card.url].map((text) => (text ?? '').trim())
  if (!title || !url) throw errorOf(SHARE_TEXTS, 'WECHAT_SHARE_PARAMS_INVALID')
  try {
    await callNativePlugin('WechatLogin', 'share', { title, desc, url })
  } catch (failure) {
    const { name } = readFailure(failure)
    throw errorOf(SHARE_TEXTS, name in SHARE_TEXTS ? name : 'WECHAT_SHARE_FAILED')
  }
}

/** Whether WeChat's page script is loaded and offers sign-in. */
export const hasWechatPageLogin = () => Boolean(wechatScript()?.login)

/**
 * Returns WeChat's authorisation code, or an empty string when the user or WeChat refuses. Never resolves
 * without `hasWechatPageLogin`.
 */
export const wechatPageLogin = () =>
  new Promise<string>((resolve) =>
    wechatScript()?.login?.({
      success: (response) => resolve(response?.code ?? ''),
      fail: () => resolve(''),
    }),
  ).catch(() => '')
