import type { Account, FactoryRole, Grant } from './accounts'
import type { Database } from './database'
import { refuse } from './refusal'
import {
  BASIC_RIGHTS,
  type BasicRight,
  type Right,
  RIGHTS,
  splitWords,
} from '../src/core/model/people/rights'
import { isShopFloor } from '../src/core/model/work/shopFloor'

export type { Right }

declare module './database' {
  interface Kinds {
    /**
     * The basic rights that a factory chose for whole positions. Missing positions have their default rights.
     */
    basic_rights: { factory_id: number; matrix: Partial<Record<string, string[]>> }
  }
}

const WRITES = ['POST', 'PUT', 'PATCH', 'DELETE']

/** The requests that each right permits, from the table of rights. */
const PERMITTED_REQUESTS = (Object.keys(RIGHTS) as Right[]).flatMap((right) => {
  let methods: string[] = []
  return splitWords(RIGHTS[right].addresses).flatMap((word) => {
    if (word.startsWith('/')) return [{ right, methods, path: word }]
    methods = word === 'WRITE' ? WRITES : [word]
    return []
  })
})
/** Whether a path of the table covers the given one: "/factory/sales/*" also covers "/factory/sales". */
const covers = (pattern: string, path: string) =>
  pattern === path || (pattern.endsWith('/*') && `${path}/`.startsWith(pattern.slice(0, -1)))

/**
 * The rights of which a user needs one for a request. Empty if every member may send it, or only the boss,
 * which the handler then checks.
 */
export const rightsTo = (method: string, path: string) => [
  ...new Set(
    PERMITTED_REQUESTS.filter(
      ({ methods, path: pattern }) => methods.includes(method) && covers(pattern, path),
    ).map(({ right }) => right),
  ),
]

/** Whether a right concerns only the user's own data. */
export const isAboutOneself = (right: Right) => RIGHTS[right].within === 'self'

type Words<Text extends string> = Text extends `${infer Line}\n${infer Rest}`
  ? Words<Line> | Words<Rest>
  : Text extends `${infer Word} ${infer Rest}`
    ? Word | Words<Rest>
    : Text

/** The rights in a text, separated by white space. Words that aren't rights fail the types. */
export const rights = <Text extends string>(text: [Words<Text>] extends [Right | ''] ? Text : never) =>
  text.trim().split(/\s+/) as Right[]

const EVERYONE = rights(`
  production.submit production.self.read salary.view report.submit report.self.read
  can_edit_records can_delete_records invite_staff`)
const REPORTS = rights('factory.reports.view reports-center.view production.report.view')
const TRADE = rights(`
  purchase.read purchase.create purchase.report.view supplier.read supplier.create supplier.update
  sales.read sales.create sales.report.view customer.read customer.create customer.update`)
const QUALITY = rights('quality.read quality.check.create quality.result.submit quality.defect.create')

/** The right to see other people's wages. */
export const READS_WAGES: Right = 'payroll.review'

