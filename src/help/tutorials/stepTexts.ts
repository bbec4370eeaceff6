import type { TutorialStep } from '@/core/model/tutorials'
import { BOSS_FOLLOW_UPS, ROLE_FOLLOW_UPS, TUTORIAL_ROLE_GUIDES, TUTORIAL_STEP_LABELS } from './lessons'

const lookUp = <Entry>(table: Record<string, Entry>, key = ''): Entry | undefined =>
  Object.hasOwn(table, key) ? table[key] : undefined

export const findRoleGuide = (role?: string) => lookUp(TUTORIAL_ROLE_GUIDES, role)
/** The texts for an action in a role's tutorial, or undefined if there are none. */
export const findAction = (role?: string, action?: string) =>
  lookUp(findRoleGuide(role)?.actions ?? {}, action)

/** The title of a step, or a general one if its key is unknown. */
export const stepLabel = (key: string): string =>
  lookUp(TUTORIAL_STEP_LABELS, key) ??
  lookUp(BOSS_FOLLOW_UPS, key)?.title ??
  lookUp(ROLE_FOLLOW_UPS, key)?.title ??
  '教学步骤'

export function stepHint(
  { status, action, prerequisites }: TutorialStep & { status?: string },
  role?: string,
) {
  if (status === 'completed') return '该步骤已由服务端确认完成。'
  const { recovery } = findAction(role, action) ?? {}
  if (recovery) return recovery
  if (prerequisites?.length) return `需先完成：${prerequisites.map(stepLabel).join('、')}。`
  return findRoleGuide(role)?.boundary ?? '完成后将由服务端保存当前进度。'
}

const PAGE_STEP_ROLES = ['worker', 'warehouse', 'finance', 'manager']
/** The texts and the page for a step that is done on a regular page; undefined for other steps. */
export const pageStepOf = (key: string, role?: string) =>
  role === 'boss'
    ? lookUp(BOSS_FOLLOW_UPS, key)
    : PAGE_STEP_ROLES.includes(role ?? '')
      ? lookUp(ROLE_FOLLOW_UPS, key)
      : undefined
