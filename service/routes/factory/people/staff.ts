import {
  type Account,
  type AccountFields,
  changeAccount,
  type FactoryRole,
  hashPassword,
  NEW_ACCOUNT,
  newShareCode,
  revokeSessions,
} from '../../../accounts'
import { positionName } from '../../../../src/core/model/people/positions'
import { isShopFloor } from '../../../../src/core/model/work/shopFloor'
import type { Api, Ask } from '../../../api'
import { addDays, now, today } from '../../../clock'
import { since } from '../../../conditions'
import type { Row } from '../../../database'
import { dayAsked, flag, mentions, text } from '../../../fields'
import { payTermsIn } from '../../../payTerms'
import { checkSnapshot, refuse } from '../../../refusal'
import { paged } from '../../../resource'
import { initialPassword, operatorPhone } from '../../../settings'
import { tell } from '../../messages'
import { teamAsked } from './groups'
import { endMembership, enterFactory, moveMember, placeMember } from './membership'
import { governed, inCharge, needNoLess, subordinate, teamsInCharge } from '../base/inCharge'
import { memberOf, memberTerms, membersOf } from '../base/members'
import { rosterView } from '../base/roster'
import { excuse } from './attendance'
import { placeLent } from './lending'
import { invite } from './joining'
import { bind } from '../pay/tierBindings'
import { changeMember, wagesAsked } from '../pay/agreedWages'
import { audit, byId, idsOf, isBoss, needBoss, own, ownRows } from '../base/shared'
import { steps } from '../base/steps'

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

/** Only the boss makes anybody more than a worker; nobody makes a second boss. */
function roleAsked(ask: Ask, before?: FactoryRole | null) {
  const asked = text(ask.body.role ?? ask.body.factory_role)
  if (!asked || asked === before) return before ?? 'worker'
  if (before === 'boss') refuse('老板不能改变自己的职位')
  const role = ROLES.find((each) => each === asked) ?? refuse('没有这个职位')
  if (!isBoss(ask) && (role !== 'worker' || before)) refuse('仅老板可以改变职位', 403)
  return role
}

/** People who left and were not taken back, as rows of the roster: each in the team that they left. */
function resigned(ask: Ask) {
  if (!ask.may('member.read')) return []
  const teams = teamsInCharge(ask)
  const groups = byId(ownRows(ask, 'group'))
  const exits = ownRows(ask, 'exit', { status: 'left' })
  return (teams ? exits.filter(({ group_id }) => teams.has(group_id ?? 0)) : exits).map((exit) => ({
    id: exit.user_id,
    user_id: exit.user_id,
    permanent_id: String(exit.user_id),
    name: exit.worker_name,
    phone: exit.phone,
    factory_role: exit.factory_role,
    role: exit.factory_role,
    factory_id: ask.factoryId,
    group_id: exit.group_id,
    group_name: groups.get(exit.group_id ?? 0)?.name ?? null,
    tier_id: null,
    status: 'resigned',
    employment_status: 'resigned',
  }))
}

