import type { Account, AccountFields } from '../accounts'
import type { Ask } from '../api'
import { now, today } from '../clock'
import type { Fields, Row } from '../database'
import { number, sum, text, wholeFen } from '../fields'
import { READS_WAGES } from '../permissions'
import { refuse } from '../refusal'

/** Amounts of the factory travel as yuan; they are added up in whole fen. */
export const yuanOf = (fen: number) => fen / 100
export const timesPrice = (quantity: number, price: number, percent = 100) =>
  yuanOf(wholeFen(quantity * price * percent))

export const isBoss = (ask: Ask) => ask.user.factory_role === 'boss'
export function needBoss(ask: Ask) {
  if (!ask.factoryId || !isBoss(ask)) refuse('仅老板可以进行此操作', 403)
}
export const readsWages = (ask: Ask) => ask.may(READS_WAGES)

const MOST = 1e8

/** A number above 0, or the demand as a refusal. */
export function above0(value: unknown, demand: string) {
  const amount = number(value)
  return amount > 0 && amount < MOST ? amount : refuse(demand)
}

/** A price, a rate or a count: a number from 0 on. An empty field is none. */
export function from0(value: unknown, demand = '请填写有效金额') {
  const price = value == null || value === '' ? 0 : number(value)
  return price >= 0 && price < MOST ? price : refuse(demand)
}

/** The named fields as numbers from 0 on, as far as they are filled in. */
export const figures = (fields: Fields, ...names: string[]) =>
  Object.fromEntries(
    names.filter((name) => text(fields[name])).map((name) => [name, from0(fields[name], '请填写有效数字')]),
  )

export const own = <T = Fields>(ask: Ask, kind: string, id: unknown, missing = '记录不存在或已删除') =>
  ask.db.first<T>(kind, { id: Number(id), factory_id: ask.factoryId }) ?? refuse(missing, 404)

export const ownRows = <T = Fields>(ask: Ask, kind: string, where: Fields = {}) =>
  ask.db.find<T>(kind, { factory_id: ask.factoryId, ...where })

export const byId = <T extends { id: number }>(rows: T[]) => new Map(rows.map((row) => [row.id, row]))
export function groupBy<Key, T>(rows: T[], keyOf: (row: T) => Key) {
  const groups = new Map<Key, T[]>()
  for (const row of rows) {
    const group = groups.get(keyOf(row))
    if (group) group.push(row)
    else groups.set(keyOf(row), [row])
  }
  return groups
}
export const idsOf = (value: unknown) =>
  Array.isArray(value) ? value.map(Number).filter(Number.isInteger) : []

/** Tells the boss what was done, and by whom. */
export function note(ask: Ask, module: string, action: string) {
  const { id, nickname } = ask.user
  ask.db.insert('audit', { factory_id: ask.factoryId, module, action, user_id: id, user_name: nickname })
}

interface Config extends Fields {
  values: Record<string, string>
  revision: number
}
export const configOf = (ask: Ask) =>
  ownRows<Config>(ask, 'config')[0] ?? { id: 0, values: {} as Record<string, string>, revision: 1 }

export function changeConfig(ask: Ask, updates: Record<string, string>) {
  const { id, values, revision } = configOf(ask)
  const next = { values: { ...values, ...updates }, revision: revision + 1 }
  if (id) ask.db.change<Config>('config', id, next)
  else ask.db.insert('config', { factory_id: ask.factoryId, ...next })
}

export interface Group extends Fields {
  name: string
  parent_id: number | null
  leader_id: number | null
  default_role_id: number | null
  product_ids: number[]
}

export interface TierBinding extends Fields {
  user_id: number
  tier_id: number
  effective_date: string
  expired_at: string | null
}

const holds = ({ effective_date: from, expired_at: until }: TierBinding, day: string) =>
  (!from || from <= day) && (!until || until >= day)

/** The wage tier of each person on the given day. */
export function tiersOn(ask: Ask, day = today()) {
  return new Map(
    ownRows<TierBinding>(ask, 'tier_binding')
      .filter((binding) => holds(binding, day))
      .map((binding) => [binding.user_id, binding.tier_id]),
  )
}

export const membersOf = (ask: Ask) => ownRows<AccountFields>(ask, 'account')
export const memberOf = (ask: Ask, id: unknown) =>
  own<AccountFields>(ask, 'account', id, '员工不存在或已离职')

/** The teams below the given ones, these included. */
export function withSubgroups(groups: Row<Group>[], ids: number[]) {
  const found = new Set(ids)
  for (let before = -1; before < found.size;) {
    before = found.size
    for (const { id, parent_id } of groups) if (parent_id && found.has(parent_id)) found.add(id)
  }
  return found
}

/** The teams a manager was put in charge of; undefined: the whole factory. */
export function teamsInCharge(ask: Ask) {
  const scope = ask.user.scope_group_ids ?? []
  return isBoss(ask) || !scope.length ? undefined : withSubgroups(ownRows<Group>(ask, 'group'), scope)
}

/** A person the asker may decide about: within the teams in charge, and the boss only by himself. */
export function subordinate(ask: Ask, id: unknown) {
  const member = memberOf(ask, id)
  if (member.factory_role === 'boss' && !isBoss(ask)) refuse('不能修改老板的资料', 403)
  const teams = teamsInCharge(ask)
  if (teams && !teams.has(member.group_id ?? 0)) refuse('该员工不在您的管理范围内', 403)
  return member
}

