import { salaryRateApi } from '@/core/api/factory/pay'
import { staffApi } from '@/core/api/factory/people'
import { onlyIfChanged } from '@/core/edits'
import { readList } from '@/core/http/readList'
import type { StaffMember, StaffChanges } from '@/core/model/people/staff'
import { NO_TIME_WAGES, WAGE_FIELDS } from '@/core/model/pay/agreedWage'
import type { TierBinding } from '@/core/model/pay/wages'
import { typedWages, wagesFromFields, wrongInWages } from '@/factory/pay/wages/wageForm'
import { INVITATION_TEXT } from '@/factory/people/exit/exitSteps'
import { confirmed } from '@/ui/forms/ask'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { toast } from '@/ui/overlays/toast'

/** Texts of the dialog that asks before an employee is removed from the factory. */
export const removalQuestion = ({ name }: StaffMember) => ({
  title: '确认移出',
  message: `确定要将 ${name} 移出吗？`,
  danger: true,
})

/**
 * Form that edits an employee's name, position, managed teams, pay, wage tier and employment status. It asks
 * before the status changes to resigned. `saved` receives the employee as before the edit, but with the new
 * name.
 */
export function useStaffEditing(saved?: (person: StaffMember) => void) {
  const form = useFormSheet({
    fields: (person: StaffMember) => ({
      name: person.name,
      tier_id: person.tier_id ?? null,
      ...typedWages(person),
      factory_role: person.factory_role ?? person.role ?? 'worker',
      scope_group_ids: person.scope_group_ids?.map(String) ?? [],
      status: person.status || 'active',
    }),
    wrong: (fields) => ({ name: !fields.name.trim() && '请填写姓名', ...wrongInWages(fields) }),
    confirm: async ({ status }, person) =>
      status !== 'resigned' || person.status === 'resigned' || confirmed(removalQuestion(person)),
    body: (fields, person): StaffChanges => ({
      name: fields.name.trim(),
      role: fields.factory_role,
      groupId: person.group_id ?? null,
      // Sends wages only if the user can see them or has typed one, so that hidden wages aren't cleared.
      ...((person.salary_type || WAGE_FIELDS.some((field) => fields[field])) && wagesFromFields(fields)),
      status: fields.status,
      tier_id: fields.tier_id,
      scope_group_ids: fields.scope_group_ids.map(Number),
    }),
    change: (edit, options, { id }) =>
      staffApi.updateStaffAndTier(id, onlyIfChanged(edit, 'role', 'salary_type', 'hourly_rate'), options),
    outboxDomain: 'staff.update',
    exclusiveFields: WAGE_FIELDS,
    saved(response, { name }, person) {
      if (response?.invited) toast.info(INVITATION_TEXT)
      saved?.({ ...person, name: name ?? person.name })
    },
    done: '修改成功',
    failed: '修改失败',
  })

  /** Looks up the current wage tier, which may be missing from a roster cached on this device. */
  async function findTier({ id: user_id, factory_id }: StaffMember) {
    const bindings = readList<TierBinding>(
      await salaryRateApi.getBindings({ factory_id: factory_id || undefined, user_id }),
    )
    const tier_id = bindings.find(({ expired_at }) => !expired_at)?.tier_id
    if (tier_id && form.subject.id === user_id) form.follow({ tier_id })
  }
  return Object.assign(form, {
    edit(person: StaffMember) {
      form.open({ ...NO_TIME_WAGES, ...person })
      if (person.tier_id == null && person.status !== 'resigned')
        findTier(person).catch((failure) => console.warn('[staff] tier not read:', String(failure)))
    },
  })
}
