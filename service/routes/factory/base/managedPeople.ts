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

/** The teams a manager was put in charge of; undefined: the whole factory. */
export function managedTeams(ask: Ask) {
  const scope = ask.user.scope_group_ids ?? []
  return isBoss(ask) || !scope.length ? undefined : withSubgroups(ownRows(ask, 'group'), scope)
}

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
export const managedPeople = (ask: Ask) => peopleIn(ask, managedTeams(ask))

export function peopleIn(ask: Ask, teams?: Set<number>) {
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
export function visiblePeople(ask: Ask, right: Right) {
  if (!ask.may(right)) return people([ask.user.id])
  return peopleIn(ask, teamsWithin(ask, right) ?? managedTeams(ask))
}
/** For what tells of the whole factory: a right that holds in some teams is not enough. */
export function needFactoryWideRight(ask: Ask, right: Right) {
  if (!ask.may(right)) refuse('没有权限查看全厂数据', 403)
  if (teamsWithin(ask, right)) refuse('您的权限只限部分班组，不能查看全厂数据', 403)
}
export const peopleWithVisibleWages = (ask: Ask) => visiblePeople(ask, READS_WAGES)

export function needManagedPerson(ask: Ask, userId: number) {
  if (!managedPeople(ask).has(userId)) refuse('该员工不在您的管理范围内', 403)
}
export function needVisibleWages(ask: Ask, userId: number) {
  if (!peopleWithVisibleWages(ask).has(userId)) refuse('没有权限查看他人工资', 403)
}

/** Whoever was put in charge of some teams, or has the right for some, decides about the work of those only. */
export function needManagedTeam(ask: Ask, groupId: unknown, right?: Right) {
  const teams = (right && teamsWithin(ask, right)) ?? managedTeams(ask)
  if (teams && !teams.has(Number(groupId))) refuse('该班组不在您的管理范围内', 403)
}

/** Who works in a team may look into it, and so may who runs the factory. */
export function visibleTeam(ask: Ask, id: unknown) {
  const group = ask.rowThen('group', Number(id))
  if (group?.factory_id !== ask.factoryId) return refuse('班组不存在', 404)
  if (!belongsTo(group, ask.user) && !isBoss(ask) && ask.user.factory_role !== 'manager')
    refuse('只能查看自己的班组', 403)
  return group
}

/** What decides over somebody's own money and time is for somebody above him; above the boss there is nobody. */
export function needSuperior(ask: Ask, userId: number, what: string) {
  if (userId === ask.user.id && !isBoss(ask)) refuse(`自己的${what}要由上级决定`, 403)
}

/** A person the asker may decide about: within the teams in charge, and the boss only by himself. */
export function subordinate(ask: Ask, id: unknown) {
  const member = memberOf(ask, id)
  if (member.factory_role === 'boss' && !isBoss(ask)) refuse('不能修改老板的资料', 403)
  const teams = managedTeams(ask)
  if (teams && !teams.has(member.group_id ?? 0)) refuse('该员工不在您的管理范围内', 403)
  return member
}

/** Somebody whose rights the asker may change: never his own, nor those of a leader who may do what he may not. */
export function memberWithEditableRights(ask: Ask, id: unknown) {
  const member = subordinate(ask, id)
  if (isBoss(ask)) return member
  if (member.id === ask.user.id) refuse('不能修改自己的权限', 403)
  needNoFewerRights(ask, member)
  return member
}

/** Who decides about others' work, pay or rights. */
const LEADS = rights('member_mgmt payroll.approve role.manage permission.manage')

/**
 * Whoever leads others and may do more than the asker keeps what he may do, until somebody above both decides otherwise. A
 * keeper of a warehouse has rights that an administrator lacks, and is still his to look after.
 */
export function needNoFewerRights(ask: Ask, member: Account) {
  if (!isBoss(ask) && mayDo(ask.db, member, ...LEADS) && rightLackedByAsker(ask, member))
    refuse(`${member.nickname}的权限比您多，请老板来决定`, 403)
}

/** Somebody whose rights the asker may read: lists show him nobody else either. */
export function memberWithReadableRights(ask: Ask, id: unknown) {
  const member = memberOf(ask, id)
  needManagedPerson(ask, member.id)
  return member
}
