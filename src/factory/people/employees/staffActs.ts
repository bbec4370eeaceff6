import type { Right } from '@/core/model/people/rights'
import type { StaffMember } from '@/core/model/people/staff'
import { useUserStore } from '@/core/stores/user'
import type { Action } from '@/ui/overlays/ActionSheet.vue'

/** Actions on an employee in the roster. */
export type StaffAct = 'edit' | 'transfer' | 'remove'

const NEEDED: Record<StaffAct, Right[]> = {
  edit: ['staff.edit', 'member_mgmt'],
  transfer: ['staff.transfer', 'member_mgmt'],
  remove: ['staff.delete'],
}

/**
 * Roster actions that the user has the rights for. Former employees can't be transferred or removed, and the
 * boss can't be removed: these actions are disabled.
 */
export const actionsOf = (person: StaffMember) =>
  allActs(person).filter(({ key }) => NEEDED[key].some(useUserStore().hasPermission))

const allActs = ({ status, factory_role }: StaffMember): (Action & { key: StaffAct })[] => [
  { key: 'edit', label: '编辑', type: 'primary' },
  { key: 'transfer', label: '转移', disabled: status === 'resigned' },
  {
    key: 'remove',
    label: '移出',
    type: 'danger',
    disabled: status === 'resigned' || factory_role === 'boss',
  },
]

/** Whether a person can be ticked for batch actions: only if the user may do all three actions with them. */
export const isSelectable = (person: StaffMember) => {
  const acts = actionsOf(person)
  return acts.length === 3 && acts.every(({ disabled }) => !disabled)
}
