import type { LeaveStats, NewOvertime } from '../../../../src/core/model/people/attendance'
import { isShopFloor } from '../../../../src/core/model/work/shopFloor'
import type { Api, Ask } from '../../../api'
import { addDays, monthOf, today } from '../../../clock'
import { dayAsked, isDay, sum, text, without } from '../../../fields'
import { keyOf } from '../../../permissions'
import { refuse } from '../../../refusal'
import { paged } from '../../../resource'
import { sendMessage } from '../../messages'
import { isBoss, ownRows } from '../base/shared'
import { decisions } from '../base/steps'
import type { Leave } from '../base/rows'
import { updateWages } from '../pay/statements'
import { removeAbsences, markRefusedLeaveAbsent } from './attendance'
import { bossesOf } from '../base/members'
import { visiblePeople, needSuperior, membersOfTeams } from '../base/managedPeople'
import { withSubgroups } from '../base/teams'

declare module '../../../database' {
  interface Kinds {
    overtime: { user_id: number; work_date: string; told: NewOvertime }
  }
}

function daysOff({ start_date, end_date }: Pick<Leave, 'start_date' | 'end_date'>) {
  const days = [start_date]
  while (days.at(-1)! < end_date) days.push(addDays(days.at(-1)!, 1))
  return days
}

function askForLeave(ask: Ask) {
  const { body, user, db, factoryId } = ask
  const start_date = dayAsked(body.start_date, '') || refuse('请选择开始日期')
  const end_date = dayAsked(body.end_date, start_date)
  if (end_date < start_date || end_date > addDays(start_date, 365)) refuse('请假日期不正确')
  return db.insert('leave_request', {
    factory_id: factoryId,
    user_id: user.id,
    user_name: user.nickname,
    type: text(body.type, 'word') || refuse('请选择假种'),
    start_date,
    end_date,
    reason: text(body.reason, 'note') || null,
    status: 'pending',
  })
}

/** Stores overtime as reported and notifies the bosses, who pay it as extra income. */
function reportOvertime(ask: Ask) {
  const { db, user, factoryId, body, enteredAt } = ask
  const told = without(body, 'idempotency_key')
  const work_date = isDay(text(body.work_date)) ? text(body.work_date) : enteredAt.slice(0, 10)
  const hours = text(body.hours) && `${text(body.hours)}小时`
  const what = [user.nickname, work_date, '加班', hours, text(body.reason)].filter(Boolean).join(' ')
  const content = `${what}\n加班费请在「其他收入」里发放`
  sendMessage(db, bossesOf(ask), { type: 'system', title: '员工登记加班', content })
  return db.insert('overtime', { factory_id: factoryId, user_id: user.id, work_date, told })
}

/**
 * People whose leave the asker may decide. For shop floor workers, a right from a position or role covers
 * only the teams that they lead, or else their own; a personal grant can cover more.
 */
function peopleToDecideFor(ask: Ask) {
  const { id, group_id = 0, factory_role, permissions } = ask.user
  const isGiven = permissions.some((grant) => keyOf(grant) === 'leave.approve')
  if (isGiven || !isShopFloor(factory_role)) return visiblePeople(ask, 'leave.approve')
  const led = ownRows(ask, 'group', { leader_id: id }).map((group) => group.id)
  return membersOfTeams(ask, withSubgroups(ownRows(ask, 'group'), led.length ? led : [group_id ?? 0]))
}
/** Leave requests that the asker may decide: those of others, and for the boss also his own. */
function decidableLeave(ask: Ask) {
  const people = peopleToDecideFor(ask)
  return ownRows(ask, 'leave_request').filter(
    ({ user_id }) => people.has(user_id) && (user_id !== ask.user.id || isBoss(ask)),
  )
}

/** Pending leave requests that the asker may decide. */
export function leaveToDecide(ask: Ask) {
  return ask.may('leave.approve') ? decidableLeave(ask).filter(({ status }) => status === 'pending') : []
}

/** Endpoints for leave and overtime. The pay lines decide whether leave reduces the pay. */
export function answerLeave(api: Api) {
  api.post('/attendance/leave', askForLeave)
  api.post('/attendance/overtime', (ask) => reportOvertime(ask.asOfEntry))
  api.get('/attendance/leave/list', (ask) => {
    const { status = 'all' } = ask.query
    const rows = decidableLeave(ask).reverse()
    const of = (state: string) => rows.filter((row) => row.status === state)
    const ofMonth = of('approved').filter(({ start_date }) => start_date >= monthOf(today()))
    return {
      ...paged(status === 'all' ? rows : of(status), ask.query, 20),
      stats: {
        pendingCount: of('pending').length,
        approvedCount: of('approved').length,
        rejectedCount: of('rejected').length,
        monthLeaveDays: sum(ofMonth, (leave) => daysOff(leave).length),
      } satisfies LeaveStats,
    }
  })
  decisions(api, '/attendance/leave', 'leave_request', {
    asked: ({ type, start_date, end_date }) =>
      `${type}（${start_date === end_date ? start_date : `${start_date} 至 ${end_date}`}）`,
    decided(leave, ask) {
      needSuperior(ask, leave.user_id, '请假')
      if (!peopleToDecideFor(ask).has(leave.user_id)) refuse('该员工不在您的管理范围内', 403)
      const days = daysOff(leave)
      if (leave.status !== 'approved') return markRefusedLeaveAbsent(ask, leave.user_id, days)
      removeAbsences(ask, leave.user_id, days)
      for (const month of new Set(days.map(monthOf))) updateWages(ask, leave.user_id, month)
    },
  })
}
