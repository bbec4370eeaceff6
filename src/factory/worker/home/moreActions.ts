import type { RouteLocationRaw } from 'vue-router'
import type { FactoryMenuItem } from '@/factory/shell/menu/factoryMenu'

interface Situation {
  isDispatch: boolean
  hasAttendance: boolean
  groupId?: number
  /** The pages in the user's menu. */
  pages: FactoryMenuItem[]
}

interface MoreAction {
  key: string
  label: string
  to: RouteLocationRaw
}

const EMOJIS: Record<string, string | undefined> = {
  '/factory/leave': '📝',
  // Here workers can say that a figure is wrong.
  '/factory/work-reports': '✍️',
}

/**
 * Further functions for the worker's start page, labelled with an emoji and a name: common ones such as
 * wages, then all other pages of the menu.
 */
export function moreActions({ isDispatch, hasAttendance, groupId, pages }: Situation) {
  const action = (isAvailable: unknown, key: string, label: string, to: RouteLocationRaw): MoreAction[] =>
    isAvailable ? [{ key, label, to }] : []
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
      .map(({ path, label }) => ({ key: path, label: `${EMOJIS[path] ?? '📂'} ${label}`, to: path })),
  ]
}

/** The names of the actions without their emojis, in one line. */
export const actionNames = (actions: { label: string }[]) =>
  actions.map(({ label }) => label.replace(/^\S+ /, '')).join(' · ')
