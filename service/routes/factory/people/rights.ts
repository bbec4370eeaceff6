/*
 * Serves the endpoints that list rights and the packs of positions, show what a person may do, and
 * change one person's rights. The catalogue is flattened once at load, and that list feeds the
 * catalogue endpoint, the check on incoming keys and the boss's pack. Both changing endpoints
 * fetch the editable member, hand the client's expected snapshot to `checkSnapshot`, parse the
 * body with `requestedGrants` and pass the result to `checkGrants` before `changeAccount` runs.
 * The fields that `checkGrants` returns must go into that same change, because they carry the team
 * limit.
 */
import { DUTIES } from '../../../../src/core/model/people/duties'
import { type Position, POSITIONS } from '../../../../src/core/model/people/positions'
import {
  CATALOGUE,
  type CatalogueEntry,
  type RightRow,
  type ScopeOptions,
} from '../../../../src/core/model/people/rights'
import type { EffectivePack, RolePack, ScopedGrant } from '../../../../src/core/model/people/staff'
import type { CapabilityGrant, CapabilitySnapshot } from '../../../../src/core/model/user'
import { isShopFloor } from '../../../../src/core/model/work/shopFloor'
import { type Account, type AccountFields, changeAccount, type Grant } from '../../../accounts'
import type { Api, ApiRequest } from '../../../api'
import type { Fields, AllFields } from '../../../database'
import { text } from '../../../fields'
import {
  needGrantableRights,
  keyOf,
  permissionsOf,
  type Right,
  rights,
  ROLE_PERMISSIONS,
  teamsOfRight,
} from '../../../permissions'
import { checkSnapshot, refuse } from '../../../refusal'
import { memberWithEditableRights, memberWithReadableRights, managedTeams } from '../base/managedPeople'
import { audit, ownRows } from '../base/shared'

/** The kind of access that a right gives, read from the end of its key. */
const actionOf = (key: string) =>
  /(read|view|review)$/.test(key)
    ? 'read'
    : key.endsWith('export')
      ? 'export'
      : /(manage|mgmt|settings)$/.test(key)
        ? 'manage'
        : 'write'
/**
 * A row without `within` counts as factory-wide, and one without `implies` implies nothing.
 * `payroll.review` gets the action `read`, while `leave.approve` fits no pattern and falls through
 * to `write`.
 */
const capabilities = Object.entries(CATALOGUE).flatMap(([module, keys]) =>
  Object.entries<RightRow>(keys).map(
    ([key, { within = 'factory', implies = [] }]): AllFields<CatalogueEntry> => ({
      key,
      module,
      action: actionOf(key),
      default_scope: within,
      implies,
    }),
  ),
)
/** The keys of all rights that can be granted to a person. Roles can also contain `ROLE_RIGHTS`. */
export const KNOWN_RIGHTS = new Set<string>(capabilities.map(({ key }) => key))

/** Rights that can be limited to some teams. Rights to stock can be limited to some warehouses. */
const WITHIN_TEAMS = rights(`
  attendance.read leave.approve report.read payroll.review factory.reports.view production.report.view`)

/** Whether the right supports this limit. With an unsupported limit, it would apply everywhere. */
function canLimit(request: ApiRequest, key: string, kind: string, id: number | null) {
  // Without an id only `self` is a valid limit, and only for rights whose catalogue scope is
  // `self`. A `group` or `warehouse` without an id has to fail here, since `requestedGrants` would
  // otherwise reduce it to a plain key that applies everywhere.
  if (id === null)
    return kind === 'self' && capabilities.some((entry) => entry.key === key && entry.default_scope === kind)
  // Stock rights return here, so they can't be limited to a team. Active status isn't asked for,
  // unlike in the list of scope options.
  if (key.startsWith('warehouse.'))
    return kind === 'warehouse' && ownRows(request, 'warehouse').some((warehouse) => warehouse.id === id)
  // Workshops are rows of `group` too, so both kinds are looked up in the same table.
  const isTeam = /^(group|workshop)$/.test(kind) && ownRows(request, 'group').some((group) => group.id === id)
  return WITHIN_TEAMS.some((right) => right === key) && isTeam
}

/** Former keys that people still enter. */
const FORMER: Record<string, Right | undefined> = { 'inventory.adjust': 'warehouse.adjust' }

/** Parses a right from a request. A plain key applies everywhere. */
function grantIn(item: unknown) {
  // `Object()` turns null or a number into an object, so a malformed item gives undefined fields
  // instead of throwing while it is destructured.
  const { key, scopeType, scopeId } = Object(typeof item === 'string' ? { key: item } : item) as Fields
  const name = text(key)
  // A missing `scopeId` becomes null, but text that isn't a number becomes NaN. NaN equals no id,
  // so `requestedGrants` refuses such a grant.
  return {
    key: FORMER[name] ?? name,
    scopeType: text(scopeType),
    scopeId: scopeId == null ? null : Number(scopeId),
  } satisfies AllFields<ScopedGrant>
}