/** The default rights of each role. The boss has all rights. */
export const ROLE_PERMISSIONS: Record<Exclude<FactoryRole, 'boss'>, Right[]> = {
  manager: [
    ...EVERYONE,
    ...REPORTS,
    ...TRADE,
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
      member.read member_mgmt staff.add staff.edit staff.transfer attendance.read role.manage permission.manage
      settings.read setting.manage factory.settings product.read product.manage`),
  ],
  finance: [
    ...EVERYONE,
    ...REPORTS,
    ...TRADE,
    ...rights(`
      finance.report.view finance.manage profit.report.view inventory.report.view report.export
      salary.confirm salary.settle salary.export product.read price.read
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

/** The right that a grant gives, without the team or warehouse to which it's limited. */
export const keyOf = (grant: Grant) => (typeof grant === 'string' ? grant : grant.key)

/** The rights that a team's members have within the team, if this is switched on for it. */
export const TEAM_RIGHTS = (Object.keys(RIGHTS) as Right[]).filter((key) => RIGHTS[key].within === 'group')

/** A right, the rights for which it is another name (`means`), and those that it includes (`implies`). */
function withIncludedRights(key: string): string[] {
  const { means = [], implies = [] } = RIGHTS[key as Right] ?? {}
  return [key, ...means, ...implies]
}
const meaningsOf = (key: string) => RIGHTS[key as Right]?.means ?? [key]

const BASIC = Object.keys(BASIC_RIGHTS) as BasicRight[]

/** The basic rights of a position by default. */
export const basicRightsOf = (role: FactoryRole) =>
  BASIC.filter(
    (key) =>
      role === 'boss' || meaningsOf(key).every((each) => ROLE_PERMISSIONS[role].includes(each as Right)),
  )

/** The rights of a position: its default rights, changed by what the factory chose for the position. */
function positionRights(db: Database, factory_id: number, role: Exclude<FactoryRole, 'boss'>): string[] {
  const { matrix } = db.first('basic_rights', { factory_id }) ?? {}
  const ticked = matrix?.[isShopFloor(role) ? 'worker' : role]
  if (!ticked) return ROLE_PERMISSIONS[role]
  const removed = BASIC.filter((key) => !ticked.includes(key)).flatMap(meaningsOf)
  return [...ROLE_PERMISSIONS[role].filter((key) => !removed.includes(key)), ...ticked.flatMap(meaningsOf)]
}

/**
 * The rights that a role with these rights gives only within teams. A role with attendance but without factory
 * reports is a team leader's: it shows output and staff of his teams only. If it also allows changes to staff,
 * it shows all staff.
 */
function teamRightsIn(keys: string[]): string[] {
  if (!keys.includes('attendance.read') || keys.includes('factory.reports.view')) return TEAM_RIGHTS
  const changesStaff = keys.some((key) => RIGHTS[key as Right]?.implies?.includes('member.read'))
  return [...TEAM_RIGHTS, 'production.report.view', ...(changesStaff ? [] : ['member.read'])]
}

/**
 * The rights from a role that the factory has defined: the person's role, or else the default role of the
 * team. On the shop floor, team rights apply only to the teams that the boss has assigned to the person, or
 * else to his own.
 */
function roleRights(db: Database, account: Account) {
  const { custom_role_id, factory_role, group_id, scope_group_ids = [], withheld = [] } = account
  const team = group_id ? db.get('group', group_id) : undefined
  const ownTeam = team ? [team.id] : []
  const within = (teams: number[], keys: string[]) =>
    keys.flatMap((key) => teams.map((scope_id): Grant => ({ key, scope_type: 'group', scope_id })))
  const role = db.get('role', custom_role_id ?? team?.default_role_id ?? 0)
  const ofRole = (role?.permissions ?? []).flatMap(withIncludedRights)
  const teamRights = isShopFloor(factory_role) ? teamRightsIn(ofRole) : []
  const held = ofRole.filter((key) => !withheld.includes(key))
  return [
    ...held.filter((key) => !teamRights.includes(key)),
    ...within(
      scope_group_ids.length ? scope_group_ids : ownTeam,
      held.filter((key) => teamRights.includes(key)),
    ),
    ...(team?.scope_enabled ? within(ownTeam, TEAM_RIGHTS) : []),
  ]
}

/**
 * All rights granted to a person: by the position, the role and the team, and personally. The boss needs no
 * grants, so his list doesn't show what he may do.
 */
export function grantsOf(db: Database, account: Account): Grant[] {
  const { factory_id, factory_role: role, permissions, withheld = [] } = account
  if (!role || !factory_id) return []
  const ofPosition = role === 'boss' ? [] : positionRights(db, factory_id, role)
  // A right for one warehouse or team doesn't include other rights, because they would apply everywhere.
  const personal = permissions.flatMap((grant): Grant[] =>
    typeof grant === 'string' ? withIncludedRights(grant) : [grant],
  )
  return [...ofPosition.filter((key) => !withheld.includes(key)), ...personal, ...roleRights(db, account)]
}

/**
 * All rights granted to a person, also those for a single team or warehouse, without naming it. For the boss,
 * use `mayDo`.
 */
export const permissionsOf = (db: Database, account: Account) => [
  ...new Set(grantsOf(db, account).map(keyOf)),
]

/** Whether the person has at least one of these rights. The boss has all of them. */
export function mayDo(db: Database, account: Account, ...rights: Right[]) {
  if (account.factory_role === 'boss') return true
  const held = permissionsOf(db, account)
  return rights.some((right) => held.includes(right))
}

/**
 * The teams to which a person's right is limited; undefined if it applies to all people they manage, or if
 * the person lacks it.
 */
export function teamsOfRight(db: Database, account: Account, right: Right) {
  const held = grantsOf(db, account).filter((grant) => keyOf(grant) === right)
  const teams = held.map((grant) =>
    typeof grant === 'object' && /^(group|workshop)$/.test(grant.scope_type ?? '') ? grant.scope_id : null,
  )
  return held.length && teams.every((id) => id !== null) ? (teams as number[]) : undefined
}

const limitOf = (grant: Grant) => (typeof grant === 'object' ? grant.scope_id : null)
/** Whether the first grant includes the second. */
const includes = (wide: Grant, grant: Grant) =>
  keyOf(wide) === keyOf(grant) && (limitOf(wide) === null || limitOf(wide) === limitOf(grant))

/** A person's grants of one right. Grants for single warehouses replace the general right of the position. */
function heldOf(db: Database, account: Account, key: string) {
  const named = account.permissions.filter((grant) => keyOf(grant) === key && limitOf(grant) !== null)
  return key.startsWith('warehouse.') && named.length
    ? named
    : grantsOf(db, account).filter((grant) => keyOf(grant) === key)
}

/** Replaces rights that are other names for rights of the catalogue (`means`) by the latter. */
const expandRoleGrants = (grants: Grant[]) =>
  grants.flatMap((grant): Grant[] => (typeof grant === 'string' ? [...meaningsOf(grant)] : [grant]))

/**
 * Refuses to grant a right that the user lacks, or has only for other or fewer teams or warehouses. Rights
 * that the person had `before` are accepted.
 */
export function needGrantableRights(
  { db, user }: { db: Database; user: Account },
  grants: Grant[],
  before: Grant[] = [],
) {
  if (user.factory_role === 'boss') return
  const missing = expandRoleGrants(grants).find(
    (grant) =>
      ![...expandRoleGrants(before), ...heldOf(db, user, keyOf(grant))].some((held) => includes(held, grant)),
  )
  if (missing) refuse(`无权授予：${keyOf(missing)}`, 403)
}

/**
 * The key of a right over others that the person has, and that the user lacks or has only for single teams or
 * warehouses; undefined if there is none. Neither of them may be a boss, who has no grants.
 */
export function rightLackedByUser({ db, user }: { db: Database; user: Account }, person: Account) {
  const limitsOf = (account: Account, key: string) => heldOf(db, account, key).map(limitOf)
  return permissionsOf(db, person)
    .flatMap(meaningsOf)
    .filter((key) => RIGHTS[key as Right]?.within !== 'self')
    .find((key) => {
      const own = limitsOf(user, key)
      return !own.length || (!own.includes(null) && limitsOf(person, key).includes(null))
    })
}
