import { DUTIES } from '../../../../src/core/model/people/duties'
import { type Position, POSITIONS } from '../../../../src/core/model/people/positions'
import { type Account, type AccountFields, changeAccount, type Grant } from '../../../accounts'
import { isShopFloor } from '../../../../src/core/model/work/shopFloor'
import type { Api, Ask } from '../../../api'
import type { Database } from '../../../database'
import { flag, text } from '../../../fields'
import { BASIC_RIGHTS, CATALOGUE, type RightRow, ROLE_RIGHTS } from '../../../../src/core/model/people/rights'
import {
  basicRightsOf,
  giveOnlyOwn,
  grantsOf,
  keyOf,
  permissionsOf,
  type Right,
  rights,
  ROLE_PERMISSIONS,
  TEAM_RIGHTS,
} from '../../../permissions'
import { checkSnapshot, refuse } from '../../../refusal'
import { resource } from '../../../resource'
import { governed, memberInCharge, needTeamInCharge, teamsInCharge } from '../base/inCharge'
import { audit, idsOf, needBoss, own, ownRows } from '../base/shared'

declare module '../../../database' {
  interface Kinds {
    role: Role
  }
}

/** Who may read is told by the key's last word. */
const actionOf = (key: string) =>
  /(read|view|review)$/.test(key)
    ? 'read'
    : key.endsWith('export')
      ? 'export'
      : /(manage|mgmt|settings)$/.test(key)
        ? 'manage'
        : 'write'
const capabilities = Object.entries(CATALOGUE).flatMap(([module, keys]) =>
  Object.entries<RightRow>(keys).map(([key, { within = 'factory', implies = [] }]) => ({
    key,
    module,
    action: actionOf(key),
    default_scope: within,
    implies,
  })),
)
const known = new Set<string>(capabilities.map(({ key }) => key))

/** Rights that can hold for some teams only; those to stock can hold for some warehouses. */
const WITHIN_TEAMS: string[] = rights(
  'attendance.read leave.approve report.read payroll.review factory.reports.view',
)

/** Whether a limit would hold. One that doesn't would leave the right without any. */
function canLimit(ask: Ask, key: string, kind: string, id: number) {
  if (key.startsWith('warehouse.'))
    return kind === 'warehouse' && ownRows(ask, 'warehouse').some((warehouse) => warehouse.id === id)
  const isTeam = /^(group|workshop)$/.test(kind) && ownRows(ask, 'group').some((group) => group.id === id)
  return WITHIN_TEAMS.includes(key) && isTeam
}

/** What people still type for a right that has another name now. */
const FORMER: Record<string, Right | undefined> = { 'inventory.adjust': 'warehouse.adjust' }

/** What is to be given; what the person has already stays as it is, also if it is no longer handed out. */
function grantsAsked(ask: Ask, value: unknown, before: Grant[] = []): Grant[] {
  const held = recordsOf(before)
  if (!Array.isArray(value)) return refuse('权限格式不正确')
  return value.map((item) => {
    const { key, scopeType, scopeId } = (typeof item === 'string' ? { key: item } : (item ?? {})) as {
      [field: string]: unknown
    }
    const name = FORMER[text(key)] ?? text(key)
    if (!known.has(name) && !held.some((grant) => grant.key === name)) refuse(`无权授予：${name}`, 403)
    if (scopeId == null) return name
    const [scope_type, scope_id] = [text(scopeType), Number(scopeId)]
    const isHeld = held.some(
      (grant) => grant.key === name && grant.scope_type === scope_type && grant.scope_id === scope_id,
    )
    if (!isHeld && !canLimit(ask, name, scope_type, scope_id))
      refuse(`授权范围不正确：${name}[${scope_type}:${scope_id}]`)
    return { key: name, scope_type, scope_id }
  })
}

const recordsOf = (grants: Grant[]) =>
  grants.map((grant) =>
    typeof grant === 'string' ? { key: grant, scope_type: null, scope_id: null } : grant,
  )

/** What the person may do, with the rights given in person and where they hold. */
function snapshotOf(ask: Ask, member = ask.user) {
  const permissions = permissionsOf(ask.db, member)
  const given = new Set(member.permissions.map(keyOf))
  return {
    permissions,
    capability_snapshot: {
      factory_id: ask.factoryId,
      role: member.factory_role,
      effective_capabilities: [...permissions.filter((key) => !given.has(key)), ...member.permissions],
      records: recordsOf(member.permissions),
    },
  }
}

/** Whoever reads stock without a limit reads that of every warehouse: his pages ask for each that is named here. */
function warehouseRecords(ask: Ask, permissions: string[]) {
  const isLimited = ask.user.permissions.some(
    (grant) => typeof grant === 'object' && grant.key === 'warehouse.read',
  )
  if (isLimited || !permissions.includes('warehouse.read')) return []
  return ownRows(ask, 'warehouse', { status: 'active' }).map(({ id }) => ({
    key: 'warehouse.read',
    scope_type: 'warehouse',
    scope_id: id,
  }))
}

