import type { Account, FactoryRole, Grant } from './accounts'
import type { Database } from './database'
import { refuse } from './refusal'
import { BASIC_RIGHTS, type BasicRight, type Right, RIGHTS, words } from '../src/core/model/people/rights'
import { isShopFloor } from '../src/core/model/work/shopFloor'

export type { Right }

declare module './database' {
  interface Kinds {
    /** What was ticked for whole positions; a position that is missing has its pack. */
    basic_rights: { factory_id: number; matrix: Partial<Record<string, string[]>> }
  }
}

const WRITES = ['POST', 'PUT', 'PATCH', 'DELETE']

/** Every right with the addresses that it opens, as the table of rights writes them. */
const OPENED = (Object.keys(RIGHTS) as Right[]).flatMap((right) => {
  let methods: string[] = []
  return words(RIGHTS[right].addresses).flatMap((word) => {
    if (word.startsWith('/')) return [{ right, methods, path: word }]
    methods = word === 'WRITE' ? WRITES : [word]
    return []
  })
})
/** "/factory/sales/*" stands for itself and for what lies below it. */
const covers = (opened: string, path: string) =>
  opened === path || (opened.endsWith('/*') && `${path}/`.startsWith(opened.slice(0, -1)))

/** The rights of which one is needed to ask an address; none where every member may, or the boss alone. */
export const rightsTo = (method: string, path: string) => [
  ...new Set(
    OPENED.filter(({ methods, path: opened }) => methods.includes(method) && covers(opened, path)).map(
      ({ right }) => right,
    ),
  ),
]

export const isAboutOneself = (right: Right) => RIGHTS[right].within === 'self'

type Words<Text extends string> = Text extends `${infer Line}\n${infer Rest}`
  ? Words<Line> | Words<Rest>
  : Text extends `${infer Word} ${infer Rest}`
    ? Word | Words<Rest>
    : Text

/** The rights that a text names, parted by blanks; a word that is none doesn't compile. */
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

/** Whoever holds this may read what others earn. */
export const READS_WAGES: Right = 'payroll.review'

/** What each role may do without being granted it in person. The boss may do everything. */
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

export const keyOf = (grant: Grant) => (typeof grant === 'string' ? grant : grant.key)

/** What a team's people may do within it, as long as the team is switched to that. */
export const TEAM_RIGHTS = (Object.keys(RIGHTS) as Right[]).filter((key) => RIGHTS[key].within === 'group')

/** A right with those that it stands for, and those that come with it. */
function withOthers(key: string): string[] {
  const { means = [], implies = [] } = RIGHTS[key as Right] ?? {}
  return [key, ...means, ...implies]
}
const meaningsOf = (key: string) => RIGHTS[key as Right]?.means ?? [key]

const BASIC = Object.keys(BASIC_RIGHTS) as BasicRight[]

/** The basic rights of a position as long as nobody has ticked others for it. */
export const basicRightsOf = (role: FactoryRole) =>
  BASIC.filter(
    (key) =>
      role === 'boss' || meaningsOf(key).every((each) => ROLE_PERMISSIONS[role].includes(each as Right)),
  )

/** What a position brings: its pack, with what the factory has ticked otherwise for all who hold it. */
function packOf(db: Database, factory_id: number, role: Exclude<FactoryRole, 'boss'>): string[] {
  const { matrix } = db.first('basic_rights', { factory_id }) ?? {}
  const ticked = matrix?.[isShopFloor(role) ? 'worker' : role]
  if (!ticked) return ROLE_PERMISSIONS[role]
  const taken = BASIC.filter((key) => !ticked.includes(key)).flatMap(meaningsOf)
  return [...ROLE_PERMISSIONS[role].filter((key) => !taken.includes(key)), ...ticked.flatMap(meaningsOf)]
}

/**
 * The rights of a role of the factory's own making: the person's, or else the one that the team brings. On the shop floor,
 * team rights apply to the person's own team, unless the boss has assigned others.
 */
