import {
  type Account,
  type AccountFields,
  changeAccount,
  payFieldsOnJoining,
  payFieldsOnLeaving,
} from '../../../accounts'
import type { ApiRequest } from '../../../api'
import { monthAfter, monthOf, now, today } from '../../../clock'
import { oneOf } from '../../../conditions'
import type { Kinds } from '../../../database'
import { refuse } from '../../../refusal'
import { sendMessage } from '../../messages'
import { holdsTier, tiersOn } from '../base/members'
import { ownRows } from '../base/shared'
import { homeTeams } from '../base/teams'
import { noteLateChange } from '../pay/payMonths'
import { resyncAdvances } from '../pay/statements'

/** Moves a member to a team, or to none. If he led his former team, it has no leader afterwards. */
export function moveMember(request: ApiRequest, member: Account, groupId: number | null) {
  if (member.group_id === groupId) return member
  for (const { id, leader_id } of ownRows(request, 'group'))
    if (id === member.group_id)
      request.db.change('group', id, { leader_id: leader_id === member.id ? null : leader_id })
    // Marks the new team as changed, because devices store its number of members.
    else if (id === groupId) request.db.change('group', id, {})
  return changeAccount(request.db, member.id, { group_id: groupId })
}

/** Like `moveMember`, but a delayed request doesn't undo a later move. */
export const placeMember = (request: ApiRequest, member: Account, groupId: number | null) =>
  request.isOverruled(member, 'group_id') ? member : moveMember(request, member, groupId)

/**
 * Makes a person a member of the factory: by default a worker without an agreed wage. A returning member is
 * no longer listed as having left.
 */
export function enterFactory(
  request: ApiRequest,
  userId: number,
  factoryId: number,
  fields: Partial<AccountFields> = {},
) {
  for (const { id } of request.db.find('exit', { factory_id: factoryId, user_id: userId, status: 'left' }))
    request.db.change('exit', id, { status: 'reemployed' })
  return changeAccount(request.db, userId, {
    ...payFieldsOnJoining(request.db.get('account', userId)!),
    factory_id: factoryId,
    factory_role: 'worker',
    joined_at: now(),
    ...fields,
  })
}

/**
 * Ends the person's contracts and rejects leave after the last day. Notifies the bosses of requests and
 * orders that they still have to decide.
 */
function closeOpenMatters(request: ApiRequest, { id: user_id, nickname }: Account, lastDay: string) {
  const { db } = request
  for (const { id } of ownRows(request, 'contract', { worker_id: user_id, status: 'active' }))
    db.change('contract', id, { status: 'terminated', terminated_at: now() })
  const leaves = ownRows(request, 'leave_request', { user_id, status: 'pending' })
  const needless = leaves.filter(({ start_date }) => start_date > lastDay)
  for (const { id } of needless)
    db.change('leave_request', id, { status: 'rejected', reject_reason: '已离职' })
  const unfinished = oneOf(['pending', 'accepted', 'in_progress'])
  const remaining = [
    ['请假', leaves.length - needless.length],
    ['借支', ownRows(request, 'advance', { user_id, status: 'pending' }).length],
    ['派工单', ownRows(request, 'dispatch_order', { assignee_id: user_id, status: unfinished }).length],
  ] as const
  const open = remaining.filter(([, count]) => count).map(([what, count]) => `${what} ${count} 条`)
  if (!open.length) return
  const content = `${nickname}已离职，还有这些等您处理：${open.join('、')}。`
  sendMessage(db, ownRows(request, 'account', { factory_role: 'boss' }), {
    type: 'system',
    title: '离职后的待办',
    content,
  })
}

/**
 * Ends a membership, but refuses this for the boss. The person's records stay; his team, rights, wage tier
 * and contracts end. Notifies the bosses if requests or orders of his are still open.
 */
export function endMembership(request: ApiRequest, member: Account, exit: Partial<Kinds['exit']> = {}) {
  const { db, factoryId } = request
  if (member.factory_role === 'boss') refuse('老板不能离开自己的工厂')
  const tier_id = tiersOn(request).get(member.id) ?? null
  const home = homeTeams(request)(member)
  moveMember(request, member, null)
  for (const group of ownRows(request, 'group', { leader_id: member.id }))
    db.change('group', group.id, { leader_id: null })
  for (const { id } of ownRows(request, 'secondment', { user_id: member.id, status: 'active' }))
    db.change('secondment', id, { status: 'ended', ended_at: now(), is_there: false })
  for (const binding of ownRows(request, 'tier_binding', { user_id: member.id }))
    if (holdsTier(binding, today())) db.change('tier_binding', binding.id, { expired_at: today() })
  changeAccount(db, member.id, {
    ...payFieldsOnLeaving(member),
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
  closeOpenMatters(request, member, left.date)
  for (let month = monthOf(left.date); month <= monthOf(today()); month = monthAfter(month))
    noteLateChange(request, member.id, month)
  resyncAdvances(request, member.id)
  return left
}
