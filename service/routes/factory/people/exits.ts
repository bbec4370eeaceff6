import type { StaffMember } from '../../../../src/core/model/people/staff'
import type { Api, ApiRequest } from '../../../api'
import { addDays, today } from '../../../clock'
import { requestedDay, text } from '../../../fields'
import { payTermsIn } from '../../../payTerms'
import { refuse } from '../../../refusal'
import { paged } from '../../../resource'
import { sendMessage } from '../../messages'
import { memberOf, membersOf, memberTerms } from '../base/members'
import { rosterView, teamsOnRoster } from '../base/roster'
import { audit, byId, needBoss, ownRows } from '../base/shared'
import { bindToTier } from '../pay/tierBindings'
import { removeAbsences } from './attendance'
import { invite } from './joining'
import { endMembership, enterFactory } from './membership'

/**
 * Former members who haven't been rehired, as rows of the staff list with their last team. Only those whom
 * the user may see.
 */
export function formerMembers(request: ApiRequest) {
  if (!request.may('member.read')) return []
  const teams = teamsOnRoster(request)
  const groups = byId(ownRows(request, 'group'))
  const exits = ownRows(request, 'exit', { status: 'left' })
  return (teams ? exits.filter(({ group_id }) => teams.has(group_id ?? 0)) : exits).map(
    (exit): StaffMember => ({
      id: exit.user_id,
      user_id: exit.user_id,
      permanent_id: String(exit.user_id),
      name: exit.worker_name,
      phone: exit.phone,
      factory_role: exit.factory_role,
      role: exit.factory_role,
      factory_id: request.factoryId,
      group_id: exit.group_id,
      group_name: groups.get(exit.group_id ?? 0)?.name ?? null,
      tier_id: null,
      status: 'resigned',
      employment_status: 'resigned',
    }),
  )
}

/**
 * Rehires a former member with his previous team and pay, which only the boss may do. If he manages his own
 * account, invites him instead and returns undefined.
 */
export function rehire(request: ApiRequest, userId: number) {
  needBoss(request)
  const exits = ownRows(request, 'exit', { user_id: userId, status: 'left' })
  const last = exits.at(-1) ?? refuse('没有找到离职记录', 404)
  const account = request.db.get('account', userId) ?? refuse('该员工已注销账号')
  if (account.factory_id) refuse('该员工已加入工厂')
  const team = ownRows(request, 'group').find((group) => group.id === last.group_id)
  const terms = {
    ...payTermsIn(memberTerms(request, account)(last.date)),
    factory_role: last.factory_role ?? 'worker',
    group_id: team?.id ?? null,
  }
  // A person who has chosen his own password has to accept the invitation himself.
  if (!account.need_change_password) {
    invite(request, userId, { terms, tier_id: last.tier_id })
    return undefined
  }
  const member = enterFactory(request, userId, request.factoryId, terms)
  if (last.tier_id) bindToTier(request, userId, last.tier_id)
  return member
}

function endEmployment(request: ApiRequest) {
  needBoss(request)
  const { body } = request
  const member = memberOf(request, body.user_id)
  const type = text(body.type) === 'fire' ? 'fire' : 'exit'
  const date = requestedDay(body.date)
  if (date > today()) refuse('离职日期不能晚于今天')
  // Later days aren't paid, so a wrong year would cost him all wages of the month.
  if (date < text(member.joined_at).slice(0, 10)) refuse('离职日期不能早于入职日期')
  const what = `${member.nickname}${type === 'fire' ? '被开除' : '离职'}`
  audit(request, '人员', what)
  const managers = membersOf(request).filter(
    ({ id, factory_role }) => factory_role === 'manager' && id !== member.id,
  )
  sendMessage(request.db, managers, {
    type: 'system',
    title: '人员变动',
    content: `${what}，最后一天是 ${date}。`,
  })
  // If the exit is entered some days later, he has been marked absent meanwhile.
  removeAbsences(request, member.id, [addDays(date, 1), today()])
  return endMembership(request, member, { type, date, reason: text(body.reason) })
}

/** Endpoints for people who leave the factory or are rehired. */
export function addExitRoutes(api: Api) {
  api.get('/exits', (request) => {
    needBoss(request)
    const { type = 'all' } = request.query
    const rows = ownRows(request, 'exit').filter((row) => type === 'all' || row.type === type)
    return paged(rows.reverse(), request.query, 20)
  })
  api.post('/exits', endEmployment)
  api.put('/exits/:id/reemploy', (request) => {
    const member = rehire(request, request.id)
    return member ? rosterView(request)(member) : { id: request.id, invited: true }
  })
}
