/*
 * Registers the endpoints that define a factory's roles, give them to people, limit people to
 * teams and let the boss edit the basic rights of positions. A role is a row with permission keys.
 * An account refers to it by custom_role_id and a team by default_role_id, and the team's role
 * counts when the account has none. Handlers look up the rows concerned and check what the
 * requester may grant before they write, so a refusal leaves the data as it was.
 */
import type { FactoryRole, RoleFields } from '../../../../src/core/model/people/staff'
import { BASIC_RIGHTS, ROLE_RIGHTS } from '../../../../src/core/model/people/rights'
import { changeAccount } from '../../../accounts'
import type { Api, ApiRequest } from '../../../api'
import type { Database, StoredForm } from '../../../database'
import { flag, text, textsOf } from '../../../fields'
import {
  basicRightsOf,
  needGrantableRights,
  grantsOf,
  type Right,
  rights,
  TEAM_RIGHTS,
} from '../../../permissions'
import { refuse } from '../../../refusal'
import { resource } from '../../../resource'
import {
  memberWithEditableRights,
  memberWithReadableRights,
  needManagedTeam,
  managedTeams,
} from '../base/managedPeople'
import { idsOf, needBoss, ownRow, ownRows } from '../base/shared'
import { checkGrants, KNOWN_RIGHTS } from './rights'

/**
 * Adds the role table to the database's type map, so that calls such as db.insert('role', …) are
 * checked against Role. It has no effect at run time.
 */
declare module '../../../database' {
  interface Kinds {
    role: StoredForm<RoleFields & Omit<FactoryRole, 'id'>, Role>
  }
}

/**
 * What is stored for a role. is_system is 1 for presets and 0 for roles created through the
 * endpoint.
 */
type Role = {
  name: string
  permissions: string[]
  description: string
  is_system: number
  tarvik_permissions: string[]
}

/** The roles that every factory starts with. */
const PRESETS: [name: string, description: string, permissions: Right[]][] = [
  [
    '班组长',
    '带班组，管考勤、请假和本组产量',
    rights('attendance attendance_approve production member_view leave_approve member.read leave.approve'),
  ],
  [
    '质检员',
    '检验产品，登记次品和废品',
    rights(`attendance production notify
      quality.read quality.check.create quality.result.submit quality.defect.create`),
  ],
  [
    '仓管员',
    '负责仓库查看、库存调整和盘点',
    rights('attendance inventory warehouse.read warehouse.adjust warehouse.transfer product.read'),
  ],
  [
    '统计员',
    '核对产量，导出报表',
    rights('attendance production report export product.read production.report.view report.export'),
  ],
]
/**
 * Doesn't look for existing roles itself, so call it once for each factory. The value 1 in
 * is_system is what later keeps these rows from being deleted and puts them first in the list.
 */
export function insertPresetRoles(db: Database, factory_id: number) {
  for (const [name, description, permissions] of PRESETS)
    db.insert('role', { factory_id, name, description, permissions, tarvik_permissions: [], is_system: 1 })
}

/** The positions whose basic rights the boss can change. */
const EDITABLE_POSITIONS = ['worker', 'manager', 'inspector', 'warehouse', 'finance', 'boss'] as const

function addBasicRightsRoutes(api: Api) {
  // The stored matrix is spread last, so a position saved there replaces its default and a
  // position missing from it keeps the default. Without a stored row, spreading undefined adds
  // nothing.
  const matrixOf = (request: ApiRequest) => ({
    ...Object.fromEntries(EDITABLE_POSITIONS.map((role) => [role, basicRightsOf(role)])),
    ...ownRows(request, 'basic_rights')[0]?.matrix,
  })
  api.get('/permissions', (request) => {
    needBoss(request)
    return { matrix: matrixOf(request) }
  })
  api.put('/permissions/:role', (request) => {
    needBoss(request)
    const role =
      EDITABLE_POSITIONS.find((each) => each === request.params.role) ?? refuse('没有这个职位', 404)
    const requestedKeys = Array.isArray(request.body.perm_keys)
      ? request.body.perm_keys
      : refuse('权限格式不正确')
    // Filtering the known keys, and not the requested ones, drops unknown keys and duplicates
    // without an error. The whole matrix is saved, so the first change also stores the current
    // defaults of the other positions, and the stored copy counts for them from then on.
    const matrix = {
      ...matrixOf(request),
      [role]: Object.keys(BASIC_RIGHTS).filter((key) => requestedKeys.includes(key)),
    }
    const stored = ownRows(request, 'basic_rights')[0]
    if (stored) request.db.change('basic_rights', stored.id, { matrix })
    else request.db.insert('basic_rights', { factory_id: request.factoryId, matrix })
    return { matrix }
  })
}

