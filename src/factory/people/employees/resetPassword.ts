import { staffApi } from '@/core/api/factory/people'
import type { StaffMember } from '@/core/model/people/staff'
import { confirmThen } from '@/ui/forms/ask'
import { defaultInitialPassword } from './useAddWorker'

/**
 * Resets the password of an employee without a phone number to the initial one, after a confirmation. Others
 * reset it themselves.
 */
export const resetPassword = ({ id, permanent_id, name }: StaffMember) =>
  confirmThen(
    {
      title: `重设${name}的密码`,
      message: `重设后，${name}用工号 ${permanent_id || id} 和初始密码 ${defaultInitialPassword} 登录，然后自己设新密码。`,
      confirm: '重设',
    },
    () => staffApi.updateStaff(id, { password: defaultInitialPassword }, { quiet: true }),
    { done: '密码已重设，请转告本人', failed: '重设失败' },
  )
