/*
 * Adds a contract for each worker, then five work reports with the events that led to their
 * status, all through the chronicle's `add`. Each case follows from a place in a list, so the mix
 * stays the same. Contract dates count from today, while reports fall on the last of the
 * chronicle's `days`.
 */
import { WORK_REPORT_STEPS, type WorkReportStep } from '../../src/core/model/people/workReports'
import type { Account } from '../accounts'
import { addDays, today } from '../clock'
import type { Chronicle } from './chronicle'
import type { Worker } from './people'

/** Days from today until each contract ends; null for permanent contracts. */
const ENDS = [null, 12, 210, null, 27, -16, 395, 86, null, 3]

/**
 * Place 5, for example, starts 150 + 5 × 13 = 215 days ago, is temporary because 5 % 7 is 5, and
 * ends 16 days ago.
 */
export function seedContracts({ add, at }: Chronicle, workers: Worker[]) {
  for (const [place, { id, nickname, phone }] of workers.entries()) {
    // The `!` affects only the type. Null still arrives here for permanent contracts and becomes
    // an empty `end_date` below.
    const days = ENDS[place % ENDS.length]!
    const start_date = addDays(today(), -(150 + place * 13))
    add('contract', {
      worker_id: id,
      worker_name: nickname,
      worker_phone: phone,
      contract_type: place % 7 === 5 ? '临时' : '全职',
      start_date,
      end_date: days === null ? '' : addDays(today(), days),
      status: place === 14 ? 'terminated' : 'active',
      remark: place % 7 === 5 ? '旺季用工' : '',
      created_at: at(start_date, 540),
    })
  }
}

const STEPS = Object.keys(WORK_REPORT_STEPS) as WorkReportStep[]
const REPORTS = [
  ['progress', 'low', '本周冲压一组完成不锈钢合页 4寸计划的九成，余下的周一补齐。', '', 'submitted'],
  ['risk', 'high', '2 号冲床回程有异响，怕影响下周交货。', '周末安排检修，先备一套离合器。', 'escalated'],
  ['issue', 'medium', '五层纸箱只够用两天，包装组明天下午要停。', '请仓库今天下单。', 'assigned'],
  ['suggestion', 'low', '铆钉和垫片放同一个料架，换款时能少走一趟。', '', 'handed_over'],
  ['progress', 'low', '新来的两位学徒已能独立上岗。', '', 'closed'],
] as const

/** Reports by workers on progress, risks and problems, and how they were handled. */
export function seedWorkReports({ add, days, at }: Chronicle, workers: Worker[], assignee: Account) {
  // Reversed, so that the report furthest back is added first: place 4 uses `days.at(-6)`, place 0
  // `days.at(-2)`. `place` is still the index in `REPORTS`.
  for (const [place, [category, impact_level, content, recommendation, status]] of [
    ...REPORTS.entries(),
  ].reverse()) {
    // There must be at least as many workers as reports.
    const worker = workers[place]!
    const day = days.at(-place - 2)!
    const isAssigned = status !== 'submitted' && status !== 'closed'
    const report = add('work_report', {
      user_id: worker.id,
      reporter_name: worker.nickname,
      period_type: place ? 'day' : 'week',
      period_start: place ? day : addDays(day, -5),
      period_end: day,
      category,
      impact_level,
      content,
      recommendation,
      status,
      assignee_user_id: isAssigned ? assignee.id : null,
      created_at: at(day, 1050),
    })
    const step = { report_id: report.id, user_id: worker.id, target_user_id: null, reason: null }
    add('work_report_event', {
      ...step,
      action: 'submit',
      from_status: null,
      to_status: 'submitted',
      created_at: at(day, 1050),
    })
    // Finds the first step that leads to the report's status. Without one, the submission remains
    // its only event.
    const action = STEPS.find((step) => WORK_REPORT_STEPS[step].to === status)
    if (action)
      add('work_report_event', {
        ...step,
        action,
        from_status: 'submitted',
        to_status: status,
        target_user_id: isAssigned ? assignee.id : null,
        created_at: at(day, 1110),
      })
  }
}
