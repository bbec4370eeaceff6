import {
  type Account,
  type AccountFields,
  changeAccount,
  payOnEntering,
  payOnLeaving,
} from '../../../accounts'
import type { Ask } from '../../../api'
import { monthAfter, monthOf, now, today } from '../../../clock'
import { type Condition, oneOf } from '../../../conditions'
import type { Fields, Row } from '../../../database'
import { sum } from '../../../fields'
import { NO_PAY_AGREED, payTermsOf } from '../../../payTerms'
import { lackedBy, READS_WAGES, type Right, teamsOfRight } from '../../../permissions'
import { refuse } from '../../../refusal'
import { type Books, byId, groupBy, isBoss, own, ownRows } from '../base/shared'
import { noteLateChange } from '../pay/payMonths'
import { homeTeams } from './lending'

declare module '../../../database' {
  interface Kinds {
    group: Group
    tier_binding: TierBinding
    rating: Rating
  }
}

export type Group = {
  name: string
  parent_id: number | null
  leader_id: number | null
  default_role_id: number | null
  product_ids: number[]
  /** Its people have the rights that hold within a team. */
  scope_enabled: number
  factory_id?: number
}

type Rating = {
  worker_id: number
  rating: number
}

export type TierBinding = {
  user_id: number
  tier_id: number
  effective_date: string
  expired_at: string | null
}

const holds = ({ effective_date: from, expired_at: until }: TierBinding, day: string) =>
  (!from || from <= day) && (!until || until >= day)

/** The wage tier of each person on the given day. */
export function tiersOn(ask: Books, day = today()) {
  return new Map(
    ownRows(ask, 'tier_binding')
      .filter((binding) => holds(binding, day))
      .map((binding) => [binding.user_id, binding.tier_id]),
  )
}

/** What the factory pays a person, by the day. */
export const memberTerms = ({ db, factoryId }: Books, person: Account) =>
  payTermsOf(
    db,
    { user_id: person.id, factory_id: factoryId },
    person.factory_id === factoryId ? person : NO_PAY_AGREED,
  )

export const membersOf = (ask: Books) => ownRows(ask, 'account')
export const memberOf = (ask: Ask, id: unknown) => own(ask, 'account', id, '员工不存在或已离职')

/** Who hears of what the asker has done; not he himself. */
export const bossesOf = (ask: Ask) =>
  membersOf(ask).filter(({ id, factory_role }) => factory_role === 'boss' && id !== ask.user.id)

/** Somebody who was a member when the request was entered, and may have left since. */
export function memberThen(ask: Ask, id: unknown) {
  const person = ask.rowThen('account', Number(id))
  return person?.factory_id === ask.factoryId ? person : refuse('员工不存在或已离职', 404)
}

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
  return isBoss(ask) || !scope.length ? undefined : withSubgroups(ownRows(ask, 'group'), scope)
}

/** Who leads a team: whoever was named, or else who is a team leader by his position. */
export const leads = ({ leader_id }: Group, { id, factory_role }: Account) =>
  leader_id ? id === leader_id : factory_role === 'leader'

/** Some people, or everybody. */
const people = (ids?: number[]) => {
  const known = ids && new Set(ids)
  const has = (userId: number) => !known || known.has(userId)
  /** Finds their rows in the database; those of one of them, if named. */
  function rows(userId?: number): { user_id?: number | Condition } {
    if (userId) return { user_id: has(userId) ? userId : oneOf([]) }
    return known ? { user_id: oneOf(known) } : {}
  }
  return { has, rows }
}

/** Whom the asker may look into and decide about: himself and the teams in his charge, or everybody. */
export const inCharge = (ask: Ask) => peopleOf(ask, teamsInCharge(ask))