function answerCapabilities(api: Api) {
  api.get('/factory/permissions/effective', (ask) => {
    const { permissions, capability_snapshot: snapshot } = snapshotOf(ask)
    const records = [...snapshot.records, ...warehouseRecords(ask, permissions)]
    return { permissions, capability_snapshot: { ...snapshot, records } }
  })
  api.get('/factory/permissions/catalog', () => ({ capabilities }))
  api.get('/factory/permissions/scope-options', (ask) => {
    const named = (rows: { id: number; name?: unknown }[]) => rows.map(({ id, name }) => ({ id, name }))
    const groups = ownRows(ask, 'group')
    return {
      warehouse: named(ownRows(ask, 'warehouse', { status: 'active' })),
      group: named(groups),
      workshop: named(groups.filter(({ parent_id }) => !parent_id)),
    }
  })
  api.get('/factory/permissions/:id', (ask) => {
    return snapshotOf(ask, memberInCharge(ask, ask.id))
  })
  api.post('/factory/permissions/:id', (ask) => {
    const member = governed(ask, ask.id)
    checkSnapshot({ records: recordsOf(member.permissions) }, ask.body.expected_snapshot)
    const permissions = grantsAsked(ask, ask.body.permissions, member.permissions)
    const reach = give(ask, member, permissions, member.permissions)
    audit(ask, '权限', `修改${member.nickname}的权限`)
    return snapshotOf(ask, changeAccount(ask.db, member.id, { permissions, ...reach }))
  })
}

/**
 * Hands on rights that the asker holds himself. Given by whoever runs some teams they reach no further than these, so
 * the person is in charge of the same ones from then on.
 */
function give(ask: Ask, member: Account, grants: Grant[], before: Grant[]): Partial<AccountFields> {
  giveOnlyOwn(ask, grants, before)
  const held = new Set(before.map(keyOf))
  const teams = teamsInCharge(ask)
  if (!teams || grants.every((grant) => held.has(keyOf(grant)))) return {}
  const { scope_group_ids: scope = [], factory_role } = member
  if (scope.length && scope.every((id) => teams.has(id))) return {}
  if (scope.length || !isShopFloor(factory_role)) refuse('他管的不止您的班组，请老板来授予', 403)
  return { scope_group_ids: ask.user.scope_group_ids }
}

/** Nobody gets these through the fine-tuning of a pack. */
const PAYS_WAGES: string[] = rights('payroll.pay salary.settle')
const packKeys = (role: Position): string[] =>
  role === 'boss'
    ? capabilities.map(({ key }) => key)
    : ROLE_PERMISSIONS[role].filter((key) => known.has(key))

/** What one person has beside and without his position's pack. */
const tunedFor = ({ permissions, withheld = [] }: Account) => ({
  added: recordsOf(permissions).map(({ key, scope_type, scope_id }) => ({
    key,
    scopeType: scope_type,
    scopeId: scope_id,
  })),
  removed: withheld,
})

function answerPacks(api: Api) {
  api.get('/factory/role-packs', () => {
    const packs = (Object.keys(POSITIONS) as Position[]).map((pack) => ({
      pack,
      title: POSITIONS[pack],
      name: POSITIONS[pack],
      desc: DUTIES[pack],
      capabilities: packKeys(pack),
      factory_roles: [pack],
    }))
    return { packs }
  })
  api.get('/factory/role-packs/effective/:id', (ask) => {
    const member = memberInCharge(ask, ask.id)
    return {
      pack: member.factory_role,
      pack_capabilities: packKeys(member.factory_role ?? 'worker'),
      ...tunedFor(member),
      effective: member.factory_role === 'boss' ? packKeys('boss') : permissionsOf(ask.db, member),
    }
  })
  api.put('/factory/role-packs/individual/:id', (ask) => {
    const member = governed(ask, ask.id)
    if (member.factory_role === 'boss') refuse('老板的权限不能修改')
    checkSnapshot(tunedFor(member), ask.body.expected_snapshot)
    const permissions = grantsAsked(ask, ask.body.added ?? [], member.permissions)
    const held = member.permissions.map(keyOf)
    if (permissions.map(keyOf).some((key) => PAYS_WAGES.includes(key) && !held.includes(key)))
      refuse('工资发放类能力不得单独授予')
    const withheld = grantsAsked(ask, ask.body.removed ?? [], member.withheld).map(keyOf)
    const restored = (member.withheld ?? []).filter((key) => !withheld.includes(key))
    const reach = give(ask, member, [...permissions, ...restored], member.permissions)
    changeAccount(ask.db, member.id, { permissions, withheld, ...reach })
    audit(ask, '权限', `微调${member.nickname}的职位权限`)
    return { message: '已保存' }
  })
}

