import { ref } from 'vue'
import { staffApi } from '@/core/api/factory/people'
import type { StaffMember } from '@/core/model/people/staff'
import { confirmed } from '@/ui/forms/ask'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { toast } from '@/ui/overlays/toast'

interface Team {
  id: number
  name: string
}

/**
 * Lends a person to another team: the user first chooses the target team, then finds the person in the org
 * chart, and confirms.
 */
export function useLending(lent: (person: StaffMember, to: Team) => void) {
  const target = ref<Team>()
  const { busy, submit } = useSubmit()
  const key = useWriteKey()

  /** Returns whether the transfer was saved, or queued until there is a connection. */
  async function lend(person: StaffMember, from: string) {
    const to = target.value
    if (!to) return false
    const end = await submit({
      confirm: () =>
        confirmed({
          title: '确认借调',
          message: `将「${person.name}」从「${from}」借调到「${to.name}」？\n调入后须绑定薪资档位，集体报工才按单价计薪。`,
          confirm: '确认借调',
        }),
      body: () => ({ id: person.id, toGroupId: to.id }),
      key,
      send: ({ id, toGroupId }, options) => staffApi.transferStaff(id, { toGroupId }, options),
      close: () => (target.value = undefined),
      saved() {
        toast.success(`已借调 ${person.name} 到「${to.name}」`)
        lent(person, to)
      },
      failed: '借调失败',
    })
    return end === 'saved' || end === 'kept'
  }
  return { target, busy, lend }
}
