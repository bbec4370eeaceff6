export type WorkReportStatus = 'submitted' | 'assigned' | 'handed_over' | 'escalated' | 'closed'
/** What can be done with a report once it is there. */
export type WorkReportStep = 'assign' | 'handover' | 'escalate' | 'close'

/** From where each step leads on, and to where. */
export const WORK_REPORT_STEPS: Record<WorkReportStep, { from: WorkReportStatus[]; to: WorkReportStatus }> = {
  handover: { from: ['submitted', 'assigned', 'escalated'], to: 'handed_over' },
  assign: { from: ['submitted', 'escalated'], to: 'assigned' },
  escalate: { from: ['submitted', 'assigned', 'handed_over'], to: 'escalated' },
  close: { from: ['submitted', 'assigned', 'handed_over', 'escalated'], to: 'closed' },
}

/** One's own, those that one has to take care of, or all that one may see. */
export type WorkReportView = 'mine' | 'assigned' | 'scope'

/** What somebody tells of a period of his work. */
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

/** Who takes a report over, unless it is closed, and why. */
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

export interface WorkReportSummary {
  total: number
  abnormal: number
  by_status: Partial<Record<WorkReportStatus, number>>
}