/**
 * Parses the rights to grant. Rights that the person already holds are kept, even if they can't be granted
 * any more.
 */
function requestedGrants(request: ApiRequest, value: unknown, before: Grant[] = []): Grant[] {
  const held = recordsOf(before)
  // A missing list is refused too, so a caller for whom it is optional must pass `[]` itself.
  if (!Array.isArray(value)) return refuse('权限格式不正确')
  return value.map(grantIn).map(({ key, scopeType: scope_type, scopeId: scope_id }) => {
    // Only the key is compared here; the limit is checked separately below. A held key that has
    // left the catalogue therefore gets past this line.
    if (!KNOWN_RIGHTS.has(key) && !held.some((grant) => grant.key === key)) refuse(`无权授予：${key}`, 403)
    const isUnlimited = scope_id === null && ['', 'factory'].includes(scope_type)
    // A held limit must match in key, type and id. It then stays valid even if its team or
    // warehouse can no longer be found.
    const isHeld = held.some(
      (grant) => grant.key === key && grant.scope_type === scope_type && grant.scope_id === scope_id,
    )
    if (!isUnlimited && !isHeld && !canLimit(request, key, scope_type, scope_id))
      refuse(`授权范围不正确：${key}[${scope_type}${scope_id === null ? '' : `:${scope_id}`}]`)
    // For example, `{ key: 'report.read', scopeType: 'factory' }` becomes `'report.read'`, while a
    // limit to group 3 stays an object with `scope_id` 3.
    return scope_id === null ? key : { key, scope_type, scope_id }
  })
}

const recordsOf = (grants: Grant[]): Exclude<Grant, string>[] =>
  grants.map((grant) =>
    typeof grant === 'string' ? { key: grant, scope_type: null, scope_id: null } : grant,
  )

/** All rights of a person, and the scope of those granted personally. */
function snapshotOf(request: ApiRequest, member = request.user) {
  const permissions = permissionsOf(request.db, member)
  const personalKeys = new Set(member.permissions.map(keyOf))
  // Personal keys are taken out of the full list and added back as stored, so that their limits
  // survive. With `report.read` limited to group 3, the list holds that object and not the plain
  // key as well.
  const capability_snapshot: AllFields<Omit<CapabilitySnapshot, 'capabilities'>> = {
    factory_id: request.factoryId,
    role: member.factory_role,
    effective_capabilities: [...permissions.filter((key) => !personalKeys.has(key)), ...member.permissions],
    records: recordsOf(member.permissions),
    leads_teams_only: member.factory_role !== 'boss' && Boolean(member.scope_group_ids?.length),
    team_rights: WITHIN_TEAMS.filter((key) => teamsOfRight(request.db, member, key)),
  }
  return { permissions, capability_snapshot }
}

/**
 * One entry per warehouse if the user may read all stock, because the client looks for each warehouse here.
 */
function warehouseRecords(request: ApiRequest, permissions: string[]): AllFields<CapabilityGrant>[] {
  const isLimited = request.user.permissions.some(
    (grant) => typeof grant === 'object' && grant.key === 'warehouse.read',
  )
  // Limited grants are already among the user's own records, so adding every warehouse would hide
  // the limit from the client.
  if (isLimited || !permissions.includes('warehouse.read')) return []
  return ownRows(request, 'warehouse', { status: 'active' }).map(({ id }) => ({
    key: 'warehouse.read',
    scope_type: 'warehouse',
    scope_id: id,
  }))
}

function addCapabilityRoutes(api: Api) {
  api.get('/factory/permissions/effective', (request) => {
    const { permissions, capability_snapshot: snapshot } = snapshotOf(request)
    // These records replace those of the snapshot, so they must be spread after it.
    const records = [...recordsOf(request.user.permissions), ...warehouseRecords(request, permissions)]
    return { permissions, capability_snapshot: { ...snapshot, records } }
  })
  api.get('/factory/permissions/catalog', () => ({ capabilities }))
  api.get('/factory/permissions/scope-options', (request): ScopeOptions => {
    const named = (rows: { id: number; name: string }[]) => rows.map(({ id, name }) => ({ id, name }))
    const groups = ownRows(request, 'group')
    return {
      warehouse: named(ownRows(request, 'warehouse', { status: 'active' })),
      group: named(groups),
      workshop: named(groups.filter(({ parent_id }) => !parent_id)),
    }
  })
  api.get('/factory/permissions/:id', (request) => {
    return snapshotOf(request, memberWithReadableRights(request, request.id))
  })
  api.post('/factory/permissions/:id', (request) => {
    const member = memberWithEditableRights(request, request.id)
    // These are the same `records` that reading this member returns, so the client can send back
    // what it last saw.
    checkSnapshot({ records: recordsOf(member.permissions) }, request.body.expected_snapshot)
    const permissions = requestedGrants(request, request.body.permissions, member.permissions)
    const teamLimit = checkGrants(request, member, permissions, member.permissions)
    audit(request, '权限', `修改${member.nickname}的权限`)
    return snapshotOf(request, changeAccount(request.db, member.id, { permissions, ...teamLimit }))
  })
}

