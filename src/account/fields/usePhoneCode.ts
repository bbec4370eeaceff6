import { accountApi, type SmsPurpose } from '@/core/api/account'
import { errorText } from '@/core/http/errors'
import { toast } from '@/ui/overlays/toast'
import { useSmsRequest } from './useSmsRequest'

/** The code that proves a phone number for one purpose; its field (`SmsCodeField`) takes what this gives. */
export function usePhoneCode(
  purpose: SmsPurpose,
  phone: () => string,
  /** Says what keeps this number from being sent a code, if anything does. */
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
