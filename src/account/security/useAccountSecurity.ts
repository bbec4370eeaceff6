/*
 * Holds the state of an account page and the actions that link or unlink a phone number and
 * WeChat. The user store is the shared source: `user` and `isPhoneDue` are computed from it, and
 * the handlers write to it, then call `refresh` to load the service's values. On setup the page
 * first reads the query, then the duties in the store, to decide which form opens. `back` enforces
 * the same duties, so the user can't leave with it until they are met.
 */
import { computed, reactive, ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { accountApi } from '@/core/api/account'
import { errorText } from '@/core/http/errors'
import type { UserInfo } from '@/core/model/user'
import { mustBindPhone, useUserStore } from '@/core/stores/user'
import { isNativePlatform } from '@/platform/hosts/native'
import { isInMpWebView, navigateToMpBindWechat, navigateToMpLogin } from '@/platform/wechat/miniProgram'
import {
  hasWechatPageLogin,
  isWechatNativeAvailable,
  wechatNativeLogin,
  wechatPageLogin,
} from '@/platform/wechat/wechatLogin'
import { navigateBackOrHome } from '@/shell/routing/navigation'
import { confirmThen } from '@/ui/forms/ask'
import { signOut } from '@/ui/forms/signOut'
import { toast } from '@/ui/overlays/toast'
import { accountNumber, rememberAccount, rememberLogin } from '../login/lastSignIn'

/**
 * State and functions of 账号与安全: phone number, WeChat and passwords of the account. If the account must first
 * replace its password or add a phone number, it opens that form.
 */
export function useAccountSecurity() {
  const route = useRoute()
  const router = useRouter()
  const store = useUserStore()
  const user = computed<UserInfo>(() => store.userInfo ?? {})
  const isPhoneDue = computed(() => mustBindPhone(store.userInfo))
  const forms = reactive({
    bindPhone: false,
    changePhone: false,
    setPassword: false,
    changePassword: false,
    resetPassword: false,
  })

  // A failure is only logged, so the page goes on with what the store holds. The fields copied
  // here include neither `need_change_password` nor `requires_phone_bind`; the handlers below
  // reset those themselves.
  async function refresh() {
    try {
      const { phone, phone_bound, wechat_bound, has_usable_password, id_changed_count } =
        await accountApi.getAccountSecurity()
      store.setUserInfo({ phone, phone_bound, wechat_bound, has_usable_password, id_changed_count })
    } catch (failure) {
      console.warn('[AccountSecurity] 刷新用户信息失败:', errorText(failure))
    }
  }

  // The sign-in or a guard may have opened this page for a certain form.
  const isFromSignIn = ref(route.query.from === 'login')
  if (isFromSignIn.value) {
    forms.changePassword = route.query.action === 'change-pwd'
    forms.bindPhone = route.query.action === 'bind-phone'
    // Removes the query, so that a reload doesn't open the form again. `isFromSignIn` was read
    // before and keeps its value for `handlePhoneBound`.
    void router.replace(route.path)
  }
  forms.changePassword ||= Boolean(user.value.need_change_password)
  // The password comes first: if both are due, this line doesn't open the phone form. Once the
  // password is replaced, `back` asks for the phone number.
  forms.bindPhone ||= isPhoneDue.value && !forms.changePassword
  void refresh()

  function back() {
    if (user.value.need_change_password) {
      toast.fail('请先修改默认密码')
      forms.changePassword = true
      return
    }
    if (!isPhoneDue.value) return navigateBackOrHome(router)
    toast.fail('请先绑定手机号')
    forms.bindPhone = true
  }

  async function handlePhoneBound() {
    const { has_usable_password } = user.value
    // Must be read before the store is updated: `isPhoneDue` depends on the store, and afterwards
    // the duty may be gone, which would keep the user on this page.
    const opensHome = isFromSignIn.value || isPhoneDue.value
    store.setUserInfo({ phone_bound: true, requires_phone_bind: false })
    toast.success(has_usable_password ? '手机号绑定成功' : '手机号绑定成功，密码已设置')
    await refresh()
    if (opensHome) void router.replace('/home')
  }

  async function handlePasswordSet() {
    store.setUserInfo({ has_usable_password: true, need_change_password: false })
    await refresh()
  }

  function unbindPhone() {
    // Read once, so that the question, the remembered account and the final message show the same
    // number.
    const number = accountNumber(user.value)
    const message = `解绑后不能再用手机号和验证码登录，忘了密码也找不回来。\n以后用工号 ${number} 和密码登录，请先记下这个工号。`
    return confirmThen(
      { title: '解绑手机号', message, confirm: '记下了，解绑', danger: true },
      () => {
        // Stored before the request, in case its response is lost.
        rememberAccount(number)
        rememberLogin('id', user.value)
        return accountApi.unbindPhone()
      },
      { done: `手机号已解绑，请用工号 ${number} 和密码登录`, failed: '解绑失败', reload: signOut },
    )
  }

  const unbindWechat = () =>
    confirmThen(
      { title: '解绑微信', message: '解绑后无法使用微信登录，确定解绑吗？', danger: true },
      accountApi.unbindWechat,
      { done: '微信已解绑', reload: refresh },
    )

  // Runs one way of linking and reports its result. A failure ends here with a message; `refresh`
  // follows only a success.
  async function bindWechatWith(bind: () => Promise<unknown>) {
    try {
      await bind()
    } catch (failure) {
      return toast.fail(errorText(failure, '绑定失败'))
    }
    toast.success('微信绑定成功')
    await refresh()
  }

  /**
   * Uses the first method that is available: the native app, a mini-program, or WeChat's object on the page.
   */
  async function bindWechat() {
    if (isNativePlatform()) {
      if (!isWechatNativeAvailable()) return toast.info('当前版本暂未接入微信绑定')
      // The WeChat login runs inside the callback, so that `bindWechatWith` also reports its
      // failure.
      return bindWechatWith(async () => accountApi.bindWechatApp({ code: await wechatNativeLogin() }))
    }
    if (isInMpWebView()) {
      // Each navigation that doesn't succeed falls through to the next way, at last to WeChat's
      // object on the page.
      if (await navigateToMpBindWechat()) return toast.info('请按页面提示完成微信授权')
      if (await navigateToMpLogin())
        return toast.info('请在小程序登录页用账号密码登录，系统会自动绑定当前微信')
    }
    if (!hasWechatPageLogin()) return toast.info('请在微信小程序中完成绑定')
    const code = await wechatPageLogin()
    if (!code) return toast.fail('微信授权失败')
    await bindWechatWith(() => accountApi.bindWechat({ code }))
  }

  return {
    user,
    isPhoneDue,
    forms,
    back,
    // Wrapped so that no argument of the caller, such as a click event, reaches `signOut`.
    signOut: () => signOut(),
    handlePhoneBound,
    handlePasswordSet,
    unbindPhone,
    unbindWechat,
    bindWechat,
    refresh,
  }
}
