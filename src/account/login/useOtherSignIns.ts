import { computed, reactive, type Ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { accountApi } from '@/core/api/account'
import { errorText } from '@/core/http/errors'
import type { SignInReply } from '@/core/model/user'
import { useUserStore } from '@/core/stores/user'
import { openAppUrl } from '@/platform/page/address'
import { isAppleLoginAvailable, requestAppleCredential } from '@/platform/hosts/appleLogin'
import { isNativePlatform } from '@/platform/hosts/native'
import { PluginError } from '@/platform/hosts/pluginError'
import { isInMpWebView, navigateToMpLogin } from '@/platform/wechat/miniProgram'
import {
  hasWechatPageLogin,
  isWechatNativeAvailable,
  wechatNativeLogin,
  wechatPageLogin,
} from '@/platform/wechat/wechatLogin'
import { toast } from '@/ui/overlays/toast'
import { ALL_DUTIES, type SignInOptions, completeSignIn, requestedPage, PHONE_DUTY } from './afterSignIn'
import { isOwnPath } from '@/core/model/returnPath'
import { normalizeLoginReply } from './signInReply'

type Provider = 'wechat' | 'apple'

/** One way to sign in with WeChat or Apple. */
interface SignInMethod extends SignInOptions {
  provider: Provider
  sendRequest: () => Promise<SignInReply>
  /** Messages for an error without a text, and for a response without a session. */
  failed: string
  refused?: string
  /** Called when the WeChat or Apple identity has no account yet, with a ticket to link it to one. */
  onNewIdentity?: (ticket: string) => void
}

/** Messages for the errors with which WeChat's sign-in page returns. */
const RETURN_TEXTS = new Map([
  ['cancelled', '你取消了微信授权'],
  ['not_configured', '微信登录暂未开放'],
  ['state_invalid', '授权已过期，请重新点击登录'],
  ['code_invalid', '授权信息异常，请重试'],
  ['wechat_failed', '微信授权失败，请重试'],
  ['server_error', '微信登录出错，请重试'],
])

const isEnabled = (status: Promise<{ enabled: boolean }>) =>
  status.then(({ enabled }) => Boolean(enabled)).catch(() => false)

/**
 * Sign-in with WeChat or Apple, and the form (`binding`) that links a new identity to a phone number. The
 * page must call `begin` first, which also completes a sign-in when WeChat's page returns here.
 */
export function useOtherSignIns(busy: Ref<boolean>) {
  const route = useRoute()
  const router = useRouter()
  const store = useUserStore()

  const isNative = isNativePlatform()
  const isInWechat = /micromessenger/i.test(navigator.userAgent)
  const enabled = reactive({ wechatApp: false, apple: false, officialAccount: false })
  /** The form that asks for a phone number when the identity has no account yet. */
  const binding = reactive({ provider: undefined as Provider | undefined, isOpen: false, ticket: '' })
  const queryText = (name: string) => String(route.query[name] ?? '').trim()
  const referralCode = computed(() => queryText('ref'))

  const bind = (provider: Provider, ticket: string) =>
    Object.assign(binding, { provider, ticket, isOpen: true })

  async function signIn({
    provider,
    sendRequest,
    failed,
    refused = failed,
    onNewIdentity,
    ...signInOptions
  }: SignInMethod) {
    if (busy.value) return
    busy.value = true
    let leaving = false
    try {
      const reply = await sendRequest()
      const session = normalizeLoginReply(reply, store.token)
      if (reply?.need_bind) (onNewIdentity ?? ((ticket) => bind(provider, ticket)))(reply.bind_ticket ?? '')
      else if (session) leaving = completeSignIn(session, provider, router, signInOptions)
      else toast.fail(refused)
    } catch (failure) {
      if (!(failure instanceof PluginError && failure.silent)) toast.fail(errorText(failure, failed))
    }
    // Stays busy while the next page loads.
    busy.value = leaving
  }

  function finishBinding(reply: SignInReply) {
    const provider = binding.provider!
    const session = normalizeLoginReply(reply, store.token)
    const welcome = provider === 'wechat' ? '微信登录成功' : 'Apple 登录成功'
    if (session) busy.value = completeSignIn(session, provider, router, { welcome })
  }

  function signInWithWechatApp() {
    if (!isWechatNativeAvailable()) return toast.info('当前版本暂未接入微信登录，请用手机号或账号登录')
    return signIn({
      provider: 'wechat',
      sendRequest: async () => accountApi.loginByWechatApp({ code: await wechatNativeLogin() }),
      failed: '微信登录失败',
      refused: '微信登录失败，请重试',
      welcome: '欢迎回来',
      duties: PHONE_DUTY,
    })
  }

  /** Opens WeChat's sign-in page, which returns here with a ticket. */
  function visitOfficialAccount() {
    const back = referralCode.value
      ? `/login?ref=${encodeURIComponent(referralCode.value)}`
      : (requestedPage(route) ?? '/')
    openAppUrl(`/api/independent/wechat-oa/authorize?redirect=${encodeURIComponent(back)}`)
  }

  async function returnFromOfficialAccount() {
    const [ticket, error, back] = ['wechat_ticket', 'wechat_error', 'wechat_redirect'].map(queryText)
    const { pathname, searchParams } = new URL(isOwnPath(back!) ? back! : '/login', window.location.origin)
    // A reload must not use the ticket again. The inviter's code is part of the return address.
    const done = { wechat_ticket: undefined, wechat_error: undefined, wechat_redirect: undefined }
    const inviterCode = searchParams.get('ref') ?? undefined
    await router.replace({ path: '/login', query: { ref: inviterCode, ...route.query, ...done } })
    if (!ticket) return toast.fail(RETURN_TEXTS.get(error!) ?? '微信登录失败，请重试')
    await signIn({
      provider: 'wechat',
      sendRequest: () => accountApi.exchangeWechatOaTicket({ ticket }),
      failed: '微信登录失败，请重试',
      duties: PHONE_DUTY,
      returnTo: pathname === '/login' ? undefined : back,
    })
  }

  async function signInOnPage() {
    const code = await wechatPageLogin()
    if (!code) return toast.fail('微信授权失败')
    await signIn({
      provider: 'wechat',
      sendRequest: () => accountApi.loginByWechat({ code }),
      failed: '微信登录失败',
      onNewIdentity: () => toast.info('该微信未绑定账号，请先注册或绑定'),
      welcome: '欢迎回来',
      duties: ALL_DUTIES,
    })
  }

  /**
   * Uses the first method that is available: the native app, a mini-program, WeChat's browser, or WeChat's
   * object on the page.
   */
  async function signInWithWechat() {
    if (isNative) return signInWithWechatApp()
    if (isInMpWebView()) {
      if (!(await navigateToMpLogin())) toast.info('请从微信小程序重新打开登录')
      return
    }
    if (isInWechat) {
      enabled.officialAccount ||= await isEnabled(accountApi.getWechatOaStatus())
      if (enabled.officialAccount) return visitOfficialAccount()
    }
    if (hasWechatPageLogin()) return signInOnPage()
    toast.info('请在微信里打开本页面完成微信登录，或直接用手机号/账号登录')
  }

  function signInWithApple() {
    if (!isAppleLoginAvailable()) return toast.info('当前版本暂未接入 Apple 登录')
    return signIn({
      provider: 'apple',
      async sendRequest() {
        const credential = await requestAppleCredential()
        return accountApi.loginByAppleApp({ ...credential, referral_code: referralCode.value })
      },
      failed: 'Apple 登录失败，请重试',
      welcome: 'Apple 登录成功',
      duties: { 'bind-phone': '请绑定手机号以完成账号启用' },
    })
  }

  async function checkAvailableMethods() {
    const check = async (name: keyof typeof enabled, status: () => Promise<{ enabled: boolean }>) =>
      (enabled[name] = await isEnabled(status()))
    if (isNative && isWechatNativeAvailable()) void check('wechatApp', accountApi.getWechatAppStatus)
    if (isAppleLoginAvailable()) void check('apple', accountApi.getAppleAppStatus)
    if (!isNative && isInWechat) void check('officialAccount', accountApi.getWechatOaStatus)
  }

  /**
   * Completes the sign-in if WeChat's page has returned a ticket. Otherwise checks which methods are
   * available.
   */
  function begin() {
    if (queryText('wechat_ticket') || queryText('wechat_error')) void returnFromOfficialAccount()
    if (!queryText('wechat_ticket')) void checkAvailableMethods()
  }

  return {
    begin,
    offersWechat: computed(() => !isNative || enabled.wechatApp),
    offersApple: computed(() => enabled.apple),
    binding,
    referralCode,
    signInWithWechat,
    signInWithApple,
    finishBinding,
  }
}
