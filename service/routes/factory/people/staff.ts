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
import type { Api, Ask } from '../../../api'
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
import { rosterView } from '../base/roster'
import { audit, idsOf, isBoss, needBoss, ownRows } from '../base/shared'
import { changeMember, changedPayFields } from '../pay/agreedWages'
import { formerMembers, rehire } from './exits'
import { teamAsked } from './groups'
import { endMembership, enterFactory, moveMember, placeMember } from './membership'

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
function roleAsked(ask: Ask, before?: FactoryRole | null) {
  const asked = text(ask.body.role ?? ask.body.factory_role)
  if (!asked || asked === before) return before ?? 'worker'
  if (before === 'boss') refuse('老板不能改变自己的职位')
  const role = ROLES.find((each) => each === asked) ?? refuse('没有这个职位')
  if (!isBoss(ask) && (role !== 'worker' || before)) refuse('仅老板可以改变职位', 403)
  return role
}

function roster(ask: Ask) {
  const { keyword = '', group_id, ungrouped } = ask.query
  const status = ask.query.status || ask.query.employment_status || (group_id ? 'all' : 'active')
  const teams = managedTeams(ask)
  const active = membersOf(ask)
    .filter((member) => !teams || teams.has(member.group_id ?? 0))
    .map(rosterView(ask))
  const people = [
    ...(status === 'resigned' ? [] : active),
    ...(/all|resigned/.test(status) ? formerMembers(ask) : []),
  ]
  const isWithoutTeam = flag(ungrouped) || ungrouped === 'true' || status === 'ungrouped'
  return people
    .filter((person) => !isWithoutTeam || !person.group_id)
    .filter((person) => !group_id || person.group_id === Number(group_id))
    .filter((person) => mentions(keyword, person.name, person.phone, person.id))
}

function answerRoster(api: Api) {
  api.get('/factory/staff', (ask) => paged(roster(ask), ask.query))
  api.post('/factory/staff/batch-get', (ask) => {
    const ids = idsOf(ask.body.ids)
    const people = managedPeople(ask)
    const list = membersOf(ask)
      .filter(({ id }) => ids.includes(id) && people.has(id))
      .map(rosterView(ask))
    return { list, total: list.length }
  })
  const few = (ask: Ask, choose: (member: Account) => boolean) => {
    const people = managedPeople(ask)
    const list = membersOf(ask)
      .filter((member) => choose(member) && people.has(member.id))
      .map(rosterView(ask))
    return { list, total: list.length }
  }
  api.get('/factory/staff/managers', (ask) => {
    const { list, total } = few(ask, ({ factory_role }) => !isShopFloor(factory_role))
    return { managers: list, total }
  })
  /**
   * For selection lists: only the fields that identify a worker, because these lists contain the whole shop
   * floor.
   */
  api.get('/factory/staff/workers', (ask) => {
    const { list, total } = few(ask, ({ factory_role }) => isShopFloor(factory_role))
    const told = list.map(({ id, name, phone, group_id, group_name, status }) => {
      return { id, name, phone, group_id, group_name, status }
    })
    return { list: told, total }
  })
  api.get('/factory/staff/employees', (ask) => few(ask, ({ factory_role }) => factory_role !== 'boss'))
  api.get('/factory/staff/transfer-targets', (ask) => {
    const teams = managedTeams(ask)
    const list = ownRows(ask, 'group')
      .filter(({ id }) => !teams || teams.has(id))
      .map(({ id, name }) => ({ id, name }))
    return { list, total: list.length }
  })
  api.get('/factory/retro-permissions', (ask) => {
    return {
      user_ids: membersOf(ask)
        .filter(({ can_retro_record }) => can_retro_record)
        .map(({ id }) => id),
    }
  })
}

/**
 * Refuses changes to the login of a member who registered himself, because his account also holds private
 * records.
 */
function needAccountOfFactory(ask: Ask, { opened_by, nickname }: Account) {
  needBoss(ask)
  if (opened_by !== ask.factoryId) refuse(`${nickname}的账号由本人注册，密码和手机号只能由本人修改`, 403)
}

/**
 * Parses a member's phone number. It is unverified, so the number of the service's operator counts as taken.
 */
function phoneAsked(ask: Ask, before?: Account) {
  const { db, body } = ask
  const phone = text(body.phone) || null
  if (before && (body.phone === undefined || phone === before.phone)) return before.phone
  if (before) needAccountOfFactory(ask, before)
  if (phone && !/^1\d{10}$/.test(phone)) refuse('请填写正确的手机号')
  const isTaken = phone === operatorPhone() || (phone && db.first('account', { phone }))
  return isTaken ? refuse(before ? '该手机号已被使用' : '该手机号已注册，请让对方用邀请码加入') : phone
}

/** Parses a new password for a member, who has to change it at the first sign-in; empty if there is none. */
function passwordAsked(ask: Ask, before?: Account) {
  const password = text(ask.body.password)
  if (password && before) needAccountOfFactory(ask, before)
  return password && password.length < 8 ? refuse('密码至少 8 位') : password
}