type Role = {
  name: string
  permissions: string[]
  description?: string
  is_system?: number
  tarvik_permissions?: string[]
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
export function presetRoles(db: Database, factory_id: number) {
  for (const [name, description, permissions] of PRESETS)
    db.insert('role', { factory_id, name, description, permissions, tarvik_permissions: [], is_system: 1 })
}

/** The positions whose basic rights the boss can tick. */
const TICKED_FOR = ['worker', 'manager', 'inspector', 'warehouse', 'finance', 'boss'] as const

function answerRoles(api: Api) {
  const matrixOf = (ask: Ask) => ({
    ...Object.fromEntries(TICKED_FOR.map((role) => [role, basicRightsOf(role)])),
    ...ownRows(ask, 'basic_rights')[0]?.matrix,
  })
  api.get('/permissions', (ask) => {
    needBoss(ask)
    return { matrix: matrixOf(ask) }
  })
  api.put('/permissions/:role', (ask) => {
    needBoss(ask)
    const role = TICKED_FOR.find((each) => each === ask.params.role) ?? refuse('没有这个职位', 404)
    const asked = Array.isArray(ask.body.perm_keys) ? ask.body.perm_keys : refuse('权限格式不正确')
    const matrix = {
      ...matrixOf(ask),
      [role]: Object.keys(BASIC_RIGHTS).filter((key) => asked.includes(key)),
    }
    const kept = ownRows(ask, 'basic_rights')[0]
    if (kept) ask.db.change('basic_rights', kept.id, { matrix })
    else ask.db.insert('basic_rights', { factory_id: ask.factoryId, matrix })
    return { matrix }
  })

  api.put('/factory/roles/users/:id', (ask) => {
    const member = governed(ask, ask.id)
    const role = ask.body.role_id ? own(ask, 'role', ask.body.role_id, '角色不存在') : undefined
    // Without a role of his own he has that of his team.
    const ofTeam = ask.db.get('group', member.group_id ?? 0)?.default_role_id
    const next = role ?? ask.db.get('role', ofTeam ?? 0)
    const reach = next && give(ask, member, next.permissions, grantsOf(ask.db, member))
    changeAccount(ask.db, member.id, { custom_role_id: role?.id ?? null, ...reach })
    return { user_id: member.id, role_id: role?.id ?? null }
  })
  const scopes = (ask: Ask, ids: number[]) => ({
    group_ids: ids,
    list: ownRows(ask, 'group')
      .filter(({ id }) => ids.includes(id))
      .map(({ id, name }) => ({ id, name })),
  })
  api.get('/factory/roles/users/:id/scopes', (ask) => {
    return scopes(ask, memberInCharge(ask, ask.id).scope_group_ids ?? [])
  })
  api.put('/factory/roles/users/:id/scopes', (ask) => {
    const scope_group_ids = idsOf(ask.body.group_ids).map((id) => own(ask, 'group', id, '班组不存在').id)
    const member = governed(ask, ask.id)
    // None named means the whole factory: that, too, is only for whoever is in charge of it.
    const teams = teamsInCharge(ask)
    if (teams && !(scope_group_ids.length && scope_group_ids.every((id) => teams.has(id))))
      refuse('只能交给他您自己管理的班组', 403)
    changeAccount(ask.db, member.id, { scope_group_ids })
    return scopes(ask, scope_group_ids)
  })
  api.put('/factory/roles/groups/:id/scope-members', (ask) => {
    const { id } = own(ask, 'group', ask.id, '班组不存在')
    needTeamInCharge(ask, id)
    const within = TEAM_RIGHTS.map((key) => ({ key, scope_type: 'group', scope_id: id }))
    giveOnlyOwn(ask, within)
    return ask.db.change('group', id, { scope_enabled: Number(flag(ask.body.enabled)) })
  })
  api.get('/factory/roles', (ask) => {
    const roles = ownRows(ask, 'role')
    return roles.sort((a, b) => Number(b.is_system) - Number(a.is_system) || a.id - b.id)
  })
  resource(api, '/factory/roles', 'role', {
    required: { name: '名称必填' },
    defaults: { description: '', permissions: [], tarvik_permissions: [], is_system: 0 },
    check(fields, ask, before) {
      const permissions = Array.isArray(fields.permissions) ? fields.permissions.map((key) => text(key)) : []
      giveOnlyOwn(ask, permissions, before?.permissions)
      // Whoever has the role would lose what is taken out of it.
      giveOnlyOwn(ask, before?.permissions ?? [], permissions)
      const strange = permissions.find(
        (key) => !known.has(key) && !Object.hasOwn(ROLE_RIGHTS, key) && !before?.permissions.includes(key),
      )
      if (strange) refuse(`无权授予：${strange}`, 403)
      return { ...fields, name: text(fields.name, 40), permissions, is_system: before?.is_system ?? 0 }
    },
    beforeDelete(role, ask) {
      if (role.is_system) refuse('预设角色不能删除')
      giveOnlyOwn(ask, role.permissions)
      // Whoever had it goes by the role of his team from now on.
      for (const { id } of ownRows(ask, 'account', { custom_role_id: role.id }))
        changeAccount(ask.db, id, { custom_role_id: null })
      for (const { id } of ownRows(ask, 'group', { default_role_id: role.id }))
        ask.db.change('group', id, { default_role_id: null })
    },
  })
}

export function answerRights(api: Api) {
  answerCapabilities(api)
  answerPacks(api)
  answerRoles(api)
}