/** Short numbers are old ones: from six to nine digits they have a level of their own. */
function idLevel(id: number) {
  const digits = String(id).length
  return digits >= 6 && digits <= 9 ? digits - 5 : null
}

/** How the asker may see members: wages only with the right to them, the boss's number never. */
export function rosterView(ask: Ask) {
  const ratings = groupBy(
    ownRows<{ worker_id: number; rating: number }>(ask, 'rating'),
    (row) => row.worker_id,
  )
  const groups = byId(ownRows<Group>(ask, 'group'))
  const roles = byId(ownRows<{ name: string }>(ask, 'role'))
  const tiers = byId(ownRows<{ tier_name: string }>(ask, 'tier'))
  const tierOf = tiersOn(ask)
  const seesWages = readsWages(ask)
  const seesNumbers = ask.may('member.read')

  return (member: Account) => {
    const { id, nickname, factory_role, custom_role_id = null, group_id = null } = member
    const self = id === ask.user.id
    const group = groups.get(group_id ?? 0)
    const role = roles.get(custom_role_id ?? group?.default_role_id ?? 0)
    const tierId = tierOf.get(id)
    const rated = self || seesNumbers ? (ratings.get(id) ?? []) : []
    const shown = {
      id,
      user_id: id,
      permanent_id: String(id),
      id_level: idLevel(id),
      rating_avg: rated.length
        ? Math.round((sum(rated, ({ rating }) => rating) / rated.length) * 10) / 10
        : null,
      name: nickname,
      phone: self || isBoss(ask) || (seesNumbers && factory_role !== 'boss') ? member.phone : null,
      factory_id: member.factory_id,
      factory_role,
      role: factory_role,
      group_id,
      group_name: group?.name ?? null,
      status: 'active',
      employment_status: 'active',
      trade_id: member.trade_id ?? null,
      skill_level: member.skill_level ?? null,
      joined_at: member.joined_at ?? null,
      is_custom_role: Number(Boolean(custom_role_id)),
      custom_role_id,
      role_name: role?.name ?? null,
      can_retro_record: Number(Boolean(member.can_retro_record)),
    }
    if (!self && !seesWages) return shown
    return {
      ...shown,
      salary_type: member.salary_type,
      monthly_salary: member.monthly_salary,
      daily_salary: member.daily_salary,
      hourly_rate: member.hourly_rate,
      tier_id: tierId ?? null,
      tier_name: tiers.get(tierId ?? 0)?.tier_name ?? null,
    }
  }
}

/** Puts a person into a team, or into none; the team that he led and leaves has no leader then. */
export function moveMember(ask: Ask, member: Account, groupId: number | null) {
  if (member.group_id === groupId) return member
  for (const { id, leader_id } of ownRows<Group>(ask, 'group'))
    if (id === member.group_id)
      ask.db.change<Group>('group', id, { leader_id: leader_id === member.id ? null : leader_id })
    // Devices keep each team with its head count, so the one that grows has changed too.
    else if (id === groupId) ask.db.change<Group>('group', id, {})
  return ask.db.change<AccountFields>('account', member.id, { group_id: groupId })
}

/** Takes a person into the factory, perhaps again: then nobody lists him among those who left. */
export function enterFactory(
  ask: Ask,
  userId: number,
  factoryId: number,
  fields: Partial<AccountFields> = {},
) {
  for (const { id } of ask.db.find('exit', { factory_id: factoryId, user_id: userId, status: 'left' }))
    ask.db.change('exit', id, { status: 'reemployed' })
  return ask.db.change<AccountFields>('account', userId, {
    factory_id: factoryId,
    factory_role: 'worker',
    joined_at: now(),
    ...fields,
  })
}

/** Ends a membership: what the person recorded stays, team and rights go. */
export function endMembership(ask: Ask, member: Account, exit: Fields = {}) {
  const { db, factoryId } = ask
  if (member.factory_role === 'boss') refuse('老板不能离开自己的工厂')
  moveMember(ask, member, null)
  for (const group of ownRows<Group>(ask, 'group', { leader_id: member.id }))
    db.change<Group>('group', group.id, { leader_id: null })
  for (const binding of ownRows<TierBinding>(ask, 'tier_binding', { user_id: member.id }))
    if (holds(binding, today())) db.change('tier_binding', binding.id, { expired_at: today() })
  db.change<AccountFields>('account', member.id, {
    factory_id: null,
    factory_role: null,
    permissions: [],
    withheld: [],
    can_retro_record: false,
    custom_role_id: null,
    scope_group_ids: [],
  })
  return db.insert('exit', {
    factory_id: factoryId,
    user_id: member.id,
    worker_name: member.nickname,
    phone: member.phone,
    factory_role: member.factory_role,
    group_id: member.group_id ?? null,
    type: 'exit',
    date: today(),
    reason: '',
    status: 'left',
    ...exit,
  })
}

/** The warehouses in which the asker has a right; undefined: in all of them. */
export function warehousesInReach(ask: Ask, right = 'warehouse.read') {
  if (!ask.may(right)) return new Set<number>()
  const named = ask.user.permissions.flatMap((grant) =>
    typeof grant === 'object' && grant.key === right && grant.scope_type === 'warehouse'
      ? [Number(grant.scope_id)]
      : [],
  )
  return isBoss(ask) || !named.length ? undefined : new Set(named)
}
