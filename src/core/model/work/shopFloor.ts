import type { Right } from '../people/rights'

/** Including older codes for team leaders. */
const SHOP_FLOOR_ROLES = ['worker', 'leader', 'team_leader', 'group_leader', 'foreman', 'supervisor']

/** Whether this is the role of a worker, team leader or workshop supervisor; false without a role. */
export const isShopFloor = (role: string | null | undefined) => SHOP_FLOOR_ROLES.includes(role ?? '')

/** The rights to enter output for other people; one of them is enough. */
export const ENTERS_FOR_OTHERS: Right[] = ['member_mgmt', 'payroll.adjust']
