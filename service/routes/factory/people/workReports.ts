/*
 * Lets staff hand in work reports and lets those in charge pass them on until they are closed.
 * Submitting stores a report together with a first event; a later step checks permission,
 * visibility and status, adds another event, tells the author if someone else acted, and then
 * updates the report. The report row therefore holds the present state, and the events hold how it
 * got there. Lists and counts share one filter, so a summary covers the same reports as the list
 * of the same view. A factory can restrict which kinds of period are accepted.
 */
import {
  type NewWorkReport,
  WORK_REPORT_STEPS,
  type WorkReport,
  type WorkReportEvent,
  type WorkReportHandling,
  type WorkReportPeriod,
  type WorkReportStatus,
  type WorkReportStep,
  type WorkReportSummary,
} from '../../../../src/core/model/people/workReports'
import type { Api, ApiRequest } from '../../../api'
import { not } from '../../../conditions'
import type { StoredForm, Row, Where, AllFields } from '../../../database'
import { requestedDay, flag, listOf, sum, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { sendMessage } from '../../messages'
import { isBoss, needBoss, ownRow, ownPage, ownRows } from '../base/shared'
import { visiblePeople } from '../base/managedPeople'
import { memberOf } from '../base/members'

declare module '../../../database' {
  interface Kinds {
    work_report: StoredForm<NewWorkReport, Report>
    work_report_event: StoredForm<WorkReportHandling & Omit<WorkReportEvent, 'id'>, Event>
    work_report_periods: { periods: WorkReportPeriod[] }
  }
}

type Report = {
  /** The author. */
  user_id: number
  period_type: string
  period_start: string
  period_end: string
  status: WorkReportStatus
  /** The latest recipient. */
  assignee_user_id: number | null
  reporter_name: string
  category: string
  impact_level: string
  content: string
  recommendation: string
}

type Event = {
  report_id: number
  user_id: number
  action: WorkReportStep | 'submit'
  /**
   * Null for the submission, which has no earlier status.
   */
  from_status: WorkReportStatus | null
  to_status: WorkReportStatus
  target_user_id: number | null
  reason: string | null
}

const PERIODS = ['day', 'shift', 'week', 'month']
const usualPeriods = PERIODS.map((period_type) => ({ period_type, enabled: true }))
/**
 * Until a factory has stored its own choice, all four periods count as enabled.
 */
const periodsOf = (request: ApiRequest) => ownRows(request, 'work_report_periods')[0]?.periods ?? usualPeriods

/**
 * Compares and returns the result of text rather than the raw value; anything outside the list
 * ends in a refusal.
 */
const oneOf = (value: unknown, known: string[], demand: string) =>
  known.includes(text(value)) ? text(value) : refuse(demand)

function submit(request: ApiRequest) {
  const { body, user, factoryId, db } = request
  const enabled = periodsOf(request).filter((period) => period.enabled)
  // With every period switched off, a daily report is still accepted.
  const allowed = enabled.length ? enabled.map(({ period_type }) => period_type) : ['day']
  const [period_start, period_end] = [body.period_start, body.period_end].map(
    (day) => requestedDay(day, '') || refuse('请填写汇报周期'),
  ) as [string, string]
  // Days compare correctly as text because the year comes first; an end on the start day itself is
  // allowed.
  if (period_end < period_start) refuse('结束日期不能早于开始日期')
  const report = db.insert('work_report', {
    factory_id: factoryId,
    user_id: user.id,
    reporter_name: user.nickname,
    period_type: oneOf(body.period_type, allowed, '工厂没有启用这种汇报周期'),
    period_start,
    period_end,
    category: oneOf(body.category, ['progress', 'risk', 'issue', 'suggestion', 'other'], '请选择分类'),
    impact_level: oneOf(body.impact_level, ['low', 'medium', 'high'], '请选择影响'),
    content: text(body.content, 'page') || refuse('请填写汇报内容'),
    recommendation: text(body.recommendation, 'page'),
    status: 'submitted',
    assignee_user_id: null,
  })
  logStep(request, report, { action: 'submit', from_status: null, to_status: 'submitted' })
  return view(report)
}

type Step = Pick<Event, 'action' | 'from_status' | 'to_status'> & { target_user_id?: number; reason?: string }
/**
 * The step is spread last and so overrides the nulls; a submission names neither a recipient nor a
 * reason and keeps them.
 */
const logStep = ({ db, factoryId, user }: ApiRequest, { id }: Row<Report>, step: Step) =>
  db.insert('work_report_event', {
    factory_id: factoryId,
    report_id: id,
    user_id: user.id,
    target_user_id: null,
    reason: null,
    ...step,
  })

const view = (report: Row<Report>): AllFields<WorkReport> => ({ ...report, reporter_user_id: report.user_id })

/** Filter for the requested view: reports by the user, open ones assigned to him, or all that he may see. */
function viewFilter(request: ApiRequest): Where<'work_report'> {
  const { id } = request.user
  if (request.query.view === 'assigned') return { assignee_user_id: id, status: not('closed') }
  // Any other view, or none, falls back to the user's own reports, closed ones included.
  return request.query.view === 'scope' ? visiblePeople(request, 'report.read').rows() : { user_id: id }
}

/** The requested report, if the user may see it. */
function visibleReport(request: ApiRequest) {
  // The current assignee may read a report even when its author is outside the people he may see.
  // A handover stores a new assignee, and this way in then passes to that person.
  const report = ownRow(request, 'work_report', request.id)
  const isSeen =
    report.assignee_user_id === request.user.id || visiblePeople(request, 'report.read').has(report.user_id)
  return isSeen ? report : refuse('没有权限查看这份汇报', 403)
}

/** Reports that the user has to handle: those assigned to him, and for the boss also unassigned ones. */
export function reportsToHandle(request: ApiRequest) {
  const assigned = ownRows(request, 'work_report', {
    assignee_user_id: request.user.id,
    status: not('closed'),
  })
  // A new report is stored without an assignee, so it does not show up in the first list; the boss
  // finds it by its status.
  const open = isBoss(request) ? ownRows(request, 'work_report', { status: 'submitted' }) : []
  return [...assigned, ...open]
}

const requestedStep = ({ params }: ApiRequest) =>
  oneOf(params.step, Object.keys(WORK_REPORT_STEPS), '没有这种操作') as WorkReportStep

const STEP_WORDS: Record<WorkReportStep, string> = {
  assign: '已安排人处理',
  handover: '已转交处理',
  escalate: '已报给上级',
  close: '已处理完',
}

function handleReport(request: ApiRequest, action: WorkReportStep) {
  if (!isBoss(request)) request.demand(`report.${action}`)
  const report = visibleReport(request)
  const { from, to } = WORK_REPORT_STEPS[action]
  // Stops a step chosen from an outdated screen, such as assigning a report that has been assigned
  // already.
  if (!from.includes(report.status)) refuse('汇报状态已变化，请刷新后重试', 409)
  // Closing needs no recipient; the other steps must name a member.
  const target = action === 'close' ? undefined : memberOf(request, request.body.target_user_id).id
  const reason = text(request.body.reason, 'note') || undefined
  // Logged with the status as read, before the change below replaces it.
  logStep(request, report, {
    action,
    from_status: report.status,
    to_status: to,
    target_user_id: target,
    reason,
  })
  const content = [
    `${request.user.nickname}：${STEP_WORDS[action]}`,
    reason,
    `您写的是：${String(report.content)}`,
  ]
  if (report.user_id !== request.user.id)
    sendMessage(request.db, [{ id: report.user_id }], {
      type: 'system',
      title: '您的工作汇报有回音',
      content: content.filter(Boolean).join('\n'),
    })
  // Closing has no target, so the spread adds nothing and the last assignee stays on the report. A
  // report assigned to user 4 and then closed still has assignee 4.
  return view(
    request.db.change('work_report', report.id, { status: to, ...(target && { assignee_user_id: target }) }),
  )
}

function countByState(request: ApiRequest): WorkReportSummary {
  // If several steps lead to the same status, the repeated key in the object built below still
  // counts once in the total.
  const states = ['submitted', ...Object.values(WORK_REPORT_STEPS).map(({ to }) => to)] as WorkReportStatus[]
  const where = viewFilter(request)
  // In the assigned view the filter already excludes closed reports. Since each count puts its own
  // status in place of that condition, closed has to be skipped here, or it would be counted after
  // all. Pages of one row suffice because only the total is used.
  const by_status = Object.fromEntries(
    states
      .filter((status) => !(where.status && status === 'closed'))
      .map((status) => [status, ownPage(request, 'work_report', { ...where, status }, { size: 1 }).total]),
  )
  return {
    total: sum(Object.values(by_status), (count) => count),
    abnormal: by_status.escalated ?? 0,
    by_status,
  }
}

/** Endpoints for work reports and how they are handled. */
export function addWorkReportRoutes(api: Api) {
  const path = '/factory/work-reports'
  api.get(`${path}/period-config`, (request) => {
    return { periods: periodsOf(request) }
  })
  api.put(`${path}/period-config`, (request) => {
    needBoss(request)
    const periods = listOf(request.body.periods).map(
      ({ period_type, enabled }): AllFields<WorkReportPeriod> => ({
        period_type: oneOf(period_type, PERIODS, '周期不正确'),
        enabled: flag(enabled),
      }),
    )
    // One row per factory holds the whole list, so saving replaces the earlier choice entirely.
    const [stored] = ownRows(request, 'work_report_periods')
    if (stored) request.db.change('work_report_periods', stored.id, { periods })
    else request.db.insert('work_report_periods', { factory_id: request.factoryId, periods })
    return { periods }
  })
  api.get(`${path}/summary`, countByState)
  api.get(path, (request) => {
    const { list, total } = ownPage(request, 'work_report', viewFilter(request), { defaultSize: 20 })
    return { list: list.map(view), total }
  })
  api.post(path, submit)
  api.get(`${path}/:id/history`, (request) => {
    return { list: ownRows(request, 'work_report_event', { report_id: visibleReport(request).id }) }
  })
  api.post(`${path}/:id/:step`, (request) => handleReport(request, requestedStep(request)))
}
