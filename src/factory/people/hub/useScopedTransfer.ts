/*
 * Describes the form that moves one person to a chosen team, which must be picked before sending,
 * and builds its own write key.
 */
import { staffApi } from '@/core/api/factory/people'
import type { StaffMember } from '@/core/model/people/staff'
import { useFormSheet } from '@/ui/forms/useFormSheet'

/** Form that moves a person between the teams of a manager. */
export function useScopedTransfer() {
  const form = useFormSheet({
    fields: (_person: StaffMember) => ({ toGroupId: undefined as number | undefined }),
    wrong: ({ toGroupId }) => ({ toGroupId: !toGroupId && '请选择目标班组' }),
    body: ({ toGroupId }) => ({ toGroupId: Number(toGroupId) }),
    send: (body, options, { id }) => staffApi.transferStaff(id, body, options),
    done: '调班成功',
    failed: '调班失败',
    // Runs after `form` is assigned, so it can read the subject. The written return type keeps the
    // inference of `form` from becoming circular.
    makeKey: (): string =>
      `staff-transfer:${form.subject.id}:${Date.now()}:${Math.random().toString(36).slice(2)}`,
  })
  return form
}
