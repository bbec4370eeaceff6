import type { Account, FactoryRole } from './accounts'

/** What each role may do without being granted it in person. The boss may do everything. */
export const ROLE_PERMISSIONS: Record<Exclude<FactoryRole, 'boss'>, string[]> = {
  manager: ['member_mgmt', 'leave.approve', 'factory.reports.view'],
  admin: ['member_mgmt', 'factory.reports.view'],
  director: ['factory.reports.view'],
  finance: ['factory.reports.view'],
  inspector: [],
  warehouse: [],
  worker: [],
}

export function permissionsOf({ factory_role: role, permissions }: Account) {
  if (!role || role === 'boss') return permissions
  return [...new Set([...ROLE_PERMISSIONS[role], ...permissions])]
}

export const mayDo = (account: Account, right: string) =>
  account.factory_role === 'boss' || permissionsOf(account).includes(right)