type Person = NewStaff & Omit<StaffFields, keyof AgreedPay | 'groupId' | 'status' | 'expected_snapshot'>
/** Parses a member's data except his pay. Missing fields keep their value. */
function personAsked(ask: Ask, before?: Account) {
  const { name } = ask.body
  const factory_role = roleAsked(ask, before?.factory_role)
  return {
    name: name === undefined && before ? before.nickname : text(name, 'name') || refuse('请填写姓名'),
    phone: phoneAsked(ask, before),
    password: passwordAsked(ask, before),
    role: factory_role,
    factory_role,
  } satisfies AllFields<Person>
}

const auditPosition = (ask: Ask, { nickname }: Account, role: FactoryRole) =>
  audit(ask, '人员', `${nickname}改任${positionName(role)}`)

/**
 * Promotes a member who was entered by phone number. Refuses if the name doesn't match, since the number may
 * be mistyped.
 */
function promote(ask: Ask, member: Account) {
  const { nickname, factory_role: before } = member
  const factory_role = roleAsked(ask, before)
  if (factory_role === before || isShopFloor(factory_role)) refuse(`${nickname}已经在厂里了`)
  if (text(ask.body.name) !== nickname) refuse(`这个手机号是厂里「${nickname}」的，请核对姓名`)
  if (text(ask.body.password)) refuse(`${nickname}已有账号，密码请留空`)
  auditPosition(ask, member, factory_role)
  return rosterView(ask)(changeMember(ask, member.id, { factory_role }))
}

function addStaff(ask: Ask) {
  const phone = text(ask.body.phone)
  const known = phone && membersOf(ask).find((member) => member.phone === phone)
  if (known) return promote(ask, known)
  const { name, password, role: factory_role, ...person } = personAsked(ask)
  const { id } = ask.db.insert('account', {
    ...NEW_ACCOUNT,
    ...person,
    username: name,
    nickname: name,
    password: hashPassword(password || initialPassword()),
    need_change_password: true,
    opened_by: ask.factoryId,
    share_code: newShareCode(ask.db),
  })
  audit(ask, '人员', `新增员工${name}`)
  return rosterView(ask)(enterFactory(ask, id, ask.factoryId, { factory_role }))
}

function removeMember(ask: Ask) {
  const member = managedMember(ask, ask.id)
  needNoFewerRights(ask, member)
  audit(ask, '人员', `${member.nickname}移出工厂`)
  return endMembership(ask, member, { reason: text(ask.body.reason) })
}

function changeStaff(ask: Ask) {
  const { body, db } = ask
  if (text(body.status) === 'resigned') {
    ask.demand('staff.delete')
    return removeMember(ask)
  }
  const left = text(body.status) === 'active' && formerMembers(ask).find(({ id }) => id === ask.id)
  if (left && !rehire(ask, ask.id)) return { ...left, invited: true }
  const member = managedMember(ask, ask.id)
  ask.needUnchanged(left || rosterView(ask)(member))
  const { name: nickname, password, role, ...person } = personAsked(ask, member)
  if (role !== member.factory_role) auditPosition(ask, member, role)
  const fields = { ...person, nickname, ...changedPayFields(ask, member) }
  if (password) {
    Object.assign(fields, { password: hashPassword(password), need_change_password: true })
    revokeSessions(db, member.id)
    audit(ask, '人员', `重置${member.nickname}的登录密码`)
    const content = `${ask.user.nickname}重置了您的登录密码。登录后请先设置自己的新密码。`
    sendMessage(db, [member], { type: 'system', title: '登录密码已重置', content })
  }
  const changed = changeMember(ask, member.id, fields)
  const { groupId } = body
  return rosterView(ask)(
    groupId === undefined ? changed : moveMember(ask, changed, teamAsked(ask, groupId, changed)),
  )
}

function answerChanges(api: Api) {
  api.post('/factory/staff', addStaff)
  api.put('/factory/staff/:id', changeStaff)
  api.delete('/factory/staff/:id', removeMember)
  api.post('/factory/staff/:id/leave', removeMember)
  api.post('/factory/staff/:id/transfer', (ask) => {
    const member = managedMember(ask, ask.id)
    return rosterView(ask)(placeMember(ask, member, teamAsked(ask, ask.body.toGroupId, member)))
  })
  api.put('/factory/staff/:id/retro-permission', (ask) => {
    const member = memberWithEditableRights(ask, ask.id)
    const can_retro_record = flag(ask.body.enabled)
    changeAccount(ask.db, member.id, { can_retro_record })
    audit(ask, '权限', `${can_retro_record ? '开通' : '收回'}${member.nickname}的补记权限`)
    return { id: member.id, can_retro_record: Number(can_retro_record) }
  })
}

/** Endpoints for the staff list and for adding, changing and removing members. */
export function answerStaff(api: Api) {
  answerRoster(api)
  answerChanges(api)
}
