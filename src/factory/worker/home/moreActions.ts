import type { RouteLocationRaw } from 'vue-router'
import type { FactoryMenuItem } from '@/factory/shell/menu/factoryMenu'

interface Situation {
  isDispatch: boolean
  hasAttendance: boolean
  groupId?: number
  /** What the rights of this person open. */
  pages: FactoryMenuItem[]
}

interface MoreAction {
  key: string
  label: string
  to: RouteLocationRaw
}

const SIGNS: Record<string, string | undefined> = {
  '/factory/leave': '📝',
  // Where somebody says that a figure is wrong.
  '/factory/work-reports': '✍️',
}

/** What else a worker can open from the start page, as far as it exists for him. */
export function moreActions({ isDispatch, hasAttendance, groupId, pages }: Situation) {
  const action = (isThere: unknown, key: string, label: string, to: RouteLocationRaw): MoreAction[] =>
    isThere ? [{ key, label, to }] : []
  const usual = [
    ...action(hasAttendance, 'attendance', '⏰ 考勤', '/factory/worker-attendance'),
    ...action(true, 'salary', '💰 工资明细', '/factory/worker-salary'),
    ...action(true, 'announce', '📢 公告', '/factory/announce'),
    ...action(true, 'shift', '🔄 交接班', '/factory/shift-handover'),
    ...action(isDispatch, 'dispatch', '📋 工单', '/factory/worker-dispatch'),
    ...action(!isDispatch && groupId, 'group', '👥 集体上报', {
      path: '/factory/group-report',
      query: { groupId },
    }),
    ...action(groupId, 'team', '🏠 班组台', `/factory/group/${groupId}`),
  ]
  const isNew = ({ path }: FactoryMenuItem) => usual.every(({ to }) => to !== path)
  return [
    ...usual,
    ...pages
      .filter(isNew)
      .map(({ path, label }) => ({ key: path, label: `${SIGNS[path] ?? '📂'} ${label}`, to: path })),
  ]
}

/** What a row says that they are: their names without the pictures. */
export const namesOf = (actions: { label: string }[]) =>
  actions.map(({ label }) => label.replace(/^\S+ /, '')).join(' · ')