export function peopleOf(ask: Ask, teams?: Set<number>) {
  if (!teams) return people()
  const members = membersOf(ask).filter(({ group_id }) => teams.has(group_id ?? 0))
  return people([ask.user.id, ...members.map(({ id }) => id)])
}
/** The teams to which the asker's right is limited, if it is. */
export function teamsWithin(ask: Ask, right: Right) {
  const teams = isBoss(ask) ? undefined : teamsOfRight(ask.db, ask.user, right)
  return teams && withSubgroups(ownRows(ask, 'group'), teams)
}
/** The same for whoever may look into others at all, perhaps in some teams only, and himself for anybody else. */
export function inSight(ask: Ask, right: Right) {
  if (!ask.may(right)) return people([ask.user.id])
  return peopleOf(ask, teamsWithin(ask, right) ?? teamsInCharge(ask))
}
/** For what tells of the whole factory: a right that holds in some teams is not enough. */
export function demandEverywhere(ask: Ask, right: Right) {
  if (!ask.may(right)) refuse('没有权限查看全厂数据', 403)
  if (teamsWithin(ask, right)) refuse('您的权限只限部分班组，不能查看全厂数据', 403)
}
export const wagesInSight = (ask: Ask) => inSight(ask, READS_WAGES)

export function needInCharge(ask: Ask, userId: number) {
  if (!inCharge(ask).has(userId)) refuse('该员工不在您的管理范围内', 403)
}
export function needWagesInSight(ask: Ask, userId: number) {
  if (!wagesInSight(ask).has(userId)) refuse('没有权限查看他人工资', 403)
}

/** Whoever was put in charge of some teams, or has the right for some, decides about the work of those only. */
export function needTeamInCharge(ask: Ask, groupId: unknown, right?: Right) {
  const teams = (right && teamsWithin(ask, right)) ?? teamsInCharge(ask)
  if (teams && !teams.has(Number(groupId))) refuse('该班组不在您的管理范围内', 403)
}

/** Who works in a team may look into it, and so may who runs the factory. */
export function teamOf(ask: Ask, id: unknown) {
  const group = ask.rowThen('group', Number(id))
  if (group?.factory_id !== ask.factoryId) return refuse('班组不存在', 404)
  const { group_id, id: userId, factory_role } = ask.user
  const belongs = group_id === group.id || group.leader_id === userId
  if (!belongs && factory_role !== 'boss' && factory_role !== 'manager') refuse('只能查看自己的班组', 403)
  return group
}

/** What decides over somebody's own money and time is for somebody above him; above the boss there is nobody. */
export function needAbove(ask: Ask, userId: number, what: string) {
  if (userId === ask.user.id && !isBoss(ask)) refuse(`自己的${what}要由上级决定`, 403)
}

/** A person the asker may decide about: within the teams in charge, and the boss only by himself. */
export function subordinate(ask: Ask, id: unknown) {
  const member = memberOf(ask, id)
  if (member.factory_role === 'boss' && !isBoss(ask)) refuse('不能修改老板的资料', 403)
  const teams = teamsInCharge(ask)
  if (teams && !teams.has(member.group_id ?? 0)) refuse('该员工不在您的管理范围内', 403)
  return member
}

/** Somebody whose rights the asker may change: never his own, nor those of anybody who may do what he may not. */
export function governed(ask: Ask, id: unknown) {
  const member = subordinate(ask, id)
  if (isBoss(ask)) return member
  if (member.id === ask.user.id) refuse('不能修改自己的权限', 403)
  needNoLess(ask, member)
  return member
}

/** Whoever may do more than the asker keeps what he may do, until somebody above both decides otherwise. */
export function needNoLess(ask: Ask, member: Account) {
  if (!isBoss(ask) && lackedBy(ask, member)) refuse(`${member.nickname}的权限比您多，请老板来决定`, 403)
}

/** Somebody whose rights the asker may read: lists show him nobody else either. */
export function memberInCharge(ask: Ask, id: unknown) {
  const member = memberOf(ask, id)
  needInCharge(ask, member.id)
  return member
}

