import type { Account } from '../../../accounts'
import type { ApiRequest } from '../../../api'
import { type Condition, oneOf } from '../../../conditions'
import { rightLackedByUser, mayDo, READS_WAGES, type Right, rights, teamsOfRight } from '../../../permissions'
import { refuse } from '../../../refusal'
import { memberOf, membersOf } from './members'
import { isBoss, ownRows } from './shared'
import { belongsTo, withSubgroups } from './teams'

/**
 * The teams that the user is limited to as a manager, with their subteams; undefined without a limit, so for
 * ordinary members too.
 */
export function managedTeams(request: ApiRequest) {
  const scope = request.user.scope_group_ids ?? []
  return isBoss(request) || !scope.length ? undefined : withSubgroups(ownRows(request, 'group'), scope)
}

/**
 * A filter for these people, or for everyone without ids: `has` tests a user id, and `rows` returns a query
 * condition.
 */
const peopleFilter = (ids?: number[]) => {
  const known = ids && new Set(ids)
  const has = (userId: number) => !known || known.has(userId)
  /** With a user id, the condition matches this person's rows only, and none if he isn't among the people. */
  function rows(userId?: number): { user_id?: number | Condition } {
    if (userId) return { user_id: has(userId) ? userId : oneOf([]) }
    return known ? { user_id: oneOf(known) } : {}
  }
  return { has, rows }
}

/**
 * A filter (`has`, `rows`) for the user and the members of the teams that he is limited to; for everyone
 * without a limit.
 */
export const managedPeople = (request: ApiRequest) => membersOfTeams(request, managedTeams(request))

/**
 * A filter (`has`, `rows`) for the user and the members of these teams; for everyone if `teams` is missing.
 */
export function membersOfTeams(request: ApiRequest, teams?: Set<number>) {
  if (!teams) return peopleFilter()
  const members = membersOf(request).filter(({ group_id }) => teams.has(group_id ?? 0))
  return peopleFilter([request.user.id, ...members.map(({ id }) => id)])
}
/** The teams to which the user's right is limited, with their subteams; undefined if it isn't limited. */
export function teamsWithin(request: ApiRequest, right: Right) {
  const teams = isBoss(request) ? undefined : teamsOfRight(request.db, request.user, right)
  return teams && withSubgroups(ownRows(request, 'group'), teams)
}
/**
 * A filter (`has`, `rows`) for the people whose data the user may read by this right. Without the right, only
 * himself.
 */
export function visiblePeople(request: ApiRequest, right: Right) {
  if (!request.may(right)) return peopleFilter([request.user.id])
  return membersOfTeams(request, teamsWithin(request, right) ?? managedTeams(request))
}
/**
 * Refuses access to factory-wide data if the user lacks the right or has it for some teams only. Being
 * limited to some teams as a manager doesn't matter here.
 */
export function needFactoryWideRight(request: ApiRequest, right: Right) {
  if (!request.may(right)) refuse('没有权限查看全厂数据', 403)
  if (teamsWithin(request, right)) refuse('您的权限只限部分班组，不能查看全厂数据', 403)
}
/** A filter (`has`, `rows`) for the people whose wages the user may see, himself included. */
export const peopleWithVisibleWages = (request: ApiRequest) => visiblePeople(request, READS_WAGES)

export function needManagedPerson(request: ApiRequest, userId: number) {
  if (!managedPeople(request).has(userId)) refuse('该员工不在您的管理范围内', 403)
}
export function needVisibleWages(request: ApiRequest, userId: number) {
  if (!peopleWithVisibleWages(request).has(userId)) refuse('没有权限查看他人工资', 403)
}

/**
 * Refuses teams outside the user's scope: those to which the given right is limited, or else those that he
 * manages.
 */
export function needManagedTeam(request: ApiRequest, groupId: unknown, right?: Right) {
  const teams = (right && teamsWithin(request, right)) ?? managedTeams(request)
  if (teams && !teams.has(Number(groupId))) refuse('该班组不在您的管理范围内', 403)
}

/**
 * Returns a team, or refuses if the user may not see it. Its members, its leader, the boss and every manager
 * may.
 */
export function visibleTeam(request: ApiRequest, id: unknown) {
  const group = request.rowAtEntry('group', Number(id))
  if (group?.factory_id !== request.factoryId) return refuse('班组不存在', 404)
  if (!belongsTo(group, request.user) && !isBoss(request) && request.user.factory_role !== 'manager')
    refuse('只能查看自己的班组', 403)
  return group
}

/**
 * Refuses decisions about the user's own money and time, which the message names (`subject`). Only the boss
 * may decide about himself.
 */
export function needSuperior(request: ApiRequest, userId: number, subject: string) {
  if (userId === request.user.id && !isBoss(request)) refuse(`自己的${subject}要由上级决定`, 403)
}

/**
 * Returns a member, or refuses if he is outside the teams that the user is limited to. Only the boss may
 * manage a boss.
 */
export function managedMember(request: ApiRequest, id: unknown) {
  const member = memberOf(request, id)
  if (member.factory_role === 'boss' && !isBoss(request)) refuse('不能修改老板的资料', 403)
  const teams = managedTeams(request)
  if (teams && !teams.has(member.group_id ?? 0)) refuse('该员工不在您的管理范围内', 403)
  return member
}

/**
 * Returns a member whose rights the user may change. The boss may change all; others neither their own nor
 * those of a leader who has more rights than they have.
 */
export function memberWithEditableRights(request: ApiRequest, id: unknown) {
  const member = managedMember(request, id)
  if (isBoss(request)) return member
  if (member.id === request.user.id) refuse('不能修改自己的权限', 403)
  needNoFewerRights(request, member)
  return member
}

/** Rights to decide about other people's work, pay or rights. */
const LEADER_RIGHTS = rights('member_mgmt payroll.approve role.manage permission.manage')

/**
 * Refuses changes to a leader who has rights that the user lacks. Members who lead nobody are exempt: an
 * administrator may manage a warehouse keeper, although he lacks warehouse rights.
 */
export function needNoFewerRights(request: ApiRequest, member: Account) {
  if (!isBoss(request) && mayDo(request.db, member, ...LEADER_RIGHTS) && rightLackedByUser(request, member))
    refuse(`${member.nickname}的权限比您多，请老板来决定`, 403)
}

/** Returns a member, or refuses if the user doesn't manage him and so may not read his rights. */
export function memberWithReadableRights(request: ApiRequest, id: unknown) {
  const member = memberOf(request, id)
  needManagedPerson(request, member.id)
  return member
}
