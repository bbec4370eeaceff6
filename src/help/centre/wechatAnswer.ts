import { accountApi } from '@/core/api/account'
import { isInMpWebView } from '@/platform/wechat/miniProgram'
import { hasWechatPageLogin, isWechatNativeAvailable } from '@/platform/wechat/wechatLogin'

const SIGN_IN_WITHOUT_WECHAT = '请用手机号或工号，加密码登录。'

/**
 * The answer to "怎么绑定微信？". It depends on where the application runs and on the service. If the service can't
 * be reached, WeChat counts as not available.
 */
export async function wechatAnswer(): Promise<string> {
  const { enabled } = await accountApi.getWechatOaStatus().catch(() => ({ enabled: false }))
  if (!enabled) return `微信登录还没有开通，${SIGN_IN_WITHOUT_WECHAT}`
  const isHere = isWechatNativeAvailable() || isInMpWebView() || hasWechatPageLogin()
  if (isHere) return '进入“我的 → 账号与安全”，点“绑定微信”。以后可以用微信登录。'
  return `这里绑不了。在微信里打开登录页，点“微信登录”，用手机号验证后就绑好了。在这里${SIGN_IN_WITHOUT_WECHAT}`
}