function ownRoleOf(db: Database, account: Account) {
  const { custom_role_id, factory_role, group_id, scope_group_ids, withheld = [] } = account
  const team = group_id ? db.get('group', group_id) : undefined
  const inTeam = (keys: string[]): Grant[] =>
    team ? keys.map((key) => ({ key, scope_type: 'group', scope_id: team.id })) : []
  const role = db.get('role', custom_role_id ?? team?.default_role_id ?? 0)
  const held = (role?.permissions ?? []).flatMap(withOthers).filter((key) => !withheld.includes(key))
  const isTeamRight = (key: string) => TEAM_RIGHTS.includes(key as Right)
  const ofRole =
    isShopFloor(factory_role) && !scope_group_ids?.length
      ? [...held.filter((key) => !isTeamRight(key)), ...inTeam(held.filter(isTeamRight))]
      : held
  return [...ofRole, ...(team?.scope_enabled ? inTeam(TEAM_RIGHTS) : [])]
}

/** All that is in force: by position, by a role, given in person and by the team. */
export function grantsOf(db: Database, account: Account): Grant[] {
  const { factory_id, factory_role: role, permissions, withheld = [] } = account
  if (!role || !factory_id) return []
  const pack = role === 'boss' ? [] : packOf(db, factory_id, role)
  // What holds in one warehouse or team brings nothing that would hold everywhere.
  const inPerson = permissions.flatMap((grant): Grant[] =>
    typeof grant === 'string' ? withOthers(grant) : [grant],
  )
  return [...pack.filter((key) => !withheld.includes(key)), ...inPerson, ...ownRoleOf(db, account)]
}

export const permissionsOf = (db: Database, account: Account) => [
  ...new Set(grantsOf(db, account).map(keyOf)),
]

/** Whether somebody holds one of these rights. */
export function mayDo(db: Database, account: Account, ...rights: Right[]) {
  if (account.factory_role === 'boss') return true
  const held = permissionsOf(db, account)
  return rights.some((right) => held.includes(right))
}

/** The teams to which a right is limited; undefined: it holds wherever the person is in charge. */
export function teamsOfRight(db: Database, account: Account, right: Right) {
  const held = grantsOf(db, account).filter((grant) => keyOf(grant) === right)
  const teams = held.map((grant) =>
    typeof grant === 'object' && /^(group|workshop)$/.test(grant.scope_type ?? '') ? grant.scope_id : null,
  )
  return held.length && teams.every((id) => id !== null) ? (teams as number[]) : undefined
}

const limitOf = (grant: Grant) => (typeof grant === 'object' ? grant.scope_id : null)
/** Whether one grant allows all that another does. */
const includes = (wide: Grant, grant: Grant) =>
  keyOf(wide) === keyOf(grant) && (limitOf(wide) === null || limitOf(wide) === limitOf(grant))

/** What somebody holds of a right, as widely as it holds: named warehouses limit what comes with a position. */
function heldOf(db: Database, account: Account, key: string) {
  const named = account.permissions.filter((grant) => keyOf(grant) === key && limitOf(grant) !== null)
  return key.startsWith('warehouse.') && named.length
    ? named
    : grantsOf(db, account).filter((grant) => keyOf(grant) === key)
}

/** In place of the words of a role the rights that they stand for. */
const expandRoleGrants = (grants: Grant[]) =>
  grants.flatMap((grant): Grant[] => (typeof grant === 'string' ? [...meaningsOf(grant)] : [grant]))

/** Nobody hands on a right that he does not hold himself, or not as widely; what was there before is no gift. */
export function needGrantableRights(
  { db, user }: { db: Database; user: Account },
  grants: Grant[],
  before: Grant[] = [],
) {
  if (user.factory_role === 'boss') return
  const beyond = expandRoleGrants(grants).find(
    (grant) =>
      ![...expandRoleGrants(before), ...heldOf(db, user, keyOf(grant))].some((held) => includes(held, grant)),
  )
  if (beyond) refuse(`无权授予：${keyOf(beyond)}`, 403)
}

/** A right over others that somebody holds and the asker doesn't, or not as widely. */
export function rightLackedByAsker({ db, user }: { db: Database; user: Account }, person: Account) {
  const limitsOf = (account: Account, key: string) => heldOf(db, account, key).map(limitOf)
  return permissionsOf(db, person)
    .flatMap(meaningsOf)
    .filter((key) => RIGHTS[key as Right]?.within !== 'self')
    .find((key) => {
      const own = limitsOf(user, key)
      return !own.length || (!own.includes(null) && limitsOf(person, key).includes(null))
    })
}
