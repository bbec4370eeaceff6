export type WorkReportStatus = 'submitted' | 'assigned' | 'handed_over' | 'escalated' | 'closed'
/** A step in handling a submitted report. */
export type WorkReportStep = 'assign' | 'handover' | 'escalate' | 'close'

/** For each step, the states in which it is possible, and the state after it. */
export const WORK_REPORT_STEPS: Record<WorkReportStep, { from: WorkReportStatus[]; to: WorkReportStatus }> = {
  handover: { from: ['submitted', 'assigned', 'escalated'], to: 'handed_over' },
  assign: { from: ['submitted', 'escalated'], to: 'assigned' },
  escalate: { from: ['submitted', 'assigned', 'handed_over'], to: 'escalated' },
  close: { from: ['submitted', 'assigned', 'handed_over', 'escalated'], to: 'closed' },
}

/** The user's own reports, those assigned to the user, or all that the user may see. */
export type WorkReportView = 'mine' | 'assigned' | 'scope'

/** A person's report on a period of work. */
export interface WorkReport {
  id: number
  reporter_user_id: number
  reporter_name?: string | null
  period_type: string
  period_start: string
  period_end: string
  category: string
  impact_level: string
  content: string
  recommendation: string
  status: WorkReportStatus
  assignee_user_id?: number | null
}
export type NewWorkReport = Omit<
  WorkReport,
  'id' | 'reporter_user_id' | 'reporter_name' | 'status' | 'assignee_user_id'
>

export interface WorkReportPeriod {
  period_type: string
  enabled: boolean
}

/** The person who takes the report over (nobody when it is closed), and the reason. */
export interface WorkReportHandling {
  target_user_id?: number
  reason?: string
}

/** A step of a report's history. */
export interface WorkReportEvent {
  id: number
  action: WorkReportStep | 'submit'
  from_status?: string | null
  to_status?: string | null
  target_user_id?: number | null
  reason?: string | null
}

/** The number of reports by status; `abnormal` are the escalated ones. */
export interface WorkReportSummary {
  total: number
  abnormal: number
  by_status: Partial<Record<WorkReportStatus, number>>
}
