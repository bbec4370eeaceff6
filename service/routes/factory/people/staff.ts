/*
 * Serves the staff list in several forms and adds, changes, moves and removes members. Reading
 * starts from the factory's members, narrows them to those the user may see and formats them with
 * rosterView. For writing, the functions named requested… parse one part of the body each and
 * refuse bad input, and the functions of the membership module then carry out joining, moving and
 * leaving. An account records in opened_by which factory created it, and that decides whether the
 * factory may change its login.
 */
import type { AgreedPay } from '../../../../src/core/model/pay/agreedWage'
import { positionName } from '../../../../src/core/model/people/positions'
import type { NewStaff, StaffFields } from '../../../../src/core/model/people/staff'
import { isShopFloor } from '../../../../src/core/model/work/shopFloor'
import {
  type Account,
  changeAccount,
  type FactoryRole,
  hashPassword,
  NEW_ACCOUNT,
  newShareCode,
  revokeSessions,
} from '../../../accounts'
import type { Api, ApiRequest } from '../../../api'
import type { AllFields } from '../../../database'
import { flag, mentions, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { paged } from '../../../resource'
import { initialPassword, operatorPhone } from '../../../settings'
import { sendMessage } from '../../messages'
import {
  memberWithEditableRights,
  managedPeople,
  needNoFewerRights,
  managedMember,
  managedTeams,
} from '../base/managedPeople'
import { membersOf } from '../base/members'
import { rosterView, teamsOnRoster } from '../base/roster'
import { audit, idsOf, isBoss, needBoss, ownRows } from '../base/shared'
import { changeMember, changedPayFields } from '../pay/agreedWages'
import { formerMembers, rehire } from './exits'
import { targetTeamId } from './groups'
import { endMembership, enterFactory, moveMember, placeMember } from './membership'

/**
 * The positions that a request can assign. The boss isn't among them, so asking for that position
 * is refused as unknown.
 */
const ROLES: FactoryRole[] = [
  'manager',
  'director',
  'admin',
  'finance',
  'inspector',
  'warehouse',
  'supervisor',
  'leader',
  'worker',
]

/**
 * Parses a member's position. Only the boss may assign one above worker, and nobody can assign a second boss.
 */
function requestedRole(request: ApiRequest, before?: FactoryRole | null) {
  const requested = text(request.body.role ?? request.body.factory_role)
  // Comes before the checks below, so that someone who isn't the boss can send an unchanged
  // position along with other edits. A new person without a position becomes a worker.
  if (!requested || requested === before) return before ?? 'worker'
  if (before === 'boss') refuse('老板不能改变自己的职位')
  const role = ROLES.find((each) => each === requested) ?? refuse('没有这个职位')
  // Anyone but the boss can only enter a new person as worker. Even a change from leader to worker
  // is refused, because the person already has a position.
  if (!isBoss(request) && (role !== 'worker' || before)) refuse('仅老板可以改变职位', 403)
  return role
}

function roster(request: ApiRequest) {
  const { keyword = '', group_id, ungrouped } = request.query
  // Uses || so that an empty parameter counts as missing. A team's list includes former members
  // unless a status is given: group_id=4 alone means all, no parameter at all means active.
  const status = request.query.status || request.query.employment_status || (group_id ? 'all' : 'active')
  // Without a set of teams there is no limit. With one, a member without a team is looked up as 0.
  const teams = teamsOnRoster(request)
  const active = membersOf(request)
    .filter((member) => !teams || teams.has(member.group_id ?? 0))
    .map(rosterView(request))
  // The status resigned leaves out the active members, and only all or resigned add the former
  // ones. Any other value, such as ungrouped, lists active members.
  const people = [
    ...(status === 'resigned' ? [] : active),
    ...(/all|resigned/.test(status) ? formerMembers(request) : []),
  ]
  // Clients can ask for people without a team by the parameter ungrouped or by the status of that
  // name.
  const isWithoutTeam = flag(ungrouped) || ungrouped === 'true' || status === 'ungrouped'
  // The filters add up, so a team together with ungrouped gives nobody. group_id is text in the
  // query and must become a number for the comparison.
  return people
    .filter((person) => !isWithoutTeam || !person.group_id)
    .filter((person) => !group_id || person.group_id === Number(group_id))
    .filter((person) => mentions(keyword, person.name, person.phone, person.id))
}

function addRosterRoutes(api: Api) {
  api.get('/factory/staff', (request) => paged(roster(request), request.query))
  // Ids that aren't members or that the user doesn't manage are left out without an error, so
  // total can be smaller than the number of ids sent.
  api.post('/factory/staff/batch-get', (request) => {
    const ids = idsOf(request.body.ids)
    const people = managedPeople(request)
    const list = membersOf(request)
      .filter(({ id }) => ids.includes(id) && people.has(id))
      .map(rosterView(request))
    return { list, total: list.length }
  })
  // Shared by the lists below, which differ only in the positions they choose. It includes only
  // people whom the user manages.
  const listMembers = (request: ApiRequest, choose: (member: Account) => boolean) => {
    const people = managedPeople(request)
    const list = membersOf(request)
      .filter((member) => choose(member) && people.has(member.id))
      .map(rosterView(request))
    return { list, total: list.length }
  }
  api.get('/factory/staff/managers', (request) => {
    const { list, total } = listMembers(request, ({ factory_role }) => !isShopFloor(factory_role))
    return { managers: list, total }
  })
  /**
   * For selection lists: only the fields that identify a worker, because these lists contain the whole shop
   * floor.
   */
  api.get('/factory/staff/workers', (request) => {
    const { list, total } = listMembers(request, ({ factory_role }) => isShopFloor(factory_role))
    const workers = list.map(({ id, name, phone, group_id, group_name, status }) => {
      return { id, name, phone, group_id, group_name, status }
    })
    return { list: workers, total }
  })
  api.get('/factory/staff/employees', (request) =>
    listMembers(request, ({ factory_role }) => factory_role !== 'boss'),
  )
  api.get('/factory/staff/transfer-targets', (request) => {
    // No set of teams means that the user isn't limited, so he gets every team of the factory.
    const teams = managedTeams(request)
    const list = ownRows(request, 'group')
      .filter(({ id }) => !teams || teams.has(id))
      .map(({ id, name }) => ({ id, name }))
    return { list, total: list.length }
  })
  api.get('/factory/retro-permissions', (request) => {
    return {
      user_ids: membersOf(request)
        .filter(({ can_retro_record }) => can_retro_record)
        .map(({ id }) => id),
    }
  })
}

/**
 * Refuses changes to the login of a member who registered himself, because his account also holds private
 * records.
 */
function needAccountOfFactory(request: ApiRequest, { opened_by, nickname }: Account) {
  needBoss(request)
  // addStaff stores the factory's id in opened_by; with any other value there, the login isn't the
  // factory's to change.
  if (opened_by !== request.factoryId) refuse(`${nickname}的账号由本人注册，密码和手机号只能由本人修改`, 403)
}

/**
 * Parses a member's phone number. It is unverified, so the number of the service's operator counts as taken.
 */
function requestedPhone(request: ApiRequest, before?: Account) {
  const { db, body } = request
  const phone = text(body.phone) || null
  // A missing or unchanged number returns before the ownership check. Otherwise no other field of
  // a member who registered himself could be edited when the form sends his number along.
  if (before && (body.phone === undefined || phone === before.phone)) return before.phone
  if (before) needAccountOfFactory(request, before)
  // A 1 and ten more digits, 11 in all. An empty number was turned into null above and is
  // accepted, which removes a member's number.
  if (phone && !/^1\d{10}$/.test(phone)) refuse('请填写正确的手机号')
  // The search isn't limited to this factory, so a number used by an account elsewhere is taken
  // too.
  const isTaken = phone === operatorPhone() || (phone && db.first('account', { phone }))
  return isTaken ? refuse(before ? '该手机号已被使用' : '该手机号已注册，请让对方用邀请码加入') : phone
}

/** Parses a new password for a member, who has to change it at the first sign-in; empty if there is none. */
function requestedPassword(request: ApiRequest, before?: Account) {
  const password = text(request.body.password)
  if (password && before) needAccountOfFactory(request, before)
  // An empty password is returned as it is, and the callers decide: addStaff falls back to the
  // initial password, changeStaff leaves the login alone.
  return password && password.length < 8 ? refuse('密码至少 8 位') : password
}

/**
 * Omits what changeStaff handles apart from the person's data: pay, team, status and the snapshot
 * for detecting outdated edits.
 */
type Person = NewStaff & Omit<StaffFields, keyof AgreedPay | 'groupId' | 'status' | 'expected_snapshot'>
/** Parses a member's data except his pay. Missing fields keep their value. */
function requestedPerson(request: ApiRequest, before?: Account) {
  const { name } = request.body
  // Returned under two names below. Callers take role out for their own use, while factory_role
  // stays among the fields to be stored.
  const factory_role = requestedRole(request, before?.factory_role)
  return {
    name: name === undefined && before ? before.nickname : text(name, 'name') || refuse('请填写姓名'),
    phone: requestedPhone(request, before),
    password: requestedPassword(request, before),
    role: factory_role,
    factory_role,
  } satisfies AllFields<Person>
}

const auditPosition = (request: ApiRequest, { nickname }: Account, role: FactoryRole) =>
  audit(request, '人员', `${nickname}改任${positionName(role)}`)

/**
 * Promotes a member who was entered by phone number. Refuses if the name doesn't match, since the number may
 * be mistyped.
 */
function promote(request: ApiRequest, member: Account) {
  // Reached from addStaff when the phone number belongs to a member, so that entering him again
  // changes his position instead of creating a second account.
  const { nickname, factory_role: before } = member
  const factory_role = requestedRole(request, before)
  // Without a position in the request, requestedRole returns the present one, and the person
  // counts as already entered. Shop floor positions aren't a promotion either.
  if (factory_role === before || isShopFloor(factory_role)) refuse(`${nickname}已经在厂里了`)
  if (text(request.body.name) !== nickname) refuse(`这个手机号是厂里「${nickname}」的，请核对姓名`)
  // A password typed here would have no effect, so it is refused rather than dropped silently.
  if (text(request.body.password)) refuse(`${nickname}已有账号，密码请留空`)
  auditPosition(request, member, factory_role)
  return rosterView(request)(changeMember(request, member.id, { factory_role }))
}

function addStaff(request: ApiRequest) {
  const phone = text(request.body.phone)
  // Searches only this factory's members. A number that belongs to someone outside it goes on to
  // requestedPhone, which refuses it.
  const known = phone && membersOf(request).find((member) => member.phone === phone)
  if (known) return promote(request, known)
  const { name, password, role: factory_role, ...person } = requestedPerson(request)
  // The account is created first, because enterFactory needs its id to make it a member.
  // need_change_password is set even if a password was chosen, since someone else knows it.
  const { id } = request.db.insert('account', {
    ...NEW_ACCOUNT,
    ...person,
    username: name,
    nickname: name,
    password: hashPassword(password || initialPassword()),
    need_change_password: true,
    opened_by: request.factoryId,
    share_code: newShareCode(request.db),
  })
  audit(request, '人员', `新增员工${name}`)
  return rosterView(request)(enterFactory(request, id, request.factoryId, { factory_role }))
}

/**
 * Serves deletion, the leave endpoint and a change of status to resigned, so all three apply the
 * same checks and leave the same audit entry.
 */
function removeMember(request: ApiRequest) {
  const member = managedMember(request, request.id)
  needNoFewerRights(request, member)
  audit(request, '人员', `${member.nickname}移出工厂`)
  return endMembership(request, member, { reason: text(request.body.reason) })
}

function changeStaff(request: ApiRequest) {
  const { body, db } = request
  // Leaving ends the request here: apart from the reason, the other fields of the body aren't
  // applied. The right to delete staff is demanded because this way to remove someone goes through
  // the endpoint for edits.
  if (text(body.status) === 'resigned') {
    request.demand('staff.delete')
    return removeMember(request)
  }
  // Keeps the former member's data from before the rehiring, which is needed for the comparison
  // below. It is falsy for anyone who hasn't left.
  const left = text(body.status) === 'active' && formerMembers(request).find(({ id }) => id === request.id)
  // If rehire doesn't bring him back at once, he is reported as invited and the other fields of
  // the request are not applied.
  if (left && !rehire(request, request.id)) return { ...left, invited: true }
  // Must follow rehire, because a former member is found among the members only once he is back.
  const member = managedMember(request, request.id)
  // A client that rehires someone saw him as resigned, so its snapshot is compared with that state
  // and not with the one that rehire has just produced.
  request.needUnchanged(left || rosterView(request)(member))
  const { name: nickname, password, role, ...person } = requestedPerson(request, member)
  if (role !== member.factory_role) auditPosition(request, member, role)
  const fields = { ...person, nickname, ...changedPayFields(request, member) }
  if (password) {
    Object.assign(fields, { password: hashPassword(password), need_change_password: true })
    // Ends his existing sessions, so that he has to sign in with the new password.
    revokeSessions(db, member.id)
    audit(request, '人员', `重置${member.nickname}的登录密码`)
    // Tells him who reset the password, but doesn't contain it.
    const content = `${request.user.nickname}重置了您的登录密码。登录后请先设置自己的新密码。`
    sendMessage(db, [member], { type: 'system', title: '登录密码已重置', content })
  }
  // The fields are stored before any move, so that the team is checked and assigned with the
  // changed member, including a new position.
  const changed = changeMember(request, member.id, fields)
  const { groupId } = body
  // Only a missing groupId leaves the team alone. null is passed on as a requested team like any
  // other value.
  return rosterView(request)(
    groupId === undefined ? changed : moveMember(request, changed, targetTeamId(request, groupId, changed)),
  )
}

function addChangeRoutes(api: Api) {
  api.post('/factory/staff', addStaff)
  api.put('/factory/staff/:id', changeStaff)
  api.delete('/factory/staff/:id', removeMember)
  api.post('/factory/staff/:id/leave', removeMember)
  api.post('/factory/staff/:id/transfer', (request) => {
    const member = managedMember(request, request.id)
    // Changes the team and nothing else, unlike the edit above, so it neither compares a snapshot
    // nor parses other fields.
    return rosterView(request)(
      placeMember(request, member, targetTeamId(request, request.body.toGroupId, member)),
    )
  })
  api.put('/factory/staff/:id/retro-permission', (request) => {
    const member = memberWithEditableRights(request, request.id)
    // The account gets the flag as a boolean, while the response gives it as 1 or 0.
    const can_retro_record = flag(request.body.enabled)
    changeAccount(request.db, member.id, { can_retro_record })
    audit(request, '权限', `${can_retro_record ? '开通' : '收回'}${member.nickname}的补记权限`)
    return { id: member.id, can_retro_record: Number(can_retro_record) }
  })
}

/** Endpoints for the staff list and for adding, changing and removing members. */
export function addStaffRoutes(api: Api) {
  addRosterRoutes(api)
  addChangeRoutes(api)
}
