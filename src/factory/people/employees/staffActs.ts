import type { StaffMember } from '@/core/model/people/staff'
import type { Action } from '@/ui/overlays/ActionSheet.vue'

/** What can be done with somebody on the roster. */
export type StaffAct = 'edit' | 'transfer' | 'remove'

/** Whoever has left has no team to change, and the boss does not leave. */
export const actionsOf = ({ status, factory_role }: StaffMember): (Action & { key: StaffAct })[] => [
  { key: 'edit', label: '编辑', type: 'primary' },
  { key: 'transfer', label: '转移', disabled: status === 'resigned' },
  {
    key: 'remove',
    label: '移出',
    type: 'danger',
    disabled: status === 'resigned' || factory_role === 'boss',
  },
]

/** Who can be moved and removed along with others. */
export const isMovable = (person: StaffMember) => actionsOf(person).every(({ disabled }) => !disabled)
