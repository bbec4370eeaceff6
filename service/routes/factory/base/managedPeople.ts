import type { Account } from '../../../accounts'
import type { Ask } from '../../../api'
import { type Condition, oneOf } from '../../../conditions'
import {
  rightLackedByAsker,
  mayDo,
  READS_WAGES,
  type Right,
  rights,
  teamsOfRight,
} from '../../../permissions'
import { refuse } from '../../../refusal'
import { memberOf, membersOf } from './members'
import { isBoss, ownRows } from './shared'
import { belongsTo, withSubgroups } from './teams'

/** The teams that a manager is limited to, with their subteams; undefined for the whole factory. */
export function managedTeams(ask: Ask) {
  const scope = ask.user.scope_group_ids ?? []
  return isBoss(ask) || !scope.length ? undefined : withSubgroups(ownRows(ask, 'group'), scope)
}

/** A set of people, or everyone if no ids are given. */
const peopleFilter = (ids?: number[]) => {
  const known = ids && new Set(ids)
  const has = (userId: number) => !known || known.has(userId)
  /** A query condition for the rows of these people, or of the given one if he is among them. */
  function rows(userId?: number): { user_id?: number | Condition } {
    if (userId) return { user_id: has(userId) ? userId : oneOf([]) }
    return known ? { user_id: oneOf(known) } : {}
  }
  return { has, rows }
}

/** A filter for the people whom the asker manages: himself and the members of his teams, or everyone. */
export const managedPeople = (ask: Ask) => membersOfTeams(ask, managedTeams(ask))

/** A filter for the asker and the members of the given teams; without teams, for everyone. */
export function membersOfTeams(ask: Ask, teams?: Set<number>) {
  if (!teams) return peopleFilter()
  const members = membersOf(ask).filter(({ group_id }) => teams.has(group_id ?? 0))
  return peopleFilter([ask.user.id, ...members.map(({ id }) => id)])
}
/** The teams to which the asker's right is limited, with their subteams; undefined if it isn't limited. */
export function teamsWithin(ask: Ask, right: Right) {
  const teams = isBoss(ask) ? undefined : teamsOfRight(ask.db, ask.user, right)
  return teams && withSubgroups(ownRows(ask, 'group'), teams)
}
/** A filter for the people whose data the asker may read by this right. Without the right, only himself. */
export function visiblePeople(ask: Ask, right: Right) {
  if (!ask.may(right)) return peopleFilter([ask.user.id])
  return membersOfTeams(ask, teamsWithin(ask, right) ?? managedTeams(ask))
}
/** Refuses access to factory-wide data if the asker lacks the right or has it for some teams only. */
export function needFactoryWideRight(ask: Ask, right: Right) {
  if (!ask.may(right)) refuse('没有权限查看全厂数据', 403)
  if (teamsWithin(ask, right)) refuse('您的权限只限部分班组，不能查看全厂数据', 403)
}
/** A filter for the people whose wages the asker may see, himself included. */
export const peopleWithVisibleWages = (ask: Ask) => visiblePeople(ask, READS_WAGES)

/** Refuses access to people whom the asker doesn't manage. */
export function needManagedPerson(ask: Ask, userId: number) {
  if (!managedPeople(ask).has(userId)) refuse('该员工不在您的管理范围内', 403)
}
/** Refuses access to wages that the asker may not see. */
export function needVisibleWages(ask: Ask, userId: number) {
  if (!peopleWithVisibleWages(ask).has(userId)) refuse('没有权限查看他人工资', 403)
}

/**
 * Refuses teams outside the asker's scope: those to which the given right is limited, or else those that he
 * manages.
 */
export function needManagedTeam(ask: Ask, groupId: unknown, right?: Right) {
  const teams = (right && teamsWithin(ask, right)) ?? managedTeams(ask)
  if (teams && !teams.has(Number(groupId))) refuse('该班组不在您的管理范围内', 403)
}

/**
 * Returns a team if the asker may see it, or else refuses: its members, its leader, managers and the boss
 * may.
 */
export function visibleTeam(ask: Ask, id: unknown) {
  const group = ask.rowAtEntry('group', Number(id))
  if (group?.factory_id !== ask.factoryId) return refuse('班组不存在', 404)
  if (!belongsTo(group, ask.user) && !isBoss(ask) && ask.user.factory_role !== 'manager')
    refuse('只能查看自己的班组', 403)
  return group
}

/** Refuses decisions about the asker's own money and time. Only the boss may decide about himself. */
export function needSuperior(ask: Ask, userId: number, what: string) {
  if (userId === ask.user.id && !isBoss(ask)) refuse(`自己的${what}要由上级决定`, 403)
}

/**
 * Returns a member whom the asker may manage, because he belongs to one of the asker's teams. Only the boss
 * may manage a boss.
 */
export function managedMember(ask: Ask, id: unknown) {
  const member = memberOf(ask, id)
  if (member.factory_role === 'boss' && !isBoss(ask)) refuse('不能修改老板的资料', 403)
  const teams = managedTeams(ask)
  if (teams && !teams.has(member.group_id ?? 0)) refuse('该员工不在您的管理范围内', 403)
  return member
}

/**
 * Returns a member whose rights the asker may change. The boss may change all; others neither their own nor
 * those of a leader who has more rights than they have.
 */
export function memberWithEditableRights(ask: Ask, id: unknown) {
  const member = managedMember(ask, id)
  if (isBoss(ask)) return member
  if (member.id === ask.user.id) refuse('不能修改自己的权限', 403)
  needNoFewerRights(ask, member)
  return member
}

/** Rights to decide about other people's work, pay or rights. */
const LEADER_RIGHTS = rights('member_mgmt payroll.approve role.manage permission.manage')

/**
 * Refuses changes to a leader who has rights that the asker lacks. Members who lead nobody are exempt: an
 * administrator may manage a warehouse keeper, although he lacks warehouse rights.
 */
export function needNoFewerRights(ask: Ask, member: Account) {
  if (!isBoss(ask) && mayDo(ask.db, member, ...LEADER_RIGHTS) && rightLackedByAsker(ask, member))
    refuse(`${member.nickname}的权限比您多，请老板来决定`, 403)
}

/** Returns a member whose rights the asker may read: the people whom he manages. */
export function memberWithReadableRights(ask: Ask, id: unknown) {
  const member = memberOf(ask, id)
  needManagedPerson(ask, member.id)
  return member
}
