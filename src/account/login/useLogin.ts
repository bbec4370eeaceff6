/*
 * Holds the state of the sign-in form and takes an entry through checking, request, session and
 * navigation. Both modes share one path: submit checks the fields and picks the request, and
 * signIn reads the reply, then hands the session to completeSignIn. One flag guards against a
 * second submit, and one function sets or clears the messages. An existing session skips the form
 * during setup.
 */
import { reactive, ref } from 'vue'
import { useRouter } from 'vue-router'
import { accountApi } from '@/core/api/account'
import { errorText } from '@/core/http/errors'
import { startSession } from '@/core/stores/session'
import { useUserStore } from '@/core/stores/user'
import { localStore } from '@/platform/device/storage'
import { routeAfterLogin } from '@/shell/start/homeAfterLogin'
import { useFaults, type ValidationResult } from '@/ui/forms/faults'
import { toast } from '@/ui/overlays/toast'
import { isPhone } from '../fields/phone'
import { useSmsRequest } from '../fields/useSmsRequest'
import { ALL_DUTIES, completeSignIn } from './afterSignIn'
import { describeDevice } from './device'
import { entryFaults, type LoginEntry, type LoginMode, phoneFaults, smsRefusal } from './entry'
import { rememberAccount, rememberedAccount, type LoginMethod } from './lastSignIn'
import { loginErrorText, logLoginFailure, normalizeLoginReply } from './signInReply'

/**
 * State and functions of the sign-in form, with a password or an SMS code. If the user is already signed in,
 * it opens the home page at once.
 */
export function useLogin() {
  const router = useRouter()
  const store = useUserStore()

  const entry: LoginEntry = reactive({ account: rememberedAccount(), password: '', code: '' })
  // Ticked at the start if an account was remembered, so signing in again keeps it unless the user
  // unticks it.
  const keepsAccount = ref(Boolean(entry.account))
  const mode = ref<LoginMode>('password')
  const busy = ref(false)
  const error = ref('')
  const { faults, refuse } = useFaults<LoginEntry>()
  const smsUnavailable = ref(false)

  /**
   * Shows what is wrong, and returns whether anything is. A message that concerns no single field is shown
   * below the form.
   */
  function fails(wrong?: ValidationResult<LoginEntry>): boolean {
    // Calling this with nothing wrong also clears the earlier message.
    error.value = typeof wrong === 'string' ? wrong : ''
    return refuse(wrong)
  }

  async function signIn(
    method: LoginMethod,
    sendRequest: () => Promise<unknown>,
    welcome: string,
    fallback?: string,
  ) {
    busy.value = true
    let leaving = false
    try {
      // The current token is passed for replies that are only a user record and bring no token of
      // their own.
      const session = normalizeLoginReply(await sendRequest(), store.token)
      // Caught below. Having no HTTP status, the error counts as status 0, and its text is shown
      // unchanged.
      if (!session) throw new Error('登录返回数据异常，请联系管理员')
      // Reached only with a session, so a refused sign-in leaves the remembered account as it was.
      rememberAccount(keepsAccount.value ? entry.account : undefined)
      leaving = completeSignIn(session, method, router, { welcome, duties: ALL_DUTIES })
    } catch (failure) {
      logLoginFailure('[login]', failure)
      fails(loginErrorText(failure, fallback))
    }
    // Stays busy while the home page loads, so that a second tap doesn't start that again.
    busy.value = leaving
  }

  async function submit() {
    // The busy check comes first, so a second tap during a request doesn't touch the messages
    // either.
    if (busy.value || fails(entryFaults(mode.value, entry))) return
    const { account, password, code } = entry
    if (mode.value === 'sms') {
      const sendRequest = () => accountApi.loginBySms({ phone: account, code })
      await signIn('sms', sendRequest, '登录成功', '登录失败，请检查验证码')
    } else {
      const sendRequest = () => accountApi.loginById({ id: account, password, ...describeDevice() })
      // The request is the same for both; the method only decides what is remembered for the next
      // visit.
      await signIn(isPhone(account) ? 'phone' : 'id', sendRequest, '欢迎回来')
    }
  }

  // The result tells useSmsRequest whether a code was sent. After false no countdown starts, so
  // the user can try again at once.
  const sms = useSmsRequest(async () => {
    if (fails(phoneFaults(entry))) return false
    try {
      const reply = await accountApi.sendSms({ phone: entry.account, purpose: 'login' })
      if (fails(smsRefusal(reply))) return false
    } catch (failure) {
      return !fails(errorText(failure, '发送失败'))
    }
    toast.success('验证码已发送')
    return true
  })

  function switchMode() {
    fails()
    if (mode.value === 'sms') {
      mode.value = 'password'
    } else if (isPhone(entry.account)) {
      // SMS mode is entered only with a valid phone number: 20017 stays in password mode and marks
      // the account field.
      mode.value = 'sms'
    } else {
      const text = '请先输入11位手机号'
      faults.value = { account: { text } }
      toast.info(text)
    }
  }

  // A token alone isn't enough: without a user id the form is shown.
  const alreadySignedIn = Boolean(store.token && store.userInfo?.id)
  if (alreadySignedIn) {
    // The stored user may belong to a factory that isn't set on this device yet.
    startSession({ token: store.token, user: store.userInfo! })
    routeAfterLogin(store.userInfo!)
  } else {
    // Not awaited, so the form is usable at once and SMS counts as available until the answer says
    // otherwise.
    void loadCapabilities()
  }

  async function loadCapabilities() {
    try {
      smsUnavailable.value = (await accountApi.getAuthCapabilities()).sms_mode === 'temporarily_unavailable'
    } catch {
      // A failed check doesn't take SMS away from the user.
      smsUnavailable.value = false
    }
  }

  return {
    entry,
    keepsAccount,
    mode,
    busy,
    error,
    faults,
    smsUnavailable,
    sms,
    alreadySignedIn,
    lastLogin: localStore.get('last_login_hint'),
    submit,
    switchMode,
  }
}