function roster(ask: Ask) {
  const { keyword = '', group_id, ungrouped } = ask.query
  const status = ask.query.status || ask.query.employment_status || (group_id ? 'all' : 'active')
  const teams = teamsInCharge(ask)
  const active = membersOf(ask)
    .filter((member) => !teams || teams.has(member.group_id ?? 0))
    .map(rosterView(ask))
  const people = [
    ...(status === 'resigned' ? [] : active),
    ...(/all|resigned/.test(status) ? resigned(ask) : []),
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
    const people = inCharge(ask)
    const list = membersOf(ask)
      .filter(({ id }) => ids.includes(id) && people.has(id))
      .map(rosterView(ask))
    return { list, total: list.length }
  })
  const few = (ask: Ask, choose: (member: Account) => boolean) => {
    const people = inCharge(ask)
    const list = membersOf(ask)
      .filter((member) => choose(member) && people.has(member.id))
      .map(rosterView(ask))
    return { list, total: list.length }
  }
  api.get('/factory/staff/managers', (ask) => {
    const { list, total } = few(ask, ({ factory_role }) => !isShopFloor(factory_role))
    return { managers: list, total }
  })
  /** To be chosen from, a whole shop floor at once: no more than tells one from another. */
  api.get('/factory/staff/workers', (ask) => {
    const { list, total } = few(ask, ({ factory_role }) => isShopFloor(factory_role))
    const told = list.map(({ id, name, phone, group_id, group_name, status }) => {
      return { id, name, phone, group_id, group_name, status }
    })
    return { list: told, total }
  })
  api.get('/factory/staff/employees', (ask) => few(ask, ({ factory_role }) => factory_role !== 'boss'))
  api.get('/factory/staff/transfer-targets', (ask) => {
    const teams = teamsInCharge(ask)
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

/** The phone number typed for a member, if any. Nobody has proven it: whoever runs the service signs up himself. */
function freePhone({ db, body }: Ask, taken: string) {
  const phone = text(body.phone) || null
  if (phone && !/^1\d{10}$/.test(phone)) refuse('请填写正确的手机号')
  const isTaken = phone === operatorPhone() || (phone && db.first('account', { phone }))
  return isTaken ? refuse(taken) : phone
}

/** The password typed for a member, who must choose another at the first sign-in; empty when there is none. */
function passwordAsked({ body }: Ask) {
  const password = text(body.password)
  return password && password.length < 8 ? refuse('密码至少 8 位') : password
}

function addStaff(ask: Ask) {
  const name = text(ask.body.name, 30) || refuse('请填写姓名')
  const { id } = ask.db.insert('account', {
    ...NEW_ACCOUNT,
    username: name,
    nickname: name,
    phone: freePhone(ask, '该手机号已注册，请让对方用邀请码加入'),
    password: hashPassword(passwordAsked(ask) || initialPassword()),
    need_change_password: true,
    opened_by: ask.factoryId,
    share_code: newShareCode(ask.db),
  })
  audit(ask, '人员', `新增员工${name}`)
  return rosterView(ask)(enterFactory(ask, id, ask.factoryId, { factory_role: roleAsked(ask) }))
}

function letGo(ask: Ask) {
  const member = subordinate(ask, ask.id)
  needNoLess(ask, member)
  audit(ask, '人员', `${member.nickname}移出工厂`)
  return endMembership(ask, member, { reason: text(ask.body.reason) })
}

/** Whoever registered himself keeps a book of his own here: nobody else may get into that account. */
function needAccountOfFactory({ factoryId }: Ask, { opened_by, nickname }: Account) {
  if (opened_by !== factoryId) refuse(`${nickname}的账号由本人注册，密码和手机号只能由本人修改`, 403)
}

/** Somebody who left works here again, in the same team and paid as before; or is asked whether he wants to. */
function takeBack(ask: Ask, id: number) {
  needBoss(ask)
  const exits = ownRows(ask, 'exit', { user_id: id, status: 'left' })
  const last = exits.at(-1) ?? refuse('没有找到离职记录', 404)
  const account = ask.db.get('account', id) ?? refuse('该员工已注销账号')
  if (account.factory_id) refuse('该员工已加入工厂')
  const team = ownRows(ask, 'group').find((group) => group.id === last.group_id)
  const terms = {
    ...payTermsIn(memberTerms(ask, account)(last.date)),
    factory_role: last.factory_role ?? 'worker',
    group_id: team?.id ?? null,
  }
  // Whoever has chosen a password of his own decides himself where he works.
  if (!account.need_change_password) {
    invite(ask, id, { terms, tier_id: last.tier_id })
    return undefined
  }
  const member = enterFactory(ask, id, ask.factoryId, terms)
  if (last.tier_id) bind(ask, id, last.tier_id)
  return member
}

function changeStaff(ask: Ask) {
  const { body, db } = ask
  if (text(body.status) === 'resigned') {
    ask.demand('staff.delete')
    return letGo(ask)
  }
  const left = text(body.status) === 'active' && resigned(ask).find(({ id }) => id === ask.id)
  if (left && !takeBack(ask, ask.id)) return { ...left, invited: true }
  const member = subordinate(ask, ask.id)
  checkSnapshot(left || rosterView(ask)(member), body.expected_snapshot)
  const fields: Partial<AccountFields> = {
    factory_role: roleAsked(ask, member.factory_role),
    ...wagesAsked(ask, member),
  }
  if (fields.factory_role !== member.factory_role)
    audit(ask, '人员', `${member.nickname}改任${positionName(fields.factory_role)}`)
  if (body.name !== undefined) fields.nickname = text(body.name, 30) || refuse('请填写姓名')
  if (body.phone !== undefined && (text(body.phone) || null) !== member.phone) {
    needBoss(ask)
    needAccountOfFactory(ask, member)
    fields.phone = freePhone(ask, '该手机号已被使用')
  }
  const password = passwordAsked(ask)
  if (password) {
    needBoss(ask)
    needAccountOfFactory(ask, member)
    fields.password = hashPassword(password)
    fields.need_change_password = true
    revokeSessions(db, member.id)
    audit(ask, '人员', `重置${member.nickname}的登录密码`)
    const content = `${ask.user.nickname}重置了您的登录密码。登录后请先设置自己的新密码。`
    tell(db, [member], { type: 'system', title: '登录密码已重置', content })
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
  api.delete('/factory/staff/:id', letGo)
  api.post('/factory/staff/:id/leave', letGo)
  api.post('/factory/staff/:id/transfer', (ask) => {
    const member = subordinate(ask, ask.id)
    return rosterView(ask)(placeMember(ask, member, teamAsked(ask, ask.body.toGroupId, member)))
  })
  api.put('/factory/staff/:id/retro-permission', (ask) => {
    const member = governed(ask, ask.id)
    const can_retro_record = flag(ask.body.enabled)
    changeAccount(ask.db, member.id, { can_retro_record })
    return { id: member.id, can_retro_record: Number(can_retro_record) }
  })
  api.put('/factory/wages/:id', (ask) => {
    const member = subordinate(ask, ask.id)
    return rosterView(ask)(changeMember(ask, member.id, wagesAsked(ask, member)))
  })
}

function lent(ask: Ask) {
  const people = byId(membersOf(ask))
  const groups = byId(ownRows(ask, 'group'))
  return (row: Row) => {
    const worker_name = people.get(Number(row.user_id))?.nickname ?? row.worker_name
    return {
      ...row,
      worker_name,
      user_name: worker_name,
      wage_bearer: row.cost_bearer,
      from_group_name: groups.get(Number(row.from_group_id))?.name ?? null,
      to_group_name: groups.get(Number(row.to_group_id))?.name ?? null,
      target_group_name: groups.get(Number(row.to_group_id))?.name ?? null,
    }
  }
}

/** Who was lent out of, or to, the teams that the asker looks after. */
export function lentInSight(ask: Ask) {
  const [people, teams] = [inCharge(ask), teamsInCharge(ask)]
  const show = lent(ask)
  const isOfTeams = ({ from_group_id, to_group_id }: Row) =>
    [from_group_id, to_group_id].some((id) => teams?.has(Number(id)))
  return (row: Row) =>
    ask.may('member.read') && (people.has(Number(row.user_id)) || isOfTeams(row)) ? show(row) : undefined
}

/** A worker lent to another team for a time, and people who left or came back. */
function answerMoves(api: Api) {
  api.get('/secondments', (ask) => {
    const { status = 'all' } = ask.query
    const show = lentInSight(ask)
    const rows = ownRows(ask, 'secondment')
      .filter((row) => status === 'all' || row.status === status)
      .sort((one, other) => other.created_at.localeCompare(one.created_at) || other.id - one.id)
    return paged(
      rows.flatMap((row) => show(row) ?? []),
      ask.query,
      20,
    )
  })
  api.post('/secondments', (ask) => {
    needBoss(ask)
    const { body, db, factoryId } = ask
    const worker = memberOf(ask, body.user_id)
    const target = own(ask, 'group', body.target_group_id ?? body.to_group_id, '请选择目标班组')
    const start_date = dayAsked(body.start_date, '') || refuse('请输入开始日期')
    const end_date = dayAsked(body.end_date, '') || refuse('请输入结束日期')
    if (end_date < start_date) refuse('结束日期不能早于开始日期')
    if (worker.group_id === target.id) refuse('该员工已在这个班组')
    // One that has run out needs nobody to end it.
    const isLent = ownRows(ask, 'secondment', {
      user_id: worker.id,
      status: 'active',
      end_date: since(today()),
    })
    if (isLent.length) refuse('该员工已在借调中')
    const bearer = text(body.cost_bearer ?? body.wage_bearer)
    const row = db.insert('secondment', {
      factory_id: factoryId,
      user_id: worker.id,
      worker_name: worker.nickname,
      from_group_id: worker.group_id ?? null,
      to_group_id: target.id,
      start_date,
      end_date,
      cost_bearer: ['target', 'shared'].includes(bearer) ? bearer : 'original',
      reason: text(body.reason),
      status: 'active',
    })
    placeLent(ask)
    return lent(ask)(row)
  })
  steps(api, '/secondments', 'secondment', {
    end: {
      method: 'put',
      from: ['active'],
      to: 'ended',
      take(row, ask) {
        const ended = { ended_at: now() }
        ask.db.change('secondment', row.id, { ...ended, status: 'ended' })
        placeLent(ask)
        return { ...ended, is_there: false }
      },
      view: lent,
    },
  })

  api.get('/exits', (ask) => {
    needBoss(ask)
    const { type = 'all' } = ask.query
    const rows = ownRows(ask, 'exit').filter((row) => type === 'all' || row.type === type)
    return paged(rows.reverse(), ask.query, 20)
  })
  api.post('/exits', (ask) => {
    needBoss(ask)
    const { body } = ask
    const member = memberOf(ask, body.user_id)
    const type = text(body.type) === 'fire' ? 'fire' : 'exit'
    const date = dayAsked(body.date)
    if (date > today()) refuse('离职日期不能晚于今天')
    // Days after it are not paid: a slip in the year would cost him the whole month's salary.
    if (date < text(member.joined_at).slice(0, 10)) refuse('离职日期不能早于入职日期')
    const what = `${member.nickname}${type === 'fire' ? '被开除' : '离职'}`
    audit(ask, '人员', what)
    const managers = membersOf(ask).filter(
      ({ id, factory_role }) => factory_role === 'manager' && id !== member.id,
    )
    tell(ask.db, managers, { type: 'system', title: '人员变动', content: `${what}，最后一天是 ${date}。` })
    // Told some days later, he has been missed meanwhile.
    excuse(ask, member.id, [addDays(date, 1), today()])
    return endMembership(ask, member, { type, date, reason: text(body.reason) })
  })
  api.put('/exits/:id/reemploy', (ask) => {
    const member = takeBack(ask, ask.id)
    return member ? rosterView(ask)(member) : { id: ask.id, invited: true }
  })
}

export function answerStaff(api: Api) {
  api.eachDay.push(placeLent)
  answerRoster(api)
  answerChanges(api)
  answerMoves(api)
}
