import { staffApi } from '@/core/api/factory/people'
import type { StaffMember, NewStaff } from '@/core/model/people/staff'
import { ask } from '@/ui/forms/ask'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { defaultInitialPassword } from '../employees/useAddWorker'

/**
 * Form for a new manager, or for changes to an existing one. For a new one without a phone number, it then
 * shows the sign-in details.
 */
export const useManagerForm = () =>
  useFormSheet({
    name: 'manager',
    fields: (person?: StaffMember) => ({
      name: person?.name ?? '',
      phone: person?.phone ?? '',
      password: '',
      factory_role: person ? person.factory_role || person.role || 'manager' : 'manager',
    }),
    wrong: ({ name }) => ({ name: !name.trim() && '请填写姓名' }),
    body: ({ name, phone, password, factory_role }): NewStaff => ({
      name: name.trim(),
      phone: phone.trim(),
      role: factory_role,
      password: password || undefined,
    }),
    send: (body, options): Promise<unknown> => staffApi.addStaff(body, options),
    change: (edit, options, { id }) => staffApi.updateStaff(id, edit, options),
    outboxDomain: 'staff.update',
    saved(response, { phone, password }, person) {
      const { permanent_id, id } = (response ?? {}) as Partial<StaffMember>
      // These sign-in details are shown only once.
      if (!person && !phone && id)
        void ask({
          title: '新增成功',
          message: `工号：${permanent_id ?? id}\n初始密码：${password || defaultInitialPassword}\n请转告本人，首次登录后要改密码。`,
          confirm: '知道了',
          cancel: '',
        })
    },
    done: (person) => (person ? '修改成功' : '新增成功'),
    failed: '操作失败',
  })
