import { formatMoney } from '@/core/format/money'
import { wageOf } from '@/core/model/pay/agreedWage'
import { positionName } from '@/core/model/people/positions'
import type { StaffMember } from '@/core/model/people/staff'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

/** The name of a position, or its code if it has none. */
const roleLabel = (code?: string | null) => positionName(code) ?? (code || '未知')

export const EMPLOYMENT_STATES: StatusTable = { active: ['在职', 'good'], resigned: ['已离职'] }
/** The label of an employment state; an unknown code itself, or "未知" without a code. */
export const statusLabel = (code?: string | null) => (code ? (EMPLOYMENT_STATES[code]?.[0] ?? code) : '未知')

/** The name of the person's position; an unknown code itself, or "未知" without a code. */
export const roleOf = ({ factory_role, role }: StaffMember) => roleLabel(factory_role || role)
/** The name of the team, or "未分组". */
export const teamOf = ({ group_name }: StaffMember) => group_name || '未分组'

/** The agreed time wage with its period; empty for people who are paid by the piece only. */
export function payOf(person: StaffMember) {
  const wage = wageOf(person)
  return wage ? formatMoney(wage.yuan) + wage.per : ''
}
