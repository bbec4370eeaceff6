/*
 * Drives a form that turns a WeChat ticket into a session. `submit` validates with `wrong`, then
 * `advance` sends the request of the current step and follows the response: a required password
 * keeps the form open for another submit, a required confirmation asks the user and sends the next
 * request at once, and a token closes the form and hands the reply to `done`. `passwordTicket`
 * separates the phone step from the password step, and closing the form resets it.
 */
import { computed, reactive, type Ref, ref, toRefs, watch } from 'vue'
import { type FirstSignInStep, accountApi } from '@/core/api/account'
import { errorText } from '@/core/http/errors'
import type { WriteOptions } from '@/core/http/client'
import type { SignInReply } from '@/core/model/user'
import { useFaults, type ValidationResult } from '@/ui/forms/faults'
import { confirmed } from '@/ui/forms/ask'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { toast } from '@/ui/overlays/toast'
import { newPasswordFaults } from '@/core/model/passwordRule'
import { codeError, isPhone, phoneError } from '../fields/phone'
import { usePhoneCode } from '../fields/usePhoneCode'

interface BindOptions {
  bindTicket: string
  temporaryMode: boolean
  referralCode: string
}

/** The question before WeChat is linked to an existing account. */
export const linkQuestion = ({ phone_masked = '' }: FirstSignInStep) => ({
  title: '绑定已有账号',
  message: `手机号 ${phone_masked} 已有账号，确认将当前微信绑定到该账号吗？`,
  confirm: '确认绑定',
})

const FAILED = '微信绑定失败'

/**
 * Links a WeChat identity to an account. Each response of the service names the next step: choose a password,
 * confirm an existing account, or use the session.
 */
export function useWechatBind(
  show: Ref<boolean | undefined>,
  bindOptions: BindOptions,
  done: (reply: SignInReply) => void,
) {
  const phone = ref('')
  const secrets = reactive({ code: '', password: '', again: '' })
  const { faults, refuse } = useFaults<{ phone: string } & typeof secrets>()
  const passwordTicket = ref<string>()
  const busy = ref(false)

  // Compared with undefined and not for truthiness: `askForPassword` stores '' if the response has
  // no ticket, and that must still leave the phone step. Temporary mode has a single step,
  // whatever the ticket.
  const step = computed(() => {
    if (bindOptions.temporaryMode) return 'temporary'
    return passwordTicket.value === undefined ? 'phone' : 'password'
  })
  const sms = usePhoneCode(
    'wechat_bind',
    () => phone.value,
    () => refuse({ phone: phoneError(phone.value) }),
    { failed: '验证码发送失败' },
  )

  /** A response may get lost, so a repeated request keeps its idempotency key. */
  const key = useWriteKey()
  const send = <Body, Step>(to: (body: Body, options: WriteOptions) => Promise<Step>, body: Body) =>
    to(body, { quiet: true, idempotencyKey: key.keyOf(body) })

  // Runs whenever the form closes, also after success. The phone number stays, so a reopened form
  // starts at the phone step with the number filled in.
  function clearSecrets() {
    Object.assign(secrets, { code: '', password: '', again: '' })
    passwordTicket.value = undefined
  }
  watch(show, (shown) => !shown && clearSecrets())

  function wrong(): ValidationResult<{ phone: string } & typeof secrets> {
    // Either ticket is enough, since the password step sends only `passwordTicket`.
    if (!bindOptions.bindTicket && !passwordTicket.value) return '微信授权已过期，请重新登录'
    if (step.value === 'phone') return { phone: phoneError(phone.value), code: codeError(secrets.code) }
    // Nothing is typed in this step, so there is nothing to validate.
    if (step.value === 'temporary') return undefined
    if (!isPhone(phone.value)) return '手机号验证状态异常，请重新获取验证码'
    return newPasswordFaults(secrets)
  }

  function sendStep(): Promise<FirstSignInStep> {
    const { bindTicket: bind_ticket, referralCode } = bindOptions
    const identity = { bind_ticket, referral_code: referralCode || undefined }
    if (step.value === 'temporary') return send(accountApi.wechatFirstLoginComplete, identity)
    if (step.value === 'phone') {
      const proof = { phone: phone.value, sms_code: secrets.code }
      return send(accountApi.wechatFirstLoginVerifyPhone, { ...identity, ...proof })
    }
    const choice = { password_ticket: passwordTicket.value!, new_password: secrets.password }
    return send(accountApi.wechatFirstLoginSetPassword, choice)
  }

  /**
   * Asks whether to link WeChat to the phone's existing account. Returns its session, or undefined if the
   * user declines.
   */
  async function joinExisting(step: FirstSignInStep) {
    // Here `step` is the service's response and hides the form's computed `step`.
    if (!(await confirmed(linkQuestion(step)))) return undefined
    const { confirm_ticket = '' } = step
    return send(accountApi.wechatFirstLoginConfirm, { confirm_ticket, new_password: secrets.password })
  }

  // Storing the ticket switches `step` to "password", so the next `submit` sends the new password
  // instead of the phone number and code.
  function askForPassword({ password_ticket = '', account_exists }: FirstSignInStep) {
    passwordTicket.value = password_ticket
    secrets.code = ''
    toast.info(account_exists ? '手机号已验证，请设置密码' : '手机号已验证，请设置密码完成注册')
  }

  async function advance() {
    const response = await sendStep()
    // The user has closed the form in the meantime.
    if (!show.value) return
    if (response.password_required) return askForPassword(response)
    const reply = response.confirmation_required ? await joinExisting(response) : response
    // No reply means that the user declined; the form stays open with its input. `show` is tested
    // again because the question and the second request also take time.
    if (!reply || !show.value) return
    if (!reply.token) return toast.fail('微信绑定失败，请重试')
    show.value = false
    done(reply)
  }

  async function submit() {
    // `busy` is tested first, so a second tap neither validates nor sends. It stays true while the
    // question of `joinExisting` is open, as `advance` waits for the answer.
    if (busy.value || refuse(wrong())) return
    busy.value = true
    toast.clear()
    try {
      await advance()
    } catch (failure) {
      toast.fail(errorText(failure, FAILED))
    } finally {
      busy.value = false
    }
  }

  const isOpen = computed({ get: () => Boolean(show.value), set: (open) => (show.value = open) })
  return reactive({ isOpen, busy, submit, step, phone, ...toRefs(secrets), faults, sms })
}
