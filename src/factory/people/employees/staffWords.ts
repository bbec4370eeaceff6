import { formatMoney } from '@/core/format/money'
import { wageOf } from '@/core/model/pay/agreedWage'
import type { StaffMember } from '@/core/model/people/staff'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

/** What a role is called on the roster. */
const ROLES: Record<string, string> = {
  worker: '生产工人',
  leader: '组长',
  team_leader: '组长',
  group_leader: '组长',
  foreman: '组长',
  supervisor: '车间主任',
  manager: '厂长',
  director: '厂长',
  warehouse: '仓管员',
  inspector: '质检员',
  finance: '财务',
  admin: '管理员',
  administrator: '管理员',
  boss: '老板',
}
export const roleLabel = (code?: string | null) => (code ? (ROLES[code] ?? code) : '未知')

export const STATES: StatusTable = { active: ['在职', 'good'], resigned: ['已离职'] }
export const statusLabel = (code?: string | null) => (code ? (STATES[code]?.[0] ?? code) : '未知')

export const roleOf = ({ factory_role, role }: StaffMember) => roleLabel(factory_role || role)
export const teamOf = ({ group_name }: StaffMember) => group_name || '未分组'

/** What was agreed with the person; nothing for who is paid by the piece alone. */
export function payOf(person: StaffMember) {
  const wage = wageOf(person)
  return wage ? formatMoney(wage.yuan) + wage.per : ''
}
