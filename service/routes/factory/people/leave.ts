/*
 * Workers hand in leave and overtime here, and their superiors decide on the leave. A leave
 * request starts as pending. Once it is decided, the shared decision steps pass the row to
 * applyDecision, which corrects attendance and, for approved leave, the wages. The list, the
 * pending requests and the decision all take their people from peopleToDecideFor, so a change
 * there affects what is shown as well as what may be decided. Overtime takes a shorter path: it is
 * stored and reported to the bosses, without a decision.
 */
import type { LeaveStats, NewOvertime } from '../../../../src/core/model/people/attendance'
import { isShopFloor } from '../../../../src/core/model/work/shopFloor'
import type { Api, ApiRequest } from '../../../api'
import { addDays, monthOf, today } from '../../../clock'
import { requestedDay, isDay, sum, text, without } from '../../../fields'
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

/**
 * Both ends count: 2027-03-30 to 2027-04-01 gives three days. The loop compares dates as text,
 * which works because year, month and day come in that order with fixed widths.
 */
function daysOff({ start_date, end_date }: Pick<Leave, 'start_date' | 'end_date'>) {
  const days = [start_date]
  while (days.at(-1)! < end_date) days.push(addDays(days.at(-1)!, 1))
  return days
}

function requestLeave(request: ApiRequest) {
  const { body, user, db, factoryId } = request
  const start_date = requestedDay(body.start_date, '') || refuse('请选择开始日期')
  // Without an end date the leave lasts one day.
  const end_date = requestedDay(body.end_date, start_date)
  // The upper limit also bounds the day-by-day loop in daysOff, to at most 366 days with both ends
  // counted.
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
function reportOvertime(request: ApiRequest) {
  const { db, user, factoryId, body, enteredAt } = request
  const report = without(body, 'idempotency_key')
  // A missing or malformed day falls back to the date on which the report was entered.
  const work_date = isDay(text(body.work_date)) ? text(body.work_date) : enteredAt.slice(0, 10)
  // Missing hours leave an empty text, which the filter below drops from the message, as it does a
  // missing reason.
  const hours = text(body.hours) && `${text(body.hours)}小时`
  const what = [user.nickname, work_date, '加班', hours, text(body.reason)].filter(Boolean).join(' ')
  const content = `${what}\n加班费请在「其他收入」里发放`
  sendMessage(db, bossesOf(request), { type: 'system', title: '员工登记加班', content })
  return db.insert('overtime', { factory_id: factoryId, user_id: user.id, work_date, told: report })
}

/**
 * People whose leave the user may decide. If he works on the shop floor himself, a right from his position or
 * role covers only the teams that he leads, or else his own; a personal grant can cover more.
 */
function peopleToDecideFor(request: ApiRequest) {
  const { id, group_id = 0, factory_role, permissions } = request.user
  const isGrantedPersonally = permissions.some((grant) => keyOf(grant) === 'leave.approve')
  if (isGrantedPersonally || !isShopFloor(factory_role)) return visiblePeople(request, 'leave.approve')
  // Whoever leads teams 4 and 7 but belongs to team 2 decides for 4 and 7 with their subgroups,
  // not for 2.
  const led = ownRows(request, 'group', { leader_id: id }).map((group) => group.id)
  return membersOfTeams(request, withSubgroups(ownRows(request, 'group'), led.length ? led : [group_id ?? 0]))
}
/** Leave requests that the user may decide: those of others, and for the boss also his own. */
function decidableLeave(request: ApiRequest) {
  const people = peopleToDecideFor(request)
  return ownRows(request, 'leave_request').filter(
    ({ user_id }) => people.has(user_id) && (user_id !== request.user.id || isBoss(request)),
  )
}

/** Pending leave requests that the user may decide. */
export function leaveToDecide(request: ApiRequest) {
  // Without the right the result is an empty list instead of a refusal, so this can be called for
  // users who decide nothing.
  return request.may('leave.approve')
    ? decidableLeave(request).filter(({ status }) => status === 'pending')
    : []
}

/** Endpoints for requesting and deciding leave, and for reporting overtime. */
export function addLeaveRoutes(api: Api) {
  api.post('/attendance/leave', requestLeave)
  api.post('/attendance/overtime', (request) => reportOvertime(request.asOfEntry))
  api.get('/attendance/leave/list', (request) => {
    const { status = 'all' } = request.query
    const rows = decidableLeave(request).reverse()
    const of = (state: string) => rows.filter((row) => row.status === state)
    const ofMonth = of('approved').filter(({ start_date }) => start_date >= monthOf(today()))
    // The counts come from all decidable rows, not from the chosen status or page, so they stay
    // the same while the user switches filters.
    return {
      ...paged(status === 'all' ? rows : of(status), request.query, 20),
      stats: {
        pendingCount: of('pending').length,
        approvedCount: of('approved').length,
        rejectedCount: of('rejected').length,
        monthLeaveDays: sum(ofMonth, (leave) => daysOff(leave).length),
      } satisfies LeaveStats,
    }
  })
  decisions(api, '/attendance/leave', 'leave_request', {
    describe: ({ type, start_date, end_date }) =>
      `${type}（${start_date === end_date ? start_date : `${start_date} 至 ${end_date}`}）`,
    applyDecision(leave, request) {
      needSuperior(request, leave.user_id, '请假')
      // The list already leaves out other people's requests, but the id in the path can name one
      // of them, so the limit is checked again.
      if (!peopleToDecideFor(request).has(leave.user_id)) refuse('该员工不在您的管理范围内', 403)
      const days = daysOff(leave)
      // The row already carries the new status here. A refusal ends at this point, before the wage
      // update below.
      if (leave.status !== 'approved') return markRefusedLeaveAbsent(request, leave.user_id, days)
      removeAbsences(request, leave.user_id, days)
      // The set updates each month once: leave from 2027-03-30 to 2027-04-02 has four days but
      // needs only two updates.
      for (const month of new Set(days.map(monthOf))) updateWages(request, leave.user_id, month)
    },
  })
}
