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
import type { Api, Ask } from '../../../api'
import { not } from '../../../conditions'
import type { StoredForm, Row, Where, AllFields } from '../../../database'
import { dayAsked, flag, listOf, sum, text } from '../../../fields'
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
  from_status: WorkReportStatus | null
  to_status: WorkReportStatus
  target_user_id: number | null
  reason: string | null
}

const PERIODS = ['day', 'shift', 'week', 'month']
const usualPeriods = PERIODS.map((period_type) => ({ period_type, enabled: true }))
const periodsOf = (ask: Ask) => ownRows(ask, 'work_report_periods')[0]?.periods ?? usualPeriods

const oneOf = (value: unknown, known: string[], demand: string) =>
  known.includes(text(value)) ? text(value) : refuse(demand)

function submit(ask: Ask) {
  const { body, user, factoryId, db } = ask
  const enabled = periodsOf(ask).filter((period) => period.enabled)
  const allowed = enabled.length ? enabled.map(({ period_type }) => period_type) : ['day']
  const [period_start, period_end] = [body.period_start, body.period_end].map(
    (day) => dayAsked(day, '') || refuse('请填写汇报周期'),
  ) as [string, string]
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
  logStep(ask, report, { action: 'submit', from_status: null, to_status: 'submitted' })
  return view(report)
}

type Step = Pick<Event, 'action' | 'from_status' | 'to_status'> & { target_user_id?: number; reason?: string }
const logStep = ({ db, factoryId, user }: Ask, { id }: Row<Report>, step: Step) =>
  db.insert('work_report_event', {
    factory_id: factoryId,
    report_id: id,
    user_id: user.id,
    target_user_id: null,
    reason: null,
    ...step,
  })

const view = (report: Row<Report>): AllFields<WorkReport> => ({ ...report, reporter_user_id: report.user_id })

/** Filter for the requested view: reports by the asker, open ones assigned to him, or all that he may see. */
function viewFilter(ask: Ask): Where<'work_report'> {
  const { id } = ask.user
  if (ask.query.view === 'assigned') return { assignee_user_id: id, status: not('closed') }
  return ask.query.view === 'scope' ? visiblePeople(ask, 'report.read').rows() : { user_id: id }
}

/** The requested report, if the asker may see it. */
function visibleReport(ask: Ask) {
  const report = ownRow(ask, 'work_report', ask.id)
  const isSeen =
    report.assignee_user_id === ask.user.id || visiblePeople(ask, 'report.read').has(report.user_id)
  return isSeen ? report : refuse('没有权限查看这份汇报', 403)
}

/** Reports that the asker has to handle: those assigned to him, and for the boss also unassigned ones. */
export function reportsToHandle(ask: Ask) {
  const given = ownRows(ask, 'work_report', { assignee_user_id: ask.user.id, status: not('closed') })
  const open = isBoss(ask) ? ownRows(ask, 'work_report', { status: 'submitted' }) : []
  return [...given, ...open]
}

const stepAsked = ({ params }: Ask) =>
  oneOf(params.step, Object.keys(WORK_REPORT_STEPS), '没有这种操作') as WorkReportStep

const STEP_WORDS: Record<WorkReportStep, string> = {
  assign: '已安排人处理',
  handover: '已转交处理',
  escalate: '已报给上级',
  close: '已处理完',
}

function handleReport(ask: Ask, action: WorkReportStep) {
  if (!isBoss(ask)) ask.demand(`report.${action}`)
  const report = visibleReport(ask)
  const { from, to } = WORK_REPORT_STEPS[action]
  if (!from.includes(report.status)) refuse('汇报状态已变化，请刷新后重试', 409)
  const target = action === 'close' ? undefined : memberOf(ask, ask.body.target_user_id).id
  const reason = text(ask.body.reason, 'note') || undefined
  logStep(ask, report, { action, from_status: report.status, to_status: to, target_user_id: target, reason })
  const content = [
    `${ask.user.nickname}：${STEP_WORDS[action]}`,
    reason,
    `您写的是：${String(report.content)}`,
  ]
  if (report.user_id !== ask.user.id)
    sendMessage(ask.db, [{ id: report.user_id }], {
      type: 'system',
      title: '您的工作汇报有回音',
      content: content.filter(Boolean).join('\n'),
    })
  return view(
    ask.db.change('work_report', report.id, { status: to, ...(target && { assignee_user_id: target }) }),
  )
}

function countByState(ask: Ask): WorkReportSummary {
  const states = ['submitted', ...Object.values(WORK_REPORT_STEPS).map(({ to }) => to)] as WorkReportStatus[]
  const where = viewFilter(ask)
  const by_status = Object.fromEntries(
    states
      .filter((status) => !(where.status && status === 'closed'))
      .map((status) => [status, ownPage(ask, 'work_report', { ...where, status }, { size: 1 }).total]),
  )
  return {
    total: sum(Object.values(by_status), (count) => count),
    abnormal: by_status.escalated ?? 0,
    by_status,
  }
}

/** Endpoints for work reports and how they are handled. */
export function answerWorkReports(api: Api) {
  const path = '/factory/work-reports'
  api.get(`${path}/period-config`, (ask) => {
    return { periods: periodsOf(ask) }
  })
  api.put(`${path}/period-config`, (ask) => {
    needBoss(ask)
    const periods = listOf(ask.body.periods).map(({ period_type, enabled }): AllFields<WorkReportPeriod> => ({
      period_type: oneOf(period_type, PERIODS, '周期不正确'),
      enabled: flag(enabled),
    }))
    const [kept] = ownRows(ask, 'work_report_periods')
    if (kept) ask.db.change('work_report_periods', kept.id, { periods })
    else ask.db.insert('work_report_periods', { factory_id: ask.factoryId, periods })
    return { periods }
  })
  api.get(`${path}/summary`, countByState)
  api.get(path, (ask) => {
    const { list, total } = ownPage(ask, 'work_report', viewFilter(ask), { usual: 20 })
    return { list: list.map(view), total }
  })
  api.post(path, submit)
  api.get(`${path}/:id/history`, (ask) => {
    return { list: ownRows(ask, 'work_report_event', { report_id: visibleReport(ask).id }) }
  })
  api.post(`${path}/:id/:step`, (ask) => handleReport(ask, stepAsked(ask)))
}
