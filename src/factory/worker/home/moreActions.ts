import type { RouteLocationRaw } from 'vue-router'

interface Situation {
  isDispatch: boolean
  hasAttendance: boolean
  mayApproveLeave: boolean
  mayTell: boolean
  groupId?: number
}

interface MoreAction {
  key: string
  label: string
  to: RouteLocationRaw
}

/** What else a worker can open from the start page, as far as it exists for him. */
export function moreActions({ isDispatch, hasAttendance, mayApproveLeave, mayTell, groupId }: Situation) {
  const action = (isThere: unknown, key: string, label: string, to: RouteLocationRaw): MoreAction[] =>
    isThere ? [{ key, label, to }] : []
  return [
    ...action(hasAttendance, 'attendance', '⏰ 考勤', '/factory/worker-attendance'),
    ...action(true, 'salary', '💰 工资明细', '/factory/worker-salary'),
    ...action(true, 'announce', '📢 公告', '/factory/announce'),
    ...action(true, 'shift', '🔄 交接班', '/factory/shift-handover'),
    // Where somebody says that a figure is wrong.
    ...action(mayTell, 'report', '✍️ 工作汇报', '/factory/work-reports'),
    ...action(isDispatch, 'dispatch', '📋 工单', '/factory/worker-dispatch'),
    ...action(!isDispatch && groupId, 'group', '👥 集体上报', {
      path: '/factory/group-report',
      query: { groupId },
    }),
    ...action(groupId, 'team', '🏠 班组台', `/factory/group/${groupId}`),
    ...action(mayApproveLeave, 'leave', '📝 请假审批', '/factory/leave'),
  ]
}

/** What a row says that they are: their names without the pictures. */
export const namesOf = (actions: { label: string }[]) =>
  actions.map(({ label }) => label.replace(/^\S+ /, '')).join(' · ')