/** Short numbers are old ones: from six to nine digits they have a level of their own. */
export function idLevel(id: number) {
  const digits = String(id).length
  return digits >= 6 && digits <= 9 ? digits - 5 : null
}

/** How the asker may see members: wages only with the right to them, the boss's number never. */
export function rosterView(ask: Ask) {
  const ratings = groupBy(ownRows(ask, 'rating'), (row) => row.worker_id)
  const groups = byId(ownRows(ask, 'group'))
  const roles = byId(ownRows(ask, 'role'))
  const tiers = byId(ownRows(ask, 'tier'))
  const tierOf = tiersOn(ask)
  const wages = wagesInSight(ask)
  const known = inSight(ask, 'member.read')

  return (member: Account) => {
    const { id, nickname, factory_role, custom_role_id = null, group_id = null } = member
    const self = id === ask.user.id
    const seesNumbers = ask.may('member.read') && known.has(id)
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
      ...(isBoss(ask) && { scope_group_ids: member.scope_group_ids ?? [] }),
      is_custom_role: Number(Boolean(custom_role_id)),
      custom_role_id,
      role_name: role?.name ?? null,
      can_retro_record: Number(Boolean(member.can_retro_record)),
    }
    if (!wages.has(id)) return shown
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
  for (const { id, leader_id } of ownRows(ask, 'group'))
    if (id === member.group_id)
      ask.db.change('group', id, { leader_id: leader_id === member.id ? null : leader_id })
    // Devices keep each team with its head count, so the one that grows has changed too.
    else if (id === groupId) ask.db.change('group', id, {})
  return changeAccount(ask.db, member.id, { group_id: groupId })
}

/** The same as somebody asks for it; what has waited gives way to whoever has placed the person since. */
export const placeMember = (ask: Ask, member: Account, groupId: number | null) =>
  ask.isOverruled(member, 'group_id') ? member : moveMember(ask, member, groupId)

/** Takes a person into the factory, perhaps again: then nobody lists him among those who left. */
export function enterFactory(
  ask: Ask,
  userId: number,
  factoryId: number,
  fields: Partial<AccountFields> = {},
) {
  for (const { id } of ask.db.find('exit', { factory_id: factoryId, user_id: userId, status: 'left' }))
    ask.db.change('exit', id, { status: 'reemployed' })
  return changeAccount(ask.db, userId, {
    ...payOnEntering(ask.db.get('account', userId)!),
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
  const tier_id = tiersOn(ask).get(member.id) ?? null
  const home = homeTeams(ask)(member)
  moveMember(ask, member, null)
  for (const group of ownRows(ask, 'group', { leader_id: member.id }))
    db.change('group', group.id, { leader_id: null })
  for (const { id } of ownRows(ask, 'secondment', { user_id: member.id, status: 'active' }))
    db.change('secondment', id, { status: 'ended', ended_at: now(), is_there: false })
  for (const binding of ownRows(ask, 'tier_binding', { user_id: member.id }))
    if (holds(binding, today())) db.change('tier_binding', binding.id, { expired_at: today() })
  changeAccount(db, member.id, {
    ...payOnLeaving(member),
    factory_id: null,
    factory_role: null,
    permissions: [],
    withheld: [],
    can_retro_record: false,
    custom_role_id: null,
    scope_group_ids: [],
    opened_by: null,
  })
  const left = db.insert('exit', {
    factory_id: factoryId,
    user_id: member.id,
    worker_name: member.nickname,
    phone: member.phone,
    factory_role: member.factory_role,
    group_id: home,
    tier_id,
    joined_at: member.joined_at ?? null,
    type: 'exit',
    date: today(),
    reason: '',
    status: 'left',
    ...exit,
  })
  for (let month = monthOf(left.date); month <= monthOf(today()); month = monthAfter(month))
    noteLateChange(ask, member.id, month)
  return left
}
