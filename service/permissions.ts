import type { Account, FactoryRole, Grant } from './accounts'
import type { Database } from './database'
import type { Right } from '../src/core/model/rights'

export type { Right }

type Words<Text extends string> = Text extends `${infer Line}\n${infer Rest}`
  ? Words<Line> | Words<Rest>
  : Text extends `${infer Word} ${infer Rest}`
    ? Word | Words<Rest>
    : Text

/** The rights that a text names, parted by blanks; a word that is none doesn't compile. */
export const rights = <Text extends string>(text: [Words<Text>] extends [Right | ''] ? Text : never) =>
  text.trim().split(/\s+/) as Right[]

const EVERYONE = rights('production.submit production.self.read salary.view report.submit report.self.read')
const REPORTS = rights('factory.reports.view reports-center.view production.report.view')
const TRADE = rights(`
  purchase.read purchase.create purchase.report.view supplier.read supplier.create supplier.update
  sales.read sales.create sales.report.view customer.read customer.create customer.update`)
const QUALITY = rights('quality.read quality.check.create quality.result.submit quality.defect.create')

/** Whoever holds this may read what others earn. */
export const READS_WAGES: Right = 'payroll.review'

/** What each role may do without being granted it in person. The boss may do everything. */
export const ROLE_PERMISSIONS: Record<Exclude<FactoryRole, 'boss'>, Right[]> = {
  manager: [
    ...EVERYONE,
    ...REPORTS,
    ...rights(`
      member.read member_mgmt staff.transfer attendance.read leave.approve report.read report.assign
      product.read price.read quality.read payroll.review payroll.approve payroll.pay`),
  ],
  director: [
    ...EVERYONE,
    ...REPORTS,
    ...TRADE,
    ...QUALITY,
    ...rights(`
      member.read attendance.read report.read report.assign warehouse.read product.read price.read
      payroll.review payroll.approve payroll.pay`),
  ],
  admin: [
    ...EVERYONE,
    ...REPORTS,
    ...rights(`
      member.read member_mgmt staff.add staff.edit staff.transfer attendance.read settings.read
      product.read product.manage`),
  ],
  finance: [
    ...EVERYONE,
    ...REPORTS,
    ...TRADE,
    ...rights(`
      finance.report.view finance.manage profit.report.view inventory.report.view report.export
      salary.generate salary.confirm salary.settle salary.export product.read price.read
      payroll.review payroll.approve payroll.pay payroll.adjust payroll.lock payroll.unlock payroll.reverse`),
  ],
  inspector: [...EVERYONE, ...QUALITY, 'product.read'],
  warehouse: [
    ...EVERYONE,
    ...rights(`
      warehouse.read warehouse.adjust warehouse.transfer inventory.report.view purchase.read product.read`),
  ],
  supervisor: EVERYONE,
  leader: EVERYONE,
  worker: EVERYONE,
}

export const keyOf = (grant: Grant) => (typeof grant === 'string' ? grant : grant.key)

/** The keys in force: those of the role, of a role of the factory's own making, and those given in person. */
export function permissionsOf(db: Database, account: Account) {
  const { factory_role: role, permissions, withheld = [], custom_role_id } = account
  if (!role || !account.factory_id) return []
  const own = custom_role_id ? db.get('role', custom_role_id) : undefined
  const ofRole = [...(role === 'boss' ? [] : ROLE_PERMISSIONS[role]), ...(own?.permissions ?? [])]
  return [...new Set([...ofRole.filter((key) => !withheld.includes(key)), ...permissions.map(keyOf)])]
}

export const mayDo = (db: Database, account: Account, right: Right) =>
  account.factory_role === 'boss' || permissionsOf(db, account).includes(right)
