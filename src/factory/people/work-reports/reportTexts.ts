import {
  WORK_REPORT_STEPS,
  type WorkReportPeriod,
  type WorkReportStatus,
  type WorkReportStep,
} from '@/core/model/people/workReports'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

/** States of a work report, which is assigned, handed over or escalated until it is closed. */
export const REPORT_STATES: StatusTable = {
  submitted: ['待处理', 'warn'],
  assigned: ['已指派', 'info'],
  handed_over: ['已交接', 'info'],
  escalated: ['已升级', 'bad'],
  closed: ['已关闭', 'quiet'],
}
const PERIODS: Record<string, string> = { shift: '班次', day: '日', week: '周', month: '月' }
/** Name of a report period; an unknown type itself. */
export const periodLabel = (type: string) => PERIODS[type] ?? type

export const CATEGORIES: StatusTable = {
  progress: ['进展', 'quiet'],
  risk: ['风险', 'warn'],
  issue: ['问题', 'warn'],
  suggestion: ['建议', 'warn'],
  other: ['其他', 'warn'],
}

/** Labels of the steps of a work report, on its buttons and in its history. */
export const STEP_NAMES: Record<WorkReportStep | 'submit', string> = {
  submit: '提交',
  handover: '交接',
  assign: '指派',
  escalate: '升级',
  close: '关闭',
}

/** Steps that the report's state allows and the user has the right for. */
export const stepsFrom = (status: WorkReportStatus, may: (step: WorkReportStep) => boolean) =>
  (Object.keys(WORK_REPORT_STEPS) as WorkReportStep[]).filter(
    (step) => WORK_REPORT_STEPS[step].from.includes(status) && may(step),
  )

/**
 * All configured report periods (`types`), and the preselected one (`usual`), which is the first enabled one.
 * If none is enabled, only the day is offered.
 */
export function periodsOffered(periods: WorkReportPeriod[] = []) {
  const usual = periods.find(({ enabled }) => enabled)?.period_type
  return usual
    ? { usual, types: periods.map(({ period_type }) => period_type) }
    : { usual: 'day', types: ['day'] }
}
