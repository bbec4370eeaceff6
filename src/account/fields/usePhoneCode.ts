import { accountApi, type SmsPurpose } from '@/core/api/account'
import { errorText } from '@/core/http/errors'
import { toast } from '@/ui/overlays/toast'
import { useSmsRequest } from './useSmsRequest'

/**
 * Sends a code by SMS that proves a phone number for one purpose, and shows a message if that fails. Pass the
 * result to `SmsCodeField`.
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