/**
 * Checks that the user may grant these rights, without storing them. If he manages only some teams, returns
 * fields that limit the member to the same teams.
 */
export function checkGrants(
  request: ApiRequest,
  member: Account,
  grants: Grant[],
  before: Grant[],
): Partial<AccountFields> {
  needGrantableRights(request, grants, before)
  const held = new Set(before.map(keyOf))
  const teams = managedTeams(request)
  // No set of teams means that the user isn't restricted to some. Keeping or dropping held keys
  // never changes the member's teams.
  if (!teams || grants.every((grant) => held.has(keyOf(grant)))) return {}
  const { scope_group_ids: scope = [], factory_role } = member
  // If the user manages teams 3 and 4, a member of 3 passes unchanged, but one of 3 and 9 is
  // refused below.
  if (scope.length && scope.every((id) => teams.has(id))) return {}
  if (scope.length || !isShopFloor(factory_role)) refuse('他管的不止您的班组，请老板来授予', 403)
  // Only shop-floor members without any team get here. They take over the user's teams, as the new
  // rights would otherwise reach beyond these.
  return { scope_group_ids: request.user.scope_group_ids }
}

/** Rights that can't be added for a single person. */
const PAYS_WAGES: string[] = rights('payroll.pay salary.settle')
/**
 * Roles can contain rights outside the catalogue, which are left out of the pack.
 */
const packKeys = (role: Position): string[] =>
  role === 'boss'
    ? capabilities.map(({ key }) => key)
    : ROLE_PERMISSIONS[role].filter((key) => KNOWN_RIGHTS.has(key))

/** A person's additions to and removals from his position's rights. */
const packAdjustments = ({ permissions, withheld = [] }: Account) => ({
  added: recordsOf(permissions).map(({ key, scope_type, scope_id }): AllFields<ScopedGrant> => ({
    key,
    scopeType: scope_type,
    scopeId: scope_id,
  })),
  removed: withheld,
})

function addPackRoutes(api: Api) {
  api.get('/factory/role-packs', () => {
    const packs = (Object.keys(POSITIONS) as Position[]).map((pack): AllFields<RolePack> => ({
      pack,
      title: POSITIONS[pack],
      name: POSITIONS[pack],
      desc: DUTIES[pack],
      capabilities: packKeys(pack),
      factory_roles: [pack],
    }))
    return { packs }
  })
  api.get('/factory/role-packs/effective/:id', (request): AllFields<EffectivePack> => {
    const member = memberWithReadableRights(request, request.id)
    const pack = member.factory_role ?? 'worker'
    return {
      pack,
      pack_capabilities: packKeys(pack),
      ...packAdjustments(member),
      effective: pack === 'boss' ? packKeys('boss') : permissionsOf(request.db, member),
    }
  })
  api.put('/factory/role-packs/individual/:id', (request) => {
    const member = memberWithEditableRights(request, request.id)
    if (member.factory_role === 'boss') refuse('老板的权限不能修改')
    // The same shape as `added` and `removed` in the effective pack, so both must change together.
    checkSnapshot(packAdjustments(member), request.body.expected_snapshot)
    // The request replaces both lists, so leaving out `added` or `removed` empties it.
    const permissions = requestedGrants(request, request.body.added ?? [], member.permissions)
    const held = member.permissions.map(keyOf)
    if (permissions.map(keyOf).some((key) => PAYS_WAGES.includes(key) && !held.includes(key)))
      refuse('工资发放类能力不得单独授予')
    const withheld = requestedGrants(request, request.body.removed ?? [], member.withheld).map(keyOf)
    // Rights no longer withheld come back to the person, so they are checked like new grants. If
    // `report.read` and `leave.approve` were withheld and only the first is sent, `leave.approve`
    // is restored.
    const restored = (member.withheld ?? []).filter((key) => !withheld.includes(key))
    const teamLimit = checkGrants(request, member, [...permissions, ...restored], member.permissions)
    changeAccount(request.db, member.id, { permissions, withheld, ...teamLimit })
    audit(request, '权限', `微调${member.nickname}的职位权限`)
    return { message: '已保存' }
  })
}

/** Endpoints for reading the rights of people and positions, and for changing those of one person. */
export function addRightsRoutes(api: Api) {
  addCapabilityRoutes(api)
  addPackRoutes(api)
}
