import { accountApi, type SmsPurpose } from '@/core/api/account'
import { errorText } from '@/core/http/errors'
import { toast } from '@/ui/overlays/toast'
import { useSmsRequest } from './useSmsRequest'

/**
 * Returns an SMS request for `SmsCodeField`, whose button sends it. The code verifies the phone number for
 * one purpose. A message shows whether it was sent.
 */
export function usePhoneCode(
  purpose: SmsPurpose,
  phone: () => string,
  /** Shows what is wrong with the number. Returns true if no code can be sent. */
  refuse: () => boolean,
  { sent = '验证码已发送', failed = '发送失败' } = {},
) {
  return useSmsRequest(async () => {
    if (refuse()) return false
    try {
      await accountApi.sendSms({ phone: phone(), purpose })
    } catch (failure) {
      toast.fail(errorText(failure, failed))
      return false
    }
    toast.success(sent)
    return true
  })
}
