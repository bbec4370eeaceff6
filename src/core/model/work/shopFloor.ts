import type { Right } from '../people/rights'

/** Whoever makes things, or leads those who do: a team leader reports as every worker does. */
const SHOP_FLOOR = ['worker', 'leader', 'team_leader', 'group_leader', 'foreman', 'supervisor']

export const isShopFloor = (role: string | null | undefined) => SHOP_FLOOR.includes(role ?? '')

/** Whoever holds one of these enters what others made, which pays them. */
export const ENTERS_FOR_OTHERS: Right[] = ['member_mgmt', 'payroll.adjust']