/** Endpoints that assign roles to people and limit them to teams. */
function addHolderRoutes(api: Api) {
  api.put('/factory/roles/users/:id', (request) => {
    const member = memberWithEditableRights(request, request.id)
    // An empty role_id, such as null, takes his own role away.
    const role = request.body.role_id
      ? ownRow(request, 'role', request.body.role_id, '角色不存在')
      : undefined
    // Without a role of his own, he gets that of his team.
    const ofTeam = request.db.get('group', member.group_id ?? 0)?.default_role_id
    const next = role ?? request.db.get('role', ofTeam ?? 0)
    // Compares the rights he will have with those he has now, so it must run before the account
    // changes. The result may add fields to the same change; without a next role there is nothing
    // to add.
    const teamLimit = next && checkGrants(request, member, next.permissions, grantsOf(request.db, member))
    // The team's role isn't copied to the account, so he follows the team if its default role
    // changes later.
    changeAccount(request.db, member.id, { custom_role_id: role?.id ?? null, ...teamLimit })
    return { user_id: member.id, role_id: role?.id ?? null }
  })
  // group_ids repeats the given ids, while list has only those that match a team of the factory,
  // so the two can differ.
  const scopes = (request: ApiRequest, ids: number[]) => ({
    group_ids: ids,
    list: ownRows(request, 'group')
      .filter(({ id }) => ids.includes(id))
      .map(({ id, name }) => ({ id, name })),
  })
  api.get('/factory/roles/users/:id/scopes', (request) => {
    return scopes(request, memberWithReadableRights(request, request.id).scope_group_ids ?? [])
  })
  api.put('/factory/roles/users/:id/scopes', (request) => {
    const scope_group_ids = idsOf(request.body.group_ids).map(
      (id) => ownRow(request, 'group', id, '班组不存在').id,
    )
    const member = memberWithEditableRights(request, request.id)
    // No teams means the whole factory, which only those who manage all of it may assign.
    const teams = managedTeams(request)
    // For a manager of teams 3 and 5, [3] passes and [3, 8] is refused. The length needs its own
    // check because every() is true for an empty list.
    if (teams && !(scope_group_ids.length && scope_group_ids.every((id) => teams.has(id))))
      refuse('只能交给他您自己管理的班组', 403)
    changeAccount(request.db, member.id, { scope_group_ids })
    return scopes(request, scope_group_ids)
  })
  api.put('/factory/roles/groups/:id/scope-members', (request) => {
    const { id } = ownRow(request, 'group', request.id, '班组不存在')
    needManagedTeam(request, id)
    const within = TEAM_RIGHTS.map((key) => ({ key, scope_type: 'group', scope_id: id }))
    needGrantableRights(request, within)
    return request.db.change('group', id, { scope_enabled: flag(request.body.enabled) ? 1 : 0 })
  })
}

/** Endpoints for the factory's roles, their assignment, and the basic rights of positions such as manager. */
export function addRoleRoutes(api: Api) {
  addBasicRightsRoutes(api)
  addHolderRoutes(api)
  api.get('/factory/roles', (request) => {
    const roles = ownRows(request, 'role')
    // Presets come first, since 1 - 0 is positive when b is the preset; equal kinds are sorted by
    // id.
    return roles.sort((a, b) => Number(b.is_system) - Number(a.is_system) || a.id - b.id)
  })
  resource(api, '/factory/roles', 'role', {
    check(fields, request, before): Role {
      const name = text(fields.name, 'role') || refuse('名称必填')
      // An unchanged name isn't looked up, because the role would find itself.
      if (name !== before?.name && ownRows(request, 'role', { name }).length) refuse(`已有角色「${name}」`)
      const permissions = textsOf(fields.permissions)
      needGrantableRights(request, permissions, before?.permissions)
      // Removing a right from the role takes it from everyone who has the role.
      needGrantableRights(request, before?.permissions ?? [], permissions)
      // A key in neither list passes if the role already has it, so a role with such a key can
      // still be edited. Object.hasOwn keeps inherited names such as toString from counting as
      // rights.
      const unknownKey = permissions.find(
        (key) =>
          !KNOWN_RIGHTS.has(key) && !Object.hasOwn(ROLE_RIGHTS, key) && !before?.permissions.includes(key),
      )
      if (unknownKey) refuse(`无权授予：${unknownKey}`, 403)
      // is_system comes from the stored row and not from the request, so an edit can't turn a role
      // into a preset or back.
      return {
        name,
        description: text(fields.description),
        permissions,
        tarvik_permissions: textsOf(fields.tarvik_permissions),
        is_system: before?.is_system ?? 0,
      }
    },
    beforeDelete(role, request) {
      if (role.is_system) refuse('预设角色不能删除')
      needGrantableRights(request, role.permissions)
      // Everyone who had this role now gets that of his team.
      for (const { id } of ownRows(request, 'account', { custom_role_id: role.id }))
        changeAccount(request.db, id, { custom_role_id: null })
      // Teams that give this role by default lose it too, so that none refers to a deleted row.
      for (const { id } of ownRows(request, 'group', { default_role_id: role.id }))
        request.db.change('group', id, { default_role_id: null })
    },
  })
}
